/*
 * Plays whole exchanges in the dialog against a scripted till and checks what is sent and shown.
 * `openExchange` brings the form to a state that lacks nothing but a quote, with one tea returned,
 * one oil given and a reason chosen; each test may replace the scripted answers. Time is faked, so
 * a test has to await `quoted` before it can confirm. The cases cover lost answers, changed
 * prices, approval by a manager, scanned articles and returned serial numbers.
 */
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import type { SaleDetail } from '../../api/records/sales.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { creditNoteOf, receiptOf } from '../../testing/documents.ts';
import { type Answers, letTimePass, Refusal, scriptedTill, testScreen } from '../../testing/screen.ts';
import type { Reply } from '../../testing/scripted-answers.ts';
import { ExchangeDialog } from './exchange-dialog.tsx';

const screen = testScreen();

const tea = {
  nameFr: 'Thé vert',
  nameAr: null,
  sku: 'THE',
  barcode: null,
  extraBarcodes: [],
  unit: 'piece',
  unitPrice: '18.50',
} as const;
/**
 * Spreads tea for the fields both share, then overrides what tells the products apart; this is the
 * one article of the scripted catalogue.
 */
const oil = { ...tea, productId: 'huile', nameFr: "Huile d'olive", sku: 'HUI', unitPrice: '95.00' };
/**
 * Only the id and the lines are filled in, hence the cast. The first line has a recipe, which the
 * approval test needs for its tick box, and the second has serial numbers to choose from.
 */
const sale = {
  saleId: 's1',
  lines: [
    { ...tea, lineId: 'l1', productId: 'the', quantity: '2.000', hasRecipe: true },
    {
      ...tea,
      lineId: 'l2',
      productId: 'tel',
      nameFr: 'Téléphone',
      quantity: '2',
      returnableSerials: ['A1', 'B2'],
    },
  ],
} as unknown as SaleDetail['sale'];
/**
 * One oil given for one tea returned: 95.00 - 18.50 = 76.50 to pay, so nothing is refunded.
 */
const amounts = { refundTotal: '18.50', newTotal: '95.00', netDue: '76.50', netRefund: '0.00' };
const staff = [{ staffId: 'Youssef', displayName: 'Youssef', role: 'admin', mfaEnrolled: false }] as const;
const posted = { ...amounts, return: {}, receipt: receiptOf(), creditNote: creditNoteOf() };

/**
 * The given answers are spread last, so they win over the defaults for the same request.
 */
async function openExchange(role: 'admin' | 'cashier', answers: Answers) {
  vi.useFakeTimers();
  const asked = scriptedTill({
    'GET /api/catalogue': { products: [oil] },
    'GET /api/device': { staff },
    'POST /api/exchanges/quote': amounts,
    ...answers,
  });
  const done = vi.fn();
  const me = { staff: { staffId: 'Karim', role }, locale: {}, cafe: { enabled: false } } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <ExchangeDialog sale={sale} arabicNames={new Map()} onClose={() => {}} onDone={done} />
    </SessionContext>,
  );
  await screen.write('Quantité rendue — Thé vert', '1');
  await screen.write('Rechercher un produit à donner', 'huile');
  // The first button inside a list item is taken as the search hit; clicking it adds the oil.
  await act(async () => document.querySelector<HTMLButtonElement>('li button')?.click());
  await chooseReason('defective');
  // Filters at the time of the call, so it also finds requests made after the dialog was opened.
  const sent = (path: string) => asked.filter(({ request }) => request === path).map(({ body }) => body);
  return { sent, done };
}

/**
 * Setting the value alone tells React nothing; the change event has to bubble to reach its
 * listener at the root.
 */
async function chooseReason(code: string): Promise<void> {
  const select = document.querySelector('select')!;
  await act(async () => {
    select.value = code;
    select.dispatchEvent(new Event('change', { bubbles: true }));
  });
}

/**
 * Confirming is possible only after this wait, once the quote for the current lines has come.
 */
const quoted = () => letTimePass(150);

it('sends the same ids again after a lost answer, so that one exchange is recorded', async () => {
  // An undefined reply stands for an answer that got lost; the second attempt is answered
  // normally.
  const answers: Reply<'POST /api/exchanges'>[] = [undefined, posted];
  const { sent, done } = await openExchange('admin', { 'POST /api/exchanges': () => answers.shift() });
  expect(screen.button("Valider l'échange").disabled).toBe(true);
  await quoted();
  await screen.press("Valider l'échange");
  expect(screen.text()).toContain('Le logiciel de caisse ne répond pas');
  await screen.press("Valider l'échange");

  const [first, second] = sent('POST /api/exchanges');
  expect(first).toMatchObject({
    returnLines: [{ originalLineId: 'l1', quantity: '1' }],
    newLines: [{ productId: 'huile', quantity: '1' }],
    tenders: [{ method: 'cash', amount: '76.50' }],
  });
  // Equal as a whole, ids included: that is what lets the till recognise the repeated request.
  expect(second).toEqual(first);
  expect(done).toHaveBeenCalledOnce();
  expect(screen.text()).toContain('Payé par le client76,50 MADMonnaie à rendre3,00');
});

