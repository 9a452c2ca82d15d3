/*
 * Drives orders and table checks through their life: sent, revised, split or merged, paid, added
 * to, changed and refunded. Steps on an existing order load its newest revision with `orderOf`,
 * and revising, cancelling, paying and refunding name that revision in what they post. Once the
 * till accepts, the effect is booked in the ledger; a refusal that a step expects leaves the
 * ledger as it was. Payment goes through `pay` and `sellLines` of the counter, refunds through
 * `somethingBack`. Marks kept in the ledger, such as `offered` and `moves`, limit what later steps
 * do to the same line or check.
 */
import type { SaleLineRequest } from '@kavru/checkout-engine/basket/requests';
import type { RevisionLine } from '@kavru/checkout-engine/order-book/order-records';
import { newId } from '@kavru/domain/ids-and-hashes';
import { cents, milli, sum, written } from './arithmetic.ts';
import { pay, sellLines, someDiscount, someLines, somethingBack } from './counter.ts';
import { ARTICLES, type Json, WEIGHED } from './house.ts';
import type { Ledger } from './ledger.ts';

// Orders at the bar and checks at the tables.

const MODES = ['sur_place', 'emporter', 'livraison'];

/** After more moves the till no longer knows that a dish was cooked. */
const MOVES_FOLLOWED = 3;

/**
 * An order together with its newest revision. `lines` and `prices` run in parallel: the price at
 * an index is that of the line at the same index.
 */
interface Order {
  orderId: string;
  tableId?: string;
  mode: string;
  baseRevision: number;
  total: bigint;
  lines: RevisionLine['input'][];
  prices: RevisionLine['priced'][];
}

async function orderOf({ house }: Ledger, orderId: string): Promise<Order> {
  const { order, revisions } = await house.get(`/api/cafe/orders/${orderId}`);
  const { revision, lines, total } = revisions.at(-1);
  return {
    ...order,
    baseRevision: revision,
    total: cents(total),
    lines: lines.map((line: RevisionLine) => line.input),
    prices: lines.map((line: RevisionLine) => line.priced),
  };
}

/** The oldest first. */
async function openOrders({ house }: Ledger): Promise<Json[]> {
  const { orders } = await house.get('/api/cafe/orders?status=open');
  // `oneOf` picks from the list, so a settled order helps a seed to run the same way again.
  return orders.sort((a: Json, b: Json) => a.createdAt.localeCompare(b.createdAt));
}

async function someOpen(ledger: Ledger, fits = (_: Json) => true): Promise<Order | null> {
  const order = ledger.house.throws.oneOf((await openOrders(ledger)).filter(fits));
  return order ? orderOf(ledger, order.orderId) : null;
}

const someCheck = (ledger: Ledger, but?: Order) =>
  someOpen(ledger, (one) => one.tableId && one.orderId !== but?.orderId);

async function somePaid(ledger: Ledger): Promise<Order | null> {
  const paid = ledger.sales.filter(
    (sale) => sale.cafeOrderId && sale.lines.some((line) => ledger.leftOf(line) > 0n),
  );
  // Draws from the last six sales with something left. An order with additions has several sales
  // and so several chances.
  const sale = ledger.house.throws.oneOf(paid.slice(-6));
  return sale ? orderOf(ledger, sale.cafeOrderId!) : null;
}

function somePart({ house }: Ledger, { productId, quantity }: SaleLineRequest): string {
  // At least one step and at most the whole line: a salad of 3 gives 1 to 3, olives of 1.25 kg
  // give 0.001 to 1.25.
  const step = productId === WEIGHED ? 1n : 1000n;
  return written(BigInt(house.throws.whole(1, Number(milli(quantity) / step))) * step, 3);
}

export async function send(ledger: Ledger): Promise<void> {
  const { house } = ledger;
  const { oneOf, chance, whole } = house.throws;
  const taken = (await openOrders(ledger)).map((order) => order.tableId);
  // A table with an open check is left out. When none is free, the order goes without a table.
  const tableId = oneOf(house.tables.filter((table) => !taken.includes(table)));
  const place =
    tableId && chance(70)
      ? { mode: 'sur_place', restaurant: { tableId, covers: whole(1, 5) } }
      : { mode: oneOf(MODES) };
  await house.post('/api/cafe/orders', { requestId: newId(), lines: someLines(house), ...place });
}

export async function claimCourse(ledger: Ledger): Promise<void> {
  const check = await someCheck(ledger);
  if (check)
    await ledger.house.post(`/api/restaurant/checks/${check.orderId}/fire`, {}, 'restaurant_nothing_to_fire');
}

/** The kitchen has every ticket at once, so the ingredients of what is taken off are lost. */
function takeOff(ledger: Ledger, order: Order, kept: SaleLineRequest[]): void {
  for (const line of order.lines) {
    // Compares by cafeLineId: 3000 before and 1000 kept means 2000 gone. `cancel` keeps nothing,
    // so each line goes whole. A line that grew comes out negative and is passed over.
    const gone =
      milli(line.quantity) - milli(kept.find((one) => one.cafeLineId === line.cafeLineId)?.quantity);
    if (gone <= 0n) continue;
    ledger.dropped.add(line.productId, gone);
    if (order.tableId) ledger.voided.add(line.productId, gone);
    if (ARTICLES[line.productId]!.recipe) ledger.waste(ledger.usesOf(line), gone);
  }
}

