import { act } from 'react';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ASK_AGAIN_MS } from '../api/api-data.ts';
import type { SaleLineRequest } from '../api/records/sales.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { receiptOf } from '../testing/documents.ts';
import { type Answers, letTimePass, Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { requestWithId } from '../ui/sending/request-with-id.ts';
import { dropStrayTaps } from '../ui/taps-and-scans/double-tap.ts';
import { watchScanner } from '../ui/taps-and-scans/scanner.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import SellScreen from './sell-screen.tsx';

const me = {
  staff: { staffId: 's', role: 'owner' },
  store: { name: 'Al Amal' },
  locale: { currency: 'MAD' },
  shift: { shiftId: 'open' },
  cafe: { enabled: false },
} as unknown as SessionSummary;
const session = { me, refresh: async () => {}, logout: async () => {} };

const PRICES: Record<string, string> = { bread: '1.50', milk: '7.00', oil: '60.00' };
const catalogue = {
  taxCategories: [],
  categories: [],
  products: Object.entries(PRICES).map(([productId, unitPrice], place) => ({
    productId,
    sku: `SKU-${productId}`,
    barcode: `611100000000${place}`,
    extraBarcodes: [],
    nameFr: productId,
    unit: 'piece' as const,
    unitPrice,
    listed: true,
    quickKeyOrder: null,
    onHand: '9.000',
  })),
};

let pricing = true;

function quote({ lines }: { lines: readonly SaleLineRequest[] }) {
  if (!pricing) return new Refusal(503, 'server_busy');
  const priced = lines.map(({ productId, quantity }) => ({
    productId,
    unitPrice: PRICES[productId],
    lineTotal: (Number(PRICES[productId]) * Number(quantity)).toFixed(2),
  }));
  const total = priced.reduce((sum, line) => sum + Number(line.lineTotal), 0).toFixed(2);
  return { lines: priced, subtotal: total, taxTotal: '0.00', total, promotionBasket: null };
}

const screen = testScreen();
let asked: ReturnType<typeof scriptedTill>;
let answers: Answers;
let findUnit: () => void;

beforeEach(async () => {
  vi.useFakeTimers();
  pricing = true;
  answers = {
    'GET /api/catalogue': catalogue,
    'GET /api/drafts': { drafts: [] },
    'POST /api/drafts': { draftId: 'd1' },
    'GET /api/print-jobs': { jobs: [] },
    'GET /api/scan?code=SN-2026': () =>
      new Promise((answer) => {
        findUnit = () => answer({ kind: 'serial', product: catalogue.products[2], serial: 'SN-2026' });
      }),
    'POST /api/quote': quote,
  };
  asked = scriptedTill(answers);
  await open();
});

async function open(role = 'owner'): Promise<void> {
  const staff = { ...me.staff, role } as SessionSummary['staff'];
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ ...session, me: { ...me, staff } }}>
        <main>
          <SellScreen />
        </main>
      </SessionContext>
    </ToastProvider>,
  );
  await quiet();
}

/** Long enough for the engine to be asked and to answer. */
const quiet = () => letTimePass(200);
const button = (words: string) =>
  [...document.querySelectorAll<HTMLElement>('button')].find((one) => one.textContent?.startsWith(words));
const tapTile = (name: string) =>
  act(async () =>
    [...document.querySelectorAll('ul.grid button')]
      .find((tile) => tile.textContent?.startsWith(name))
      ?.dispatchEvent(new MouseEvent('click', { bubbles: true })),
  );

/** Name and total of each line, as the cashier reads them. */
const ticket = () =>
  [...document.querySelectorAll('section li > button')].map((row) =>
    [row.querySelector('.font-semibold'), row.lastElementChild].map((part) => part?.textContent).join(' '),
  );

