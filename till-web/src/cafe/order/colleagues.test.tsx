/*
 * Draws the café selling screen over a scripted till and checks what becomes of unsent dishes when
 * the order, the table or the answer changes under them. A test puts a basket and an order session
 * into `sessionStorage`, draws the screen, scripts answers in the shared `answers` and presses
 * buttons. It then looks at the text on the screen or at the requests recorded in `asked`. Time is
 * faked, so whatever waits for a timer moves on only when a test lets time pass.
 */
import { act } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import type { Product } from '../../api/records/catalogue.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { type BasketLine, newLine } from '../../basket/basket.ts';
import CafeSellScreen from '../../counter/cafe-sell-screen.tsx';
import { orderContentKey } from '../../selling/cafe/order-session.ts';
import { type Answers, letTimePass, Refusal, scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';

// The ticket holds something that is not sent yet, when somebody else comes to the order or to the till.

const screen = testScreen();
/**
 * The open shift is needed, since `payOrder` stops with a toast when `shift` is null.
 * `ownTablesOnly` is left out, so `mayServe` lets this waiter at any table. The staff id still
 * matters to `setLeftTableAside`, which parks a table begun under another one.
 */
const me = {
  staff: { staffId: 's', role: 'owner' },
  store: { name: 'Al Amal' },
  locale: { currency: 'MAD' },
  shift: { shiftId: 'open' },
  cafe: { enabled: true },
  restaurant: { enabled: true },
} as unknown as SessionSummary;
const product = (productId: string) => ({
  productId,
  sku: productId,
  nameFr: productId,
  unit: 'piece' as const,
  unitPrice: '12.00',
  onHand: '9',
  extraBarcodes: [],
  quickKeyOrder: null,
});
const REVISE = 'POST /api/cafe/orders/o/revise';
type Line = { productId: string; quantity: string; cafeLineId?: string };
let answers: Answers;
let asked: ReturnType<typeof scriptedTill>;
/**
 * Reads the last change that was asked for, whether or not it was answered. It throws if none was
 * sent.
 */
const revised = () =>
  asked.filter(({ request }) => request === REVISE).at(-1)!.body as { lines: Line[]; requestId: string };

beforeEach(() => {
  vi.useFakeTimers();
  // Made anew for each test, so that a refusal scripted in one does not reach the next.
  answers = {
    'GET /api/catalogue': {
      taxCategories: [],
      categories: [],
      products: [product('coffee'), product('tea')],
    },
    'GET /api/cafe/menu': { groups: [], products: [], combos: [] },
    'GET /api/cafe/orders?status=open': { orders: [] },
    'GET /api/drafts': { drafts: [] },
    'POST /api/quote': { lines: [], subtotal: '14.00', taxTotal: '0.00', total: '14.00' },
  };
  // The till keeps this very object: answers that a test puts into it later count for the requests
  // that follow.
  asked = scriptedTill(answers);
});

/**
 * Without a `cafeLineId` it stands for a dish that the kitchen has not been told of.
 */
const tea = newLine(product('tea') as unknown as Product);

async function drawWith(session: object, basket: readonly BasketLine[]): Promise<void> {
  // Both entries must be there before the drawing, because the screen takes its ticket from them.
  sessionStorage.setItem('kavru.cart.v1', JSON.stringify(basket));
  sessionStorage.setItem('kavru.cafe.order.v1', JSON.stringify(session));
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
        <CafeSellScreen />
      </SessionContext>
    </ToastProvider>,
  );
  await letTimePass(200);
}

/** Two coffees were sent; one more and a tea were not. */
async function drawGrownOrder(session = {}): Promise<void> {
  const coffee = newLine(product('coffee') as unknown as Product, '3');
  // `sent` is no key that `orderContentKey` made of this basket, so the order counts as changed
  // and can be sent again.
  const editing = { orderId: 'o', orderNumber: '7', baseRevision: 1, status: 'open', loadedKey: 'sent' };
  // The ticket has 3 coffees and `loadedQty` says 2 were sent, so 3 − 2 = 1 coffee is what was
  // typed on top.
  await drawWith({ ...session, editing: { ...editing, loadedQty: { first: '2.000' } } }, [
    { ...coffee, cafeLineId: 'first' },
    tea,
  ]);
}