it('tells what was booked also when the exchange was changed after a lost answer', async () => {
  // The answer carries a sale here because the form reads the time of posting from it.
  const booked = { ...posted, sale: { postedAt: '2026-01-01T09:00:00.000Z' } };
  const answers: Reply<'POST /api/exchanges'>[] = [undefined, booked];
  // The first quote succeeds and later ones are refused, as they would be once the first attempt
  // has taken the goods back.
  const quotes: Reply<'POST /api/exchanges/quote'>[] = [amounts];
  const { done } = await openExchange('admin', {
    'POST /api/exchanges/quote': () => quotes.shift() ?? new Refusal(409, 'over_return'),
    'POST /api/exchanges': () => answers.shift(),
  });
  await quoted();
  await screen.press("Valider l'échange");
  await screen.press('Augmenter');
  await quoted();
  // The button still works although the new quote was refused, because an unanswered attempt may
  // have been booked.
  await screen.press("Valider l'échange");
  expect(done).toHaveBeenCalledOnce();
  expect(screen.text()).toContain('Votre première saisie était déjà enregistrée (76,50 MAD)');
});

it('takes no money on an amount that the lines have outgrown', async () => {
  await openExchange('admin', {});
  await quoted();
  expect(screen.button("Valider l'échange").disabled).toBe(false);
  await screen.press('Augmenter');
  expect(screen.button("Valider l'échange").disabled).toBe(true);
  await quoted();
  expect(screen.button("Valider l'échange").disabled).toBe(false);
});

it('speaks of a changed price only until the cashier changes the exchange', async () => {
  // The first quote says 76.50, the one fetched after the refused tender says 80.00, and once the
  // list is used up the changed exchange is quoted at 175.00.
  const quotes = [amounts, { ...amounts, netDue: '80.00' }];
  await openExchange('admin', {
    'POST /api/exchanges/quote': () => quotes.shift() ?? { ...amounts, netDue: '175.00' },
    'POST /api/exchanges': new Refusal(422, 'tender_mismatch'),
  });
  await quoted();
  await screen.press("Valider l'échange");
  await quoted();
  expect(screen.text()).toContain('Un prix a changé : 80,00 MAD à payer au lieu de 76,50 MAD.');
  await screen.press('Augmenter');
  await quoted();
  expect(screen.text()).toContain('175,00');
  expect(screen.text()).not.toContain('Un prix a changé');
});

it('posts exactly what the manager approved', async () => {
  const { sent } = await openExchange('cashier', {
    'POST /api/approvals': { approvalId: 'ok1', approverName: 'Youssef' },
    'POST /api/exchanges': new Refusal(409, 'approval_invalid'),
  });
  await screen.tick('Non préparé');
  await quoted();
  await screen.press('Demander la validation');
  await act(async () =>
    [...document.querySelectorAll('button')].find((one) => one.textContent?.startsWith('Youssef'))?.click(),
  );
  await screen.write('Code PIN du gérant', '4711');
  await screen.press('Valider');

  const [approval] = sent('POST /api/approvals') as [{ request: object }];
  // The request shown to the manager already holds the line ticked as not prepared and the reason.
  expect(approval.request).toMatchObject({ notPreparedLineIds: ['l1'], reasonCode: 'defective' });
  // `toEqual` on the whole list proves a single post whose body is the approved request plus the
  // approval id, with nothing else added or altered.
  expect(sent('POST /api/exchanges')).toEqual([{ ...approval.request, approvalId: 'ok1' }]);
  expect(screen.text()).toContain("La validation du gérant n'est plus valable.");
});

it('gives the article that is scanned', async () => {
  const { sent } = await openExchange('admin', {});
  await screen.write('Rechercher un produit à donner', 'hui');
  await screen.key('Enter');
  await quoted();
  // The empty object matches the oil added while opening; the scanned oil becomes a line of its
  // own instead of raising that one.
  expect(sent('POST /api/exchanges/quote').at(-1)).toMatchObject({ newLines: [{}, { productId: 'huile' }] });
});

it('gives the one unit whose number is scanned, and what a label of the scale asks for', async () => {
  const { sent } = await openExchange('admin', {
    'GET /api/scan?code=350000000000014': {
      kind: 'serial',
      product: { ...tea, productId: 'tel' },
      serial: '350000000000014',
    },
    'GET /api/scan?code=2100042002350': {
      kind: 'variable',
      product: oil,
      quantity: '0.247',
      labelPrice: '23.50',
    },
  });
  // The order of the scans is the order of the new lines. For the label, 0.247 x 95.00 gives
  // 23.465 and not 23.50, so the label price travels beside the quantity.
  for (const code of ['350000000000014', '2100042002350']) {
    await screen.write('Rechercher un produit à donner', code);
    await screen.key('Enter');
  }
  await quoted();
  expect(sent('POST /api/exchanges/quote').at(-1)).toMatchObject({
    newLines: [
      { productId: 'huile' },
      { productId: 'tel', quantity: '1', serials: ['350000000000014'] },
      { productId: 'huile', quantity: '0.247', labelPrice: '23.50' },
    ],
  });
});

it('takes back the units that were ticked', async () => {
  const { sent } = await openExchange('admin', {});
  // Emptying the quantity takes the tea out of the return, which leaves the ticked unit as the
  // only returned line.
  await screen.write('Quantité rendue — Thé vert', '');
  await screen.tick('B2');
  await quoted();
  expect(sent('POST /api/exchanges/quote').at(-1)).toMatchObject({
    returnLines: [{ originalLineId: 'l2', quantity: '1', serials: ['B2'] }],
  });
});