/** Types like a scanner: into whatever has the focus, with Enter at the end. */
async function scan(code: string, pauseMs = 0): Promise<void> {
  for (const character of code) {
    await act(async () => void vi.advanceTimersByTime(pauseMs));
    if (!(await screen.key(character))) continue;
    await act(async () => {
      const field = document.activeElement as HTMLInputElement;
      const { value, selectionStart, selectionEnd } = field;
      // What is selected gives way to what is typed.
      const typed = value.slice(0, selectionStart ?? 0) + character + value.slice(selectionEnd ?? 0);
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, typed);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  }
  await screen.key('Enter');
}

it('never shows the price of another article, not even when nothing can be priced', async () => {
  await tapTile('bread');
  await tapTile('milk');
  await quiet();
  expect(ticket()).toEqual(['bread 1,50', 'milk 7,00']);
  expect(asked.filter(({ request }) => request === 'POST /api/quote')).toHaveLength(1);

  pricing = false;
  await act(async () => document.querySelector<HTMLElement>('section li > button')?.click());
  await screen.press('Retirer');
  await tapTile('oil');
  await quiet();
  expect(ticket()).toEqual(['milk 7,00', 'oil —']);
  // The last good total stays in sight, but nobody can pay it.
  expect(button('Encaisser')).toMatchObject({ textContent: 'Encaisser8,50F9', disabled: true });

  pricing = true;
  await screen.press('Réessayer');
  await quiet();
  expect(button('Encaisser')).toMatchObject({ textContent: 'Encaisser67,00F9', disabled: false });

  pricing = false;
  await tapTile('bread');
  await quiet();
  pricing = true;
  await letTimePass(3000);
  expect(button('Encaisser')).toMatchObject({ textContent: 'Encaisser68,50F9', disabled: false });
});

it('shows no longer what a line cost before it changed, once its new price cannot be had', async () => {
  await tapTile('milk');
  await tapTile('oil');
  await quiet();
  pricing = false;
  await scan('6111000000001');
  expect(ticket()).toEqual(['milk 7,00', 'oil 60,00']);
  await quiet();
  expect(ticket()).toEqual(['milk —', 'oil 60,00']);
});

async function openOnTablet(): Promise<void> {
  const media = vi.spyOn(globalThis, 'matchMedia').mockImplementation(
    (query) =>
      ({
        matches: query === '(pointer: coarse)',
        addEventListener() {},
        removeEventListener() {},
      }) as unknown as MediaQueryList,
  );
  onTestFinished(() => media.mockRestore());
  await screen.draw(null);
  await open();
}

it('adds typed keys to the search on a tablet, and leaves them alone beside a mouse', async () => {
  const typeBesideField = async (key: string) => {
    await act(async () => document.querySelector<HTMLElement>('ul.grid button')?.focus());
    await screen.key(key);
    return document.querySelector('input')?.value;
  };
  expect(await typeBesideField('m')).toBe('');
  await openOnTablet();
  await typeBesideField('m');
  expect(await typeBesideField('i')).toBe('mi');
});

it('sells what is scanned after a click of the mouse on a tile', async () => {
  await act(async () => {
    const tile = document.querySelector<HTMLElement>('ul.grid button');
    tile?.focus();
    tile?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  });
  await scan('6111000000001');
  await quiet();
  expect(ticket()).toEqual(['bread 1,50', 'milk 7,00']);
});

it('sells what is scanned, whatever was touched last', async () => {
  await openOnTablet();
  await act(async () => document.querySelector<HTMLElement>('ul.grid button')?.focus());
  await scan('6111000000001');
  expect(ticket()).toEqual(['milk …']);

  // Into a quantity, the digits of a barcode would order billions.
  await act(async () => document.querySelector<HTMLElement>('section li > button')?.click());
  await act(async () => document.querySelector<HTMLElement>('[aria-label="Quantité"]')?.focus());
  await scan('6111000000002');
  await quiet();
  expect(ticket()).toEqual(['milk 7,00', 'oil 60,00']);
});

it('sells what is scanned after a quantity was typed beside a mouse', async () => {
  await tapTile('milk');
  await act(async () => document.querySelector<HTMLElement>('section li > button')?.click());
  await screen.write('Quantité', '3');
  await screen.key('Enter');
  await scan('6111000000002');
  await quiet();
  expect(ticket()).toEqual(['milk 21,00', 'oil 60,00']);
});

it('sells what is scanned after a brand was chosen, and keeps the choice', async () => {
  onTestFinished(watchScanner());
  const [bread, ...others] = catalogue.products;
  answers['GET /api/catalogue'] = { ...catalogue, products: [{ ...bread, brand: '6 Épis' }, ...others] };
  await screen.draw(null);
  await open();
  const brands = document.querySelector('select')!;
  brands.focus();
  for (const digit of '6111000000001') await screen.key(digit);
  await act(async () => {
    brands.value = '6 Épis';
    brands.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await screen.key('Enter');
  await quiet();
  expect(brands.value).toBe('');
  expect(ticket()).toEqual(['milk 7,00']);
});

it('sells what is scanned after the menu gave the focus to the page', async () => {
  await act(async () => {
    const page = document.querySelector('main')!;
    page.tabIndex = -1;
    page.focus();
  });
  await scan('6111000000001');
  expect(ticket()).toEqual(['milk …']);
});

it('loses no article that is scanned before the engine has found the last one', async () => {
  await scan('SN-2026');
  await scan('6111000000001');
  await act(async () => findUnit());
  await quiet();
  expect(ticket()).toEqual(['milk 7,00', 'oil 60,00']);
});

it('loses no article that is scanned the moment the last ticket was put aside', async () => {
  await tapTile('oil');
  await screen.press('Mettre en attente');
  await act(async () => document.querySelector<HTMLFormElement>('[role=dialog] form')?.requestSubmit());
  await scan('6111000000001', 4);
  await quiet();
  expect(ticket()).toEqual(['milk 7,00']);
});

it('opens the payment with the new total when the key came before the price', async () => {
  await tapTile('oil');
  await screen.key('F9');
  expect(document.querySelector('[role=dialog]')).toBeNull();
  await quiet();
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('60,00');
});

const dialogText = () => document.querySelector('[role=dialog]')?.textContent;

describe('an article that the engine is looking up', () => {
  it.each([
    ['paid', () => act(async () => button('Encaisser')?.click()), 'Montant à payer67,00'],
    ['parked', () => screen.press('Mettre en attente'), 'Nom ou repère'],
  ])('is on the ticket before that is %s', async (_, end, asked) => {
    await tapTile('milk');
    await quiet();
    await scan('SN-2026');
    await end();
    await quiet();
    expect(dialogText()).toBeUndefined();
    await act(async () => findUnit());
    await quiet();
    expect(dialogText()).toContain(asked);
  });

  it('is paid too when its code is still being scanned as the payment is due', async () => {
    await tapTile('milk');
    await screen.key('F9');
    await scan('6111000000002', 20);
    await quiet();
    expect(dialogText()).toContain('Montant à payer67,00');
  });

  it('is paid although it is the only one', async () => {
    await scan('SN-2026');
    await screen.key('F9');
    await act(async () => findUnit());
    await quiet();
    expect(dialogText()).toContain('Montant à payer60,00');
  });

  it('comes onto no later ticket once its own was cleared, and no payment opens over that', async () => {
    await tapTile('milk');
    await quiet();
    await scan('SN-2026');
    await screen.key('F9');
    await screen.press('Vider');
    await tapTile('bread');
    await act(async () => findUnit());
    await quiet();
    expect([ticket(), dialogText()]).toEqual([['bread 1,50'], undefined]);
  });

  it.each([
    ['is not found', new Refusal(404, 'unknown_code'), undefined],
    [
      'must be weighed',
      { kind: 'product', product: { ...catalogue.products[2], unit: 'kg' } },
      'Quantité (kg)',
    ],
  ])('keeps the payment closed once when it %s', async (_, answer, question) => {
    let answerScan = () => {};
    const waiting = new Promise((resolve) => {
      answerScan = () => resolve(answer);
    });
    Object.assign(answers, { 'GET /api/scan?code=SN-2026': () => waiting });
    await tapTile('milk');
    await quiet();
    await scan('SN-2026');
    await screen.key('F9');
    await act(async () => answerScan());
    await quiet();
    expect(screen.text()).toContain("Un article n'est pas encore sur le ticket");
    expect(dialogText()).toEqual(question && expect.stringContaining(question));
    await screen.key('Escape');
    await screen.key('F9');
    await quiet();
    expect(dialogText()).toContain('Montant à payer7,00');
  });
});

it('keeps the price of a waiting ticket up to date until it is being paid', async () => {
  onTestFinished(() => {
    PRICES.milk = '7.00';
  });
  const minute = async () => {
    await letTimePass(60_000);
    await quiet();
  };
  await tapTile('milk');
  await quiet();
  PRICES.milk = '5.00';
  await minute();
  expect(ticket()).toEqual(['milk 5,00']);
  expect(screen.text()).toContain('1 pce × 5,00');
  await act(async () => button('Encaisser')?.click());
  PRICES.milk = '7.00';
  await minute();
  expect(ticket()).toEqual(['milk 5,00']);
});

it('says so when the cash that was typed has paid another price than it was typed for', async () => {
  Object.assign(answers, { 'POST /api/checkout': { sale: receiptOf(), receipt: receiptOf() } });
  await tapTile('milk');
  await screen.key('F9');
  await quiet();
  await screen.write('Montant reçu', '50');
  await screen.press('Valider le paiement');
  expect(screen.text()).toContain('Un prix a changé : 37,00 MAD à payer au lieu de 7,00 MAD.');
});

it('says before the payment that a ticket has a price which only a manager may give', async () => {
  await tapTile('oil');
  await quiet();
  await act(async () => document.querySelector<HTMLElement>('section li > button')?.click());
  await screen.press('Changer le prix');
  await screen.write('Nouveau prix', '55');
  await screen.write('Motif', 'étiquette');
  await screen.press('Appliquer');
  await screen.draw(null);
  await open('cashier');
  expect(button('Devis')).toBeUndefined();
  await screen.key('F9');
  await quiet();
  expect(document.querySelector('[role=dialog]')).toBeNull();
  expect(screen.text()).toContain("un gérant doit l'encaisser");
});

it('finds the ticket again after the page was loaded anew', async () => {
  await tapTile('oil');
  await screen.draw(null);
  await open();
  expect(ticket()).toEqual(['oil 60,00']);
});

it('hides no article from the next customer that was looked for in vain', async () => {
  const sale = { saleId: 's1', total: '60.00', cashTendered: '60.00', changeGiven: '0.00', tenders: [] };
  const receipt = { ...sale, copy: 'original', store: {}, lines: [], vatByRate: [] };
  Object.assign(answers, {
    'POST /api/checkout': { sale: { ...sale, receivableAmount: '0.00' }, receipt, receiptText: '' },
  });
  await tapTile('oil');
  await scan('4711');
  await quiet();
  expect(document.querySelectorAll('ul.grid button')).toHaveLength(0);
  await screen.key('F9');
  await quiet();
  await screen.press('Valider le paiement');
  await quiet();
  await screen.press('Nouvelle vente');
  expect(document.querySelectorAll('ul.grid button')).toHaveLength(3);
});

const sendParking = () =>
  act(async () => document.querySelector<HTMLFormElement>('[role=dialog] form')?.requestSubmit());
const parkings = () => asked.filter(({ request }) => request === 'POST /api/drafts');

it('parks a ticket once when the first answer gets lost', async () => {
  await tapTile('oil');
  await screen.press('Mettre en attente');
  Object.assign(answers, { 'POST /api/drafts': undefined });
  await sendParking();
  await sendParking();
  const [first, second] = parkings();
  expect(first?.body).toHaveProperty('draftId');
  expect(second).toEqual(first);
});

async function loadAnew(): Promise<void> {
  await screen.draw(null);
  await open();
}

it.each([
  ['once its dialog is closed', () => screen.key('Escape')],
  ['once the page is loaded anew', loadAnew],
])('closes with the payment a basket that was parked unheard, %s', async (_, leave) => {
  const parked: object[] = [];
  let isAway = true;
  Object.assign(answers, {
    'GET /api/drafts': () => (isAway ? undefined : { drafts: parked }),
    'POST /api/drafts'({ draftId }: { draftId: string }) {
      parked.push({ draftId, lineCount: 1, updatedAt: '2026-01-15T10:00:00.000Z' });
    },
  });
  await tapTile('oil');
  await screen.press('Mettre en attente');
  await sendParking();
  await leave();
  await screen.key('F9');
  await quiet();
  expect(button('Valider le paiement')).toBeUndefined();
  isAway = false;
  await letTimePass(ASK_AGAIN_MS);
  await screen.press('Valider le paiement');
  const payment = asked.find(({ request }) => request === 'POST /api/checkout');
  expect([payment?.body]).toMatchObject(
    parked.map((draft) => ({ draftId: (draft as { draftId: string }).draftId })),
  );
  expect(parked).toHaveLength(1);
});

it('keeps the ticket when an earlier attempt has made the quote, without what was added since', async () => {
  const issue = async (name: string) => {
    await quiet();
    await screen.press('Devis');
    await act(() => vi.dynamicImportSettled());
    await screen.write('Raison sociale', name);
    await screen.press('Établir le devis');
  };
  await tapTile('milk');
  await issue('Atlas');
  await screen.press('Annuler');
  await tapTile('oil');
  const document = {
    kind: 'quote' as const,
    number: 'D-000001',
    issuedAt: '2020-01-01T10:00:00.000Z',
    total: '7.00',
  };
  const parts = { buyer: { name: 'Atlas' }, lines: [], vat: [], sales: [], payments: [] };
  answers['POST /api/documents/quotes'] = { document: { ...document, ...parts }, seller: { ids: {} } };
  await issue('Atlas');
  expect(screen.text()).toContain('déjà enregistrée (D-000001)');
  expect(ticket()).toEqual(['milk 7,00', 'oil 60,00']);
});

it.each([
  ['the name of a ticket that is put aside', ['Mettre en attente'], 'Nom ou repère (facultatif)'],
  ['the reason of a discount', ['Remise sur le ticket'], 'Motif'],
  ['the reference of a payment', ['Encaisser60,00F9', 'Carte (TPE)'], 'Référence du ticket TPE'],
])('tells of an article that is scanned into %s, and keeps its code out', async (_case, opening, label) => {
  onTestFinished(watchScanner());
  await tapTile('oil');
  await quiet();
  for (const name of opening) await screen.press(name);
  const told = () => screen.text().split("Un article n'est pas encore sur le ticket").length - 1;
  await screen.write(label, '4711');
  await scan('6111000000001', 4);
  expect(document.activeElement).toMatchObject({ value: '4711' });
  expect(told()).toBe(1);

  document.querySelector<HTMLElement>('[role=dialog] button')?.focus();
  await scan('6111000000001', 4);
  expect(told()).toBe(2);
  expect(ticket()).toEqual(['oil 60,00']);
});

/** Gives the way to say what became of it. */
async function payUnheard(): Promise<(booked: object | null) => void> {
  const payment = requestWithId(['checkoutId'], sessionStorage.getItem('kavru.cart.id.v1')!);
  const lost = { request: {}, post: () => Promise.reject(new Error()), recordedAt: String, onRecorded() {} };
  await payment.send(lost).catch(() => {});
  return (booked) =>
    Object.assign(answers, { [`GET /api/checkouts/${payment.ids().checkoutId}`]: { booked } });
}

it.each([
  ['a name', () => screen.press('Mettre en attente')],
  ['a weight', () => tapTile('oil')],
])('does not ask the next customer for %s that the last ticket was to have', async (_, ask) => {
  const products = catalogue.products.map((product) =>
    product.productId === 'oil' ? { ...product, unit: 'kg' } : product,
  );
  Object.assign(answers, { 'GET /api/catalogue': { ...catalogue, products } });
  await tapTile('milk');
  const answerWith = await payUnheard();
  await screen.draw(null);
  await open();
  await ask();
  expect(dialogText()).toBeDefined();
  answerWith({ sale: receiptOf(), receipt: receiptOf() });
  await letTimePass(3000);
  await screen.press('Voir le reçu');
  await screen.press('Nouvelle vente');
  expect(dialogText()).toBeUndefined();
});

describe.each([
  ['cleared', () => screen.press('Vider')],
  [
    'parked',
    async () => {
      await screen.press('Mettre en attente');
      await sendParking();
    },
  ],
])('a ticket whose payment got no answer is not %s', (_, putAway) => {
  let answerWith: (booked: object | null) => void;

  beforeEach(async () => {
    await tapTile('oil');
    answerWith = await payUnheard();
  });

  it('before the engine can tell', async () => {
    await putAway();
    expect([ticket().length, parkings()]).toEqual([1, []]);
    answerWith(null);
    await putAway();
    expect(ticket()).toEqual([]);
  });

  it('when it is a sale already', async () => {
    answerWith({ sale: receiptOf(), receipt: receiptOf() });
    await putAway();
    expect(screen.text()).toContain('Vente enregistrée — 37,00');
    expect([ticket(), parkings()]).toEqual([[], []]);
  });
});

/** In a window that has just been opened. */
async function resumeParked(more: object): Promise<void> {
  const lines = [{ productId: 'oil', quantity: '1' }];
  const draft = { draftId: 'd1', lineCount: 1, updatedAt: '2026-01-15T10:00:00.000Z', lines, ...more };
  Object.assign(answers, { 'GET /api/drafts': { drafts: [draft] }, 'POST /api/drafts/d1/resume': draft });
  await openParked();
  await screen.press('Reprendre');
}

async function openParked(): Promise<void> {
  await screen.draw(null);
  await open();
  await act(async () => button('Paniers en attente')?.click());
}

it('says so when the customer of a resumed basket cannot be read', async () => {
  await resumeParked({ customerId: 'c1' });
  expect(ticket()).toHaveLength(1);
  expect(screen.text()).toContain('Client du panier introuvable');
});

it("keeps the price that the scale printed, and says what it stands for at today's price", async () => {
  const label = { productId: 'oil', quantity: '0.208', labelPrice: '12.50' };
  answers['POST /api/quote'] = {
    lines: [{ quantity: '0.200', unitPrice: '62.50', lineTotal: '12.50' }],
    total: '12.50',
  };
  await resumeParked({ lines: [label] });
  await quiet();
  expect(asked.findLast(({ request }) => request === 'POST /api/quote')?.body).toMatchObject({
    lines: [label],
  });
  expect(ticket()).toEqual(['oil 12,50']);
  expect(screen.text()).toContain('0,2 pce × 62,50');
});

it('puts a basket onto the ticket once, however impatient the hand is while it comes', async () => {
  let bring = () => {};
  const waiting = new Promise<void>((resolve) => {
    bring = resolve;
  });
  const draft = { draftId: 'd1', lineCount: 1, updatedAt: '2026-01-15T10:00:00.000Z' };
  Object.assign(answers, {
    'GET /api/drafts': { drafts: [draft] },
    'POST /api/drafts/d1/resume': () =>
      waiting.then(() => ({ ...draft, lines: [{ productId: 'oil', quantity: '1' }] })),
  });
  await openParked();
  await screen.press('Reprendre');
  await screen.key('Escape');
  await act(async () => button('Paniers en attente')?.click());
  await act(async () => button('Reprendre')?.click());
  await act(async () => bring());
  await quiet();
  expect(ticket()).toEqual(['oil 60,00']);
});

it.each([
  ['Reprendre', 'resume'],
  ['Annuler ce panier', 'cancel'],
])(
  'takes a basket off the list that another window has paid, once « %s » is refused',
  async (button, action) => {
    const parked = [{ draftId: 'd1', lineCount: 1, updatedAt: '2026-01-15T10:00:00.000Z' }];
    Object.assign(answers, {
      'GET /api/drafts': () => ({ drafts: [...parked] }),
      [`POST /api/drafts/d1/${action}`]: new Refusal(409, 'draft_closed'),
    });
    await openParked();
    parked.pop();
    await screen.press(button);
    expect(screen.text()).toContain('Ce panier en attente a déjà été encaissé ou annulé.');
    expect(screen.text()).toContain('Aucun panier en attente');
  },
);

it("gives up no other customer's basket when a slow second tap meets its bin in the place of the first", async () => {
  onTestFinished(dropStrayTaps());
  const parked = ['d1', 'd2'].map((draftId) => ({
    draftId,
    lineCount: 1,
    updatedAt: '2026-01-15T10:00:00.000Z',
  }));
  answers['GET /api/drafts'] = () => ({ drafts: [...parked] });
  answers['POST /api/drafts/d1/cancel'] = () => parked.shift();
  answers['POST /api/drafts/d2/cancel'] = () => parked.shift();
  await openParked();
  for (const [pauseMs, left] of [
    [1000, 1],
    [400, 1],
    [1000, 0],
  ] as const) {
    vi.advanceTimersByTime(pauseMs);
    const tap = new MouseEvent('click', { bubbles: true, detail: 1 });
    await act(async () => screen.button('Annuler ce panier').dispatchEvent(tap));
    expect(parked).toHaveLength(left);
  }
});

it('opens no parked basket when a slow second tap meets their button in the place of "Vider"', async () => {
  onTestFinished(dropStrayTaps());
  answers['GET /api/drafts'] = {
    drafts: [{ draftId: 'd1', lineCount: 1, updatedAt: '2026-01-15T10:00:00Z' }],
  };
  await screen.draw(null);
  await open();
  await tapTile('oil');
  for (const [pauseMs, name, isOpen] of [
    [1000, 'Vider', false],
    [550, 'Paniers en attente', false],
    [1000, 'Paniers en attente', true],
  ] as const) {
    vi.advanceTimersByTime(pauseMs);
    const tap = new MouseEvent('click', { bubbles: true, detail: 1 });
    await act(async () => button(name)?.dispatchEvent(tap));
    expect(document.querySelector('[role=dialog]') !== null).toBe(isOpen);
  }
});

it('keeps the name of a resumed basket that is put aside again', async () => {
  await resumeParked({ label: 'Mme Alaoui' });
  await screen.press('Mettre en attente');
  await sendParking();
  expect(parkings()).toMatchObject([{ body: { draftId: 'd1', label: 'Mme Alaoui' } }]);
});

it('sells nothing by a double tap on the button for more tiles', async () => {
  onTestFinished(dropStrayTaps());
  const products = Array.from({ length: 250 }, (_, n) => ({ ...catalogue.products[0]!, productId: `p${n}` }));
  answers['GET /api/catalogue'] = { ...catalogue, products };
  await screen.draw(null);
  await open();
  await quiet();
  await screen.press('Afficher plus de produits');
  await act(async () =>
    button('bread')!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 })),
  );
  expect(ticket()).toEqual([]);
});