/**
 * Answers with the lines that were asked for, not with what the ticket holds afterwards. After a
 * conflict, the merged ticket is therefore seen only by sending once more.
 */
async function send(): Promise<string[]> {
  await screen.press('Renvoyer en cuisine');
  await letTimePass(500);
  return revised().lines.map(({ productId, quantity }) => `${quantity} ${productId}`);
}

/** The next change is refused, and this is what the order has become. */
function orderIsNow(requestId: string, lines: Line[]): void {
  answers[REVISE] = new Refusal(409, 'cafe_order_revision_conflict');
  const known = lines.map((input) => ({ input, nameFr: input.productId, modifiers: [], priced: {} }));
  // Revision 2 is one ahead of the `baseRevision` 1 on the ticket. Its `requestId` tells whose
  // change it was: an id that this till has asked with marks its own, and any other a colleague's.
  answers['GET /api/cafe/orders/o'] = {
    order: { orderId: 'o', orderNumber: 7, currentRevision: 2, mode: 'sur_place', status: 'open' },
    revisions: [{ revision: 2, requestId, mode: 'sur_place', lines: known }],
  };
}

it('keeps the dishes that were typed when a colleague has changed the order', async () => {
  await drawGrownOrder();
  orderIsNow("a colleague's", [
    { productId: 'coffee', quantity: '4.000', cafeLineId: 'first' },
    { productId: 'tea', quantity: '2.000', cafeLineId: 'second' },
  ]);
  await send();
  expect(screen.text()).toContain('La commande a été modifiée entre-temps');
  // `withTypedDishes` adds the 1 unsent coffee to the colleague's 4, which makes 5. The
  // colleague's 2 teas stay, and the typed tea, having no `cafeLineId`, becomes a line of its own
  // rather than joining them.
  expect(await send()).toEqual(['5 coffee', '2 tea', '1 tea']);
});

it('has on the ticket what a colleague added during its payment, once that is closed', async () => {
  const basket = [{ ...tea, cafeLineId: 'first' }];
  // Computed as `ticketOfOrder` does it, so the ticket counts as unchanged. Only then does
  // `openPayment` load the order again, since typed dishes would otherwise be overwritten.
  const loadedKey = orderContentKey(basket, 'sur_place', '');
  const editing = { orderId: 'o', orderNumber: '7', baseRevision: 1, status: 'open', loadedKey };
  await drawWith({ editing }, basket);
  answers['GET /api/cafe/orders/o/quote'] = { total: '14.00', revision: 1 };
  await screen.press('Encaisser14,00F9');
  orderIsNow("a colleague's", [
    { productId: 'tea', quantity: '1', cafeLineId: 'first' },
    { productId: 'coffee', quantity: '1', cafeLineId: 'second' },
  ]);
  // The new quote is for revision 2 while the ticket still stands at 1. That difference makes
  // `openPayment` fetch the order behind the dialog, so the total of 26.00 and the ticket agree
  // once it is closed.
  answers['GET /api/cafe/orders/o/quote'] = { total: '26.00', revision: 2 };
  answers['POST /api/checkout'] = new Refusal(409, 'cafe_order_revision_conflict');
  await screen.press('Valider le paiement');
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('Montant à payer26,00');
  await screen.key('Escape');
  expect(screen.text()).toMatch(/1tea1 pce.*1coffee1 pce/);
});

it('orders nothing twice when it was its own change whose answer got lost', async () => {
  await drawGrownOrder();
  await send();
  // The figure before the name is the quantity on the ticket, so this label finds the tile only
  // while there is exactly one tea.
  await screen.press('1tea12,00/pcestock 9');
  // The order carries the id of the first attempt: that change had arrived, and only its answer
  // was lost.
  orderIsNow(revised().requestId, [
    { productId: 'coffee', quantity: '3', cafeLineId: 'first' },
    { productId: 'tea', quantity: '1', cafeLineId: 'second' },
  ]);
  expect(await send()).toEqual(['3 coffee', '2 tea']);
  // The tile shows 1 tea again, not 2 or 3: the ticket has become what the order holds. One more
  // tap makes 2, sent under the line id `second` instead of as a new line.
  await screen.press('1tea12,00/pcestock 9');
  expect(await send()).toEqual(['3 coffee', '2 tea']);
  expect(revised().lines[1]).toMatchObject({ cafeLineId: 'second' });
});