export async function revise(ledger: Ledger): Promise<void> {
  const { house } = ledger;
  const { chance, oneOf } = house.throws;
  const order = await someOpen(ledger);
  if (!order) return;
  // Rolled once for the whole order, because the parts of a formule have to stay or go together.
  const withoutFormules = chance(20);
  const kept = order.lines.flatMap((line) => {
    if (line.combo) return withoutFormules ? [] : line;
    if (ledger.offered.has(line.cafeLineId)) return chance(20) ? [] : line;
    if (chance(60)) return line;
    if (chance(30)) return { ...line, quantity: written(milli(line.quantity) + 1000n, 3) };
    return chance(40) ? [] : { ...line, quantity: somePart(ledger, line) };
  });
  // A revision is never sent empty: when nothing is kept, new lines come in.
  const lines = kept.length === 0 || chance(50) ? [...kept, ...someLines(house)] : kept;
  const body = {
    baseRevision: order.baseRevision,
    requestId: newId(),
    lines,
    mode: oneOf(MODES),
    voidReason: { code: 'erreur' },
  };
  const done = await house.post(`/api/cafe/orders/${order.orderId}/revise`, body, 'cafe_order_no_change');
  // Uses the quantities read before the revision. Added lines take nothing off, so `kept` is
  // compared and not `lines`.
  if (done) takeOff(ledger, order, kept);
}

export async function cancel(ledger: Ledger): Promise<void> {
  const order = await someOpen(ledger);
  if (!order) return;
  const body = { requestId: newId(), baseRevision: order.baseRevision, reason: 'Partis' };
  await ledger.house.post(`/api/cafe/orders/${order.orderId}/cancel`, body);
  takeOff(ledger, order, []);
}

export async function offer(ledger: Ledger): Promise<void> {
  const { post, throws } = ledger.house;
  const check = await someCheck(ledger);
  if (!check) return;
  const line = throws.oneOf(check.lines);
  const { cafeLineId } = line;
  const action = ledger.offered.has(cafeLineId) ? 'uncomp' : 'comp';
  const body = { requestId: newId(), cafeLineId, quantity: somePart(ledger, line), reason: 'Attente' };
  const done = await post(
    `/api/restaurant/checks/${check.orderId}/${action}`,
    body,
    'restaurant_comp_refused',
  );
  // `delete` gives true for a line that was offered, and that settles an uncomp. Otherwise the id
  // from the answer is added, as the offered part may stand on a line of its own.
  if (done && !ledger.offered.delete(cafeLineId)) ledger.offered.add(done.cafeLineId);
}

/** Whatever moves between checks, together they hold what they held. */
export async function rearrange(ledger: Ledger): Promise<void> {
  const { post, throws, tables } = ledger.house;
  const from = await someCheck(ledger);
  if (!from) return;
  const moves = ledger.moves.get(from.orderId) ?? 0;
  if (moves >= MOVES_FOLLOWED) return;
  const to = await someCheck(ledger, from);
  // Without a second check there is nowhere to transfer to or merge into.
  const action = throws.oneOf(to ? ['split', 'transfer', 'merge', 'move'] : ['split', 'move']);
  // The first line always goes, so the list is never empty; of the others, parts of a formule stay
  // behind.
  const items = from.lines
    .filter((line, index) => index === 0 || (!line.combo && throws.chance(30)))
    .map((line) => ({ cafeLineId: line.cafeLineId, quantity: somePart(ledger, line) }));
  const body = {
    requestId: newId(),
    items,
    toOrderId: to?.orderId,
    intoOrderId: to?.orderId,
    tableId: throws.oneOf(tables),
  };
  const done = await post(
    `/api/restaurant/checks/${from.orderId}/${action}`,
    body,
    'restaurant_transfer_refused',
    'restaurant_table_busy',
  );
  if (!done || action === 'move') return;
  // Read before the post, so these still hold the old totals. A split has no second check to count
  // beforehand.
  const before = action === 'split' ? [from] : [from, to!];
  const after = [
    await orderOf(ledger, from.orderId),
    await orderOf(ledger, (done.to ?? done.into).order.orderId),
  ];
  const { orderId } = after[1]!;
  // The dishes take their count of moves along. From a check with 2 into one with 1 gives 3, which
  // is MOVES_FOLLOWED, so that check is no longer a source.
  ledger.moves.set(orderId, Math.max(moves + 1, ledger.moves.get(orderId) ?? 0));
  const held = (orders: Order[]) =>
    sum(
      orders.flatMap((one) => one.lines),
      (line) => milli(line.quantity),
    );
  ledger.agree(
    `${action}, money`,
    sum(after, (one) => one.total),
    sum(before, (one) => one.total),
  );
  ledger.agree(`${action}, quantities`, held(after), held(before));
}

