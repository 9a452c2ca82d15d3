import { beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { setUpCounter } from './counter.ts';
import { READING_MS } from './till-screen.ts';

// A form is sent, the till books it, and the answer gets lost. Sent again, as it was or with another number in it, it
// is booked once, and the screen says what stands in the books.

const counter = await setUpCounter();
const { page, shows, loseNextAnswer, press, confirm, openPage, openTab, openRow, write, choose, ask } =
  counter;
const dialog = page.getByRole('dialog').last();
const EARLIER = 'Votre première saisie était déjà enregistrée';

interface Form {
  name: string;
  open(): Promise<void>;
  path: string;
  button: string;
  /** Where the number is typed. */
  field: string;
  /** What is said after a repeat. A dialog without such words just closes. */
  success?: string;
  /** What is said after a change. Without it, the form writes the change over what it made. */
  recorded?: (typed: number) => string;
  /** The list that shows what was booked, and what stands in it once for each booking of this number. */
  books(): Promise<unknown>;
  trace(typed: number): string;
}

let customerId: string;
let breadId: string;
let safeId: string;

const first = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
const inDirhams = (typed: number) => `${EARLIER} (${typed},00 MAD`;

const FORMS: Form[] = [
  {
    name: 'an expense',
    async open() {
      await openPage('Dépenses et comptes');
      await first('Nouvelle dépense');
      await choose('Catégorie', 'Loyer');
    },
    path: '/api/expenses',
    button: 'Enregistrer la dépense',
    field: 'Montant payé',
    success: 'Dépense enregistrée',
    recorded: inDirhams,
    books: async () => (await ask<{ expenses: unknown }>('/api/expenses')).expenses,
    trace: (typed) => `"amount":"${typed}.00"`,
  },
  {
    name: 'a deposit',
    async open() {
      await openPage('Dépenses et comptes');
      await openTab('Comptes');
      await first('Dépôt');
      await write('Motif', 'Apport');
    },
    path: '/movements',
    button: 'Enregistrer',
    field: 'Montant (MAD)',
    recorded: inDirhams,
    books: () => ask(`/api/accounts/${safeId}/movements`),
    trace: (typed) => `"amount":"${typed}.00"`,
  },
  {
    name: 'a transfer between accounts',
    async open() {
      await openPage('Dépenses et comptes');
      await openTab('Comptes');
      await press('Virement entre comptes');
    },
    path: '/api/accounts/transfer',
    button: 'Transférer',
    field: 'Montant (MAD)',
    recorded: inDirhams,
    books: () => ask(`/api/accounts/${safeId}/movements`),
    trace: (typed) => `"amount":"-${typed}.00"`,
  },
  {
    name: 'a repayment',
    async open() {
      await openPage('Clients et crédit');
      await openRow('Khadija');
    },
    path: '/repay',
    button: 'Encaisser',
    field: 'Montant (MAD)',
    success: EARLIER,
    recorded: inDirhams,
    books: () => ask(`/api/customers/${customerId}/ledger`),
    trace: (typed) => `"amount":"${typed}.00"`,
  },
  {
    name: 'a delivery',
    async open() {
      await openPage('Stock');
      await page.getByRole('row', { name: /^Pain/ }).last().click();
    },
    path: '/api/stock/receive',
    button: 'Enregistrer la réception',
    field: 'Quantité reçue',
    success: 'Réception enregistrée.',
    recorded: (typed) => `${EARLIER} (quantité : ${typed})`,
    books: () => ask(`/api/stock/${breadId}/movements`),
    trace: (typed) => `"quantityDelta":"${typed}.000"`,
  },
  {
    name: 'a customer',
    async open() {
      await openPage('Clients et crédit');
      await first('Nouveau client');
    },
    path: '/api/customers',
    button: 'Créer',
    field: 'Nom',
    success: 'Client créé.',
    recorded: (typed) => `${EARLIER} (${typed})`,
    books: () => ask('/api/customers'),
    trace: (typed) => `"displayName":"${typed}"`,
  },
  {
    name: 'a supplier',
    async open() {
      await openPage('Fournisseurs');
      await first('Nouveau fournisseur');
    },
    path: '/api/suppliers',
    button: 'Ajouter',
    field: 'Nom',
    success: 'Fournisseur ajouté.',
    recorded: (typed) => `${EARLIER} (${typed})`,
    books: () => ask('/api/suppliers'),
    trace: (typed) => `"displayName":"${typed}"`,
  },
  {
    name: 'a promotion',
    async open() {
      await openPage('Promotions et fidélité');
      await first('Nouvelle promotion');
      await choose('Type de promotion', 'Lot (N pour X)');
      await dialog.getByRole('combobox', { name: /^Produit/ }).selectOption(breadId);
      await write("Nombre d'unités du lot", '2');
      await write('Prix du lot', '2');
    },
    path: '/api/promotions',
    button: 'Enregistrer',
    field: 'Nom affiché sur le ticket',
    success: 'Promotion créée.',
    books: () => ask('/api/promotions'),
    trace: (typed) => `"name":"${typed}"`,
  },
  {
    name: 'a group of options',
    async open() {
      await ask('/api/cafe', { enabled: true });
      await page.reload();
      await openPage('Catalogue');
      await press('Options');
      await press("Nouveau groupe d'options");
      await write("Nom de l'option 1 (français)", 'Avoine');
    },
    path: '/api/cafe/modifier-groups',
    button: 'Enregistrer le groupe',
    field: 'Nom du groupe (français)',
    success: "Groupe d'options enregistré.",
    books: () => ask('/api/cafe/menu'),
    trace: (typed) => `"nameFr":"${typed}"`,
  },
];

beforeAll(async () => {
  await counter.openShop();
  ({ customerId } = await ask<{ customerId: string }>('/api/customers', { displayName: 'Khadija' }));
  await ask(`/api/customers/${customerId}/adjust`, {
    direction: 'increase',
    amount: '900',
    reason: 'Carnet papier',
  });
  const { products } = await ask<{ products: { productId: string; nameFr: string }[] }>('/api/catalogue');
  breadId = products.find(({ nameFr }) => nameFr === 'Pain')!.productId;
  const { accounts } = await ask<{ accounts: { accountId: string; kind: string }[] }>('/api/accounts');
  safeId = accounts.find(({ kind }) => kind === 'safe')!.accountId;
  await ask(`/api/accounts/${safeId}/movements`, { kind: 'deposit', amount: '5000', note: 'Apport' });
});

beforeEach(() => counter.startAfresh());

describe.each(FORMS.map((form, place) => ({ ...form, typed: 10 * (place + 1) })))('$name', (form) => {
  const type = (number: number) => dialog.getByLabel(form.field).first().fill(String(number));
  const booked = async (number: number) =>
    JSON.stringify(await form.books()).split(form.trace(number)).length - 1;
  const succeeds = () => (form.success ? shows(form.success) : dialog.waitFor({ state: 'detached' }));

  async function sendUnanswered(number: number): Promise<void> {
    await form.open();
    await type(number);
    await loseNextAnswer(form.path);
    await confirm(form.button);
    await shows('Le logiciel de caisse ne répond pas');
  }

  it('that is sent again is booked once', async () => {
    await sendUnanswered(form.typed);
    // Whoever works by keyboard goes on from the button that was pressed, once they have read why.
    await page.waitForTimeout(READING_MS);
    await dialog.locator('button:focus', { hasText: form.button }).press('Enter');
    await succeeds();
    expect(await booked(form.typed)).toBe(1);
  });

  it('that is changed and sent again is booked once', async () => {
    const [before, after] = [form.typed + 1, form.typed + 2];
    await sendUnanswered(before);
    await type(after);
    await confirm(form.button);
    await (form.recorded ? shows(form.recorded(before)) : succeeds());
    expect([await booked(before), await booked(after)]).toEqual(form.recorded ? [1, 0] : [0, 1]);
  });
});

it.each([
  ['arrived', true],
  ['never arrived', false],
])('a delivery that %s is told apart from an equal one that came meanwhile', async (_fate, arrives) => {
  const quantity = arrives ? '201' : '202';
  const delivery = FORMS.find(({ name }) => name === 'a delivery')!;
  await delivery.open();
  await dialog.getByLabel(delivery.field).first().fill(quantity);
  await loseNextAnswer(delivery.path, { arrives });
  await confirm(delivery.button);
  await shows('Le logiciel de caisse ne répond pas');
  await ask(delivery.path, { productId: breadId, quantity });
  await confirm(delivery.button);
  await shows('Réception enregistrée.');
  const { movements } = await ask<{ movements: { quantityDelta: string }[] }>(
    `/api/stock/${breadId}/movements`,
  );
  expect(movements.filter(({ quantityDelta }) => quantityDelta === `${quantity}.000`)).toHaveLength(2);
});