it('begins a new check with what was typed for a table whose bill a colleague has cashed elsewhere', async () => {
  const table = { tableId: 't3', label: '3', covers: 2, serverStaffId: 's', serverName: null };
  await drawGrownOrder({ label: '3', table });
  // The first refusal only says which till holds the bill. The ticket must survive it, because the
  // bill may still be open there.
  answers['POST /api/cafe/orders/o/revise'] = new Refusal(409, 'cafe_order_other_till', {
    holderPrefix: 'T1',
  });
  answers['GET /api/cafe/orders/o'] = {
    order: { currentRevision: 1, status: 'open' },
    revisions: [],
    holderPrefix: 'T1',
  };
  await screen.press('Envoyer');
  await letTimePass(500);
  expect(screen.text()).toContain("L'addition est passée à la caisse T1");
  answers['GET /api/cafe/orders/o'] = { order: { currentRevision: 2, status: 'paid' }, revisions: [] };
  await screen.press('Envoyer');
  await letTimePass(500);
  expect(screen.text()).toContain("L'addition N° 7 est close");
  await screen.press('Envoyer');
  await letTimePass(500);
  // Of the 3 coffees, 2 were on the bill that was paid, so 1 is left for the new check, with the
  // tea. The expected list has a single entry, so a second new order would fail the test too.
  const lines = [
    { productId: 'coffee', quantity: '1' },
    { productId: 'tea', quantity: '1' },
  ];
  expect(asked.filter(({ request }) => request === 'POST /api/cafe/orders')).toMatchObject([
    { body: { lines, restaurant: { tableId: 't3', covers: 2 } } },
  ]);
});

it('parks what another waiter had begun for a table and not sent, and sells on an empty ticket', async () => {
  const table = { tableId: 't3', label: '3', covers: 2, serverStaffId: 'Salma', serverName: 'Salma' };
  await drawWith({ label: '3', table }, [tea]);
  // The first answer got lost, and the page is opened anew.
  await screen.draw(null);
  answers['POST /api/drafts'] = {};
  // The same ticket is stored again, as after a reload. The draft must be parked under the same
  // id, which is why the two requests are compared whole below: a new id would leave two drafts on
  // the floor.
  await drawWith({ label: '3', table }, [tea]);
  const parked = asked.filter(({ request }) => request === 'POST /api/drafts');
  const body = { tableId: 't3', covers: 2, lines: [{ productId: 'tea' }] };
  expect(parked).toMatchObject([{ body }, { body }]);
  expect(parked[0]).toEqual(parked[1]);
  expect(screen.text()).toContain('elle attend dans la salle');
  expect(sessionStorage.getItem('kavru.cart.v1')).toBeNull();
});

it('asks why a dish is taken back without the refusal of what was called for before', async () => {
  answers['GET /api/cafe/orders/o'] = {
    restaurant: { firedCourses: [1], heldCourses: [], nextCourse: null },
  };
  const table = { tableId: 't', label: '5', covers: 2, serverStaffId: 's', serverName: 'Karim' };
  const editing = { orderId: 'o', orderNumber: '7', baseRevision: 1, status: 'open', loadedKey: 'sent' };
  // The line `first`, sent with 2, is no longer on the ticket. `reducedSentLines` counts a missing
  // line as 0, and 0 < 2 calls for a reason.
  await drawWith({ table, editing: { ...editing, loadedQty: { first: '2.000' } } }, [
    { ...tea, course: 1, cafeLineId: 'second' },
  ]);
  await screen.press('Réclamer à nouveau : Entrée');
  expect(screen.text()).toContain('ne répond pas');
  await screen.press('Envoyer');
  expect(screen.text()).toContain("Motif d'annulation");
  expect(screen.text()).not.toContain('ne répond pas');
});