export async function payOrder(ledger: Ledger): Promise<void> {
  const { house } = ledger;
  let order = await someOpen(ledger);
  if (!order) return;
  const path = `/api/cafe/orders/${order.orderId}/quote`;
  // An order whose tax has changed since is sent again first.
  if (!(await house.get(path, 'cafe_order_price_changed'))) {
    const { orderId, baseRevision, lines, mode } = order;
    await house.post(`/api/cafe/orders/${orderId}/revise`, { requestId: newId(), baseRevision, lines, mode });
    // Sending it again made a new revision; the payment names that one and the ledger gets its
    // prices.
    order = await orderOf(ledger, orderId);
  }
  const sent = order.lines.map((line, index) => ({ ...line, sent: order.prices[index]! }));
  const basketDiscount = someDiscount(house, await house.get(path));
  // A GET has no body here, so the discount travels as JSON in the query.
  const quote = await house.get(
    basketDiscount ? `${path}?basketDiscount=${encodeURIComponent(JSON.stringify(basketDiscount))}` : path,
  );
  const request = { cafeOrderId: order.orderId, cafeOrderRevision: order.baseRevision, basketDiscount };
  const sale = await pay(ledger, quote, sent, request);
  ledger.agree(`sale ${sale.receiptNumber}, mode`, sale.orderMode ?? '', order.mode);
}

export async function payNow(ledger: Ledger): Promise<void> {
  const cafeOrder = { mode: ledger.house.throws.oneOf(MODES), requestId: newId() };
  await sellLines(ledger, someLines(ledger.house), { cafeOrder });
}

export async function addToPaid(ledger: Ledger): Promise<void> {
  const order = await somePaid(ledger);
  // An addition is tried only on the business date of the order's first sale.
  if (
    !order ||
    ledger.sales.find((sale) => sale.cafeOrderId === order.orderId)?.businessDate !== ledger.house.today()
  )
    return;
  const { orderId, baseRevision } = order;
  await sellLines(ledger, someLines(ledger.house), { cafeAddition: { orderId, baseRevision } });
}

/** Oat milk after all, or not: it costs the same. A line of which something came back keeps what it took. */
export async function changePaid(ledger: Ledger): Promise<void> {
  const { post, optionIds, throws } = ledger.house;
  const order = await somePaid(ledger);
  if (!order) return;
  const lines = order.lines.map((line) => {
    if (line.productId !== 'coffee') return line;
    // Toggles oat: if filtering it out made the list shorter, the coffee had it and goes back to
    // milk, otherwise oat is added.
    const others = (line.modifiers ?? []).filter(({ optionId }) => optionId !== optionIds.oat);
    return {
      ...line,
      modifiers:
        others.length < (line.modifiers ?? []).length ? others : [...others, { optionId: optionIds.oat }],
    };
  });
  const body = {
    requestId: newId(),
    baseRevision: order.baseRevision,
    lines,
    mode: throws.oneOf(MODES),
    reason: 'Avis changé',
  };
  await post('/api/quote', { lines, cafeOrderId: order.orderId });
  if (!(await post(`/api/cafe/orders/${order.orderId}/revise`, body, 'cafe_order_no_change'))) return;
  for (const line of ledger.sales.flatMap((sale) => (sale.cafeOrderId === order.orderId ? sale.lines : []))) {
    const sold = ledger.sold.get(line.lineId)!;
    if (sold.back > 0n || line.productId !== 'coffee') continue;
    // The old ingredients go back before `uses` is replaced, then the new ones are taken. The
    // other way round, the old amounts would be lost.
    ledger.take(sold.uses, -milli(line.quantity));
    sold.uses = ledger.usesOf(lines.find((one) => one.cafeLineId === line.cafeLineId)!);
    ledger.take(sold.uses, milli(line.quantity));
    const poured = sold.uses.oat ? 'oat' : 'milk';
    sold.costs[poured] = ledger.averageCosts[poured]!;
  }
}

export async function refundPaid(ledger: Ledger): Promise<void> {
  const back = somethingBack(ledger, true);
  if (!back) return;
  const { sale, lines, wasMade } = back;
  const { orderId, baseRevision } = await orderOf(ledger, sale.cafeOrderId!);
  // Without a printer, a dish counts as made unless the cashier says otherwise.
  const preparedOverride = wasMade ? null : Object.fromEntries(lines.map((line) => [line.cafeLineId, false]));
  const body = {
    requestId: newId(),
    baseRevision,
    saleId: sale.saleId,
    lines,
    preparedOverride,
    reason: 'Froid',
  };
  const done = await ledger.house.post(`/api/cafe/orders/${orderId}/refund`, body);
  ledger.bookReturn(done.return, wasMade);
  // Counts over all sales of the order, additions included: 5000 sold and 1000 brought back leaves
  // 4000 on the newest revision.
  const sold = ledger.sales.flatMap((one) => (one.cafeOrderId === orderId ? one.lines : []));
  const held = sum(done.revision.lines, (line: RevisionLine) => milli(line.input.quantity));
  ledger.agree(
    'what a refunded order still holds',
    held,
    sum(sold, (line) => ledger.leftOf(line)),
  );
}