/** The till takes its time: the answer comes when the returned function is called. */
function answerLater(request: string): (answer?: object) => Promise<void> {
  let arrive = (_answer?: object) => {};
  // A repeated request makes a new promise and replaces `arrive`, so the returned function answers
  // the latest one. Called without an answer it resolves to undefined, which serves below as a
  // lost answer.
  const wait = () =>
    new Promise((resolve) => {
      arrive = resolve;
    });
  Object.assign(answers, { [request]: wait });
  return (answer) => act(async () => arrive(answer));
}

const coffee = { productId: 'coffee', quantity: '1.000', cafeLineId: 'first' };
const check = { revision: 1, mode: 'sur_place', lines: [{ input: coffee, modifiers: [], priced: {} }] };

it.each([
  [
    'the check',
    { openOrderId: 'o' },
    'GET /api/cafe/orders/o',
    { order: { orderId: 'o', orderNumber: 7, currentRevision: 1, status: 'open' }, revisions: [check] },
  ],
  [
    'what was set aside',
    { openDraftId: 'd' },
    'POST /api/drafts/d/resume',
    { draftId: 'd', lines: [{ productId: 'coffee', quantity: '1' }] },
  ],
])('keeps a dish that was touched before %s of its table had arrived', async (_, chosen, request, found) => {
  // Must be scripted before the drawing, which already sends the request.
  const arrive = answerLater(request);
  const table = { tableId: 't', label: '5', covers: 2, serverStaffId: 's', serverName: 'Karim' };
  await drawWith({ table, ...chosen }, []);
  await screen.press('tea12,00/pcestock 9');
  // A check carries its table in the fields of the order, a draft in a `table` of its own.
  await arrive('order' in found ? { ...found, order: { ...found.order, ...table } } : { ...found, table });
  expect(screen.text()).toMatch(/coffee1 pce.*tea1 pce/);
});

it.each([
  ['', false],
  [', and after an answer that was lost', true],
])('keeps a dish that was touched while the kitchen was being told of the others%s', async (_, isLost) => {
  const answer = answerLater('POST /api/cafe/orders');
  await drawWith({}, [tea]);
  await screen.press('Envoyer en cuisine');
  await screen.press('1tea12,00/pcestock 9');
  await screen.press('coffee12,00/pcestock 9');
  if (isLost) {
    await answer();
    await screen.press('Réessayer');
  }
  // One tea was sent, then the ticket grew to 2 teas and a coffee. What outlives the paid order is
  // 2 − 1 = 1 tea and the whole coffee.
  const order = { orderId: 'o', orderNumber: 7, mode: 'sur_place', status: 'paid' };
  await answer({ order, revision: {} });
  await screen.press('Nouvelle commande');
  expect(screen.text()).toMatch(/1tea1 pce.*1coffee1 pce/);
});

it('opens no payment without the dish that was touched while its total was asked for', async () => {
  await drawGrownOrder();
  answers['GET /api/cafe/orders/o/quote'] = { total: '48.00', revision: 2 };
  const answer = answerLater(REVISE);
  await screen.press('Encaisser14,00F9');
  await screen.press('1tea12,00/pcestock 9');
  const lines = [
    { productId: 'coffee', quantity: '3.000', cafeLineId: 'first' },
    { productId: 'tea', quantity: '1.000', cafeLineId: 'second' },
  ].map((input) => ({ input, nameFr: input.productId, modifiers: [], priced: {} }));
  const order = { orderId: 'o', orderNumber: 7, currentRevision: 2, mode: 'sur_place', status: 'open' };
  // The answer knows 3 coffees and 1 tea, but a second tea was tapped meanwhile. `touchedSince`
  // keeps 2 − 1 = 1 tea, put beside the answered lines without a line id, so the next change has
  // two tea lines.
  await answer({ order, revision: { revision: 2, mode: 'sur_place', lines } });
  await letTimePass(500);
  expect(document.querySelector('[role=dialog]')).toBeNull();
  expect(await send()).toEqual(['3 coffee', '1 tea', '1 tea']);
});
