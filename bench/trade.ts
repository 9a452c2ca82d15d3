/*
 * Plays a café's trade for the benchmarks: rounds of sales and orders, purchases, expenses,
 * banking and returns. Requests are mostly made by spreading ownerOf or saleOf and overriding what
 * differs. Whoever sends dishes to the kitchen notes the feed's last sequence number first, and
 * cook then works through the cards from that mark. In a round, time passes through the wait
 * callback that the caller supplies.
 */
import type { SaleRequest } from '@kavru/checkout-engine/basket/requests';
import { newId } from '@kavru/domain/ids-and-hashes';
import { anyOf, type BenchCafe, dishes, kitchenFeed, orderOf, times } from './cafe.ts';
import { basket, ownerOf, saleOf } from './shop.ts';

// What happens in the café, all of it through the engine.

/** Lets some seconds go by. */
export type Wait = (seconds: number) => void;

/**
 * Counts what serveRound sells: 5 + 3 + 2. Nothing in the code ties the two together, so they have
 * to be changed together.
 */
export const SALES_PER_ROUND = 10;

/** Five sales from the shelves, three orders at the counter and two tables. It takes ten minutes. */
export function serveRound(cafe: BenchCafe, wait: Wait): void {
  const { engine } = cafe;
  const owner = ownerOf(cafe);
  // Noted before the first order goes out; taken later, it would leave cards of this round out of
  // cook's reach.
  const since = kitchenFeed(cafe).lastSeq;
  sellFromShelves(cafe);
  // These orders are paid when they are placed, and the checkout gives the order's id. The tables
  // below are sent first and paid at the end of the round.
  const atCounter = times(3, (n) => engine.checkout(orderOf(cafe, 1 + n)).cafeOrderId!);
  const checks = cafe.tableIds.slice(-2).map((tableId) => seat(cafe, tableId));
  // The three waits make up the ten minutes: 240 + 60 + 300 = 600 seconds.
  wait(240);
  cook(cafe, since);
  wait(60);
  for (const orderId of atCounter) engine.handOverCafeOrder({ ...owner, orderId });
  wait(300);
  for (const orderId of checks) payCheck(cafe, orderId);
}

/** As it was sent. */
export function payCheck(cafe: BenchCafe, cafeOrderId: string): void {
  // The quote supplies the exact amount to tender, so no change is due.
  const { total } = cafe.engine.quoteCafeOrder(cafe.tenantId, cafeOrderId);
  const tenders = [{ method: 'cash', amount: total } as const];
  // The empty lines replace the random basket from saleOf, which leaves the café order as what is
  // sold. Revision 1 fits a check that has not been altered since seat sent it.
  cafe.engine.checkout({ ...saleOf(cafe), lines: [], tenders, cafeOrderId, cafeOrderRevision: 1 });
}

function sellFromShelves(cafe: BenchCafe): void {
  // The extra fields come last so that a case can replace the cash tender of saleOf. A basket has
  // five lines, so a larger number would still sell five.
  const sell = (lines: number, more: Partial<SaleRequest> = {}) =>
    cafe.engine.checkout({ ...saleOf(cafe), lines: basket(cafe).slice(0, lines), ...more });
  const customerId = anyOf(cafe.customerIds);
  sell(1);
  sell(5, { loyaltyCustomerId: customerId });
  sell(2, { basketDiscount: { kind: 'percent', value: '5', reason: 'Geste commercial' } });
  // The amount must match the goods: 2 lines × 2 pieces × 10 = 40. Likewise the credit sale below
  // is 1 × 2 × 10 = 20, and it names the customer who owes it.
  sell(2, {
    tenders: [{ method: 'mobile_money', provider: 'wave', reference: newId().slice(0, 13), amount: '40' }],
  });
  sell(1, { customerId, tenders: [{ method: 'credit', amount: '20' }] });
}

/** Opens a check, and gives its id. */
export function seat(cafe: BenchCafe, tableId: string, lines = dishes(cafe, 4)): string {
  const request = { ...ownerOf(cafe), requestId: newId(), mode: 'sur_place', lines } as const;
  return cafe.engine.sendCafeOrder({ ...request, restaurant: { tableId, covers: 2 } }).order.orderId;
}

function cook(cafe: BenchCafe, since: number): void {
  const { engine, tenantId, screenId } = cafe;
  const tablet = { ...ownerOf(cafe), screen: { tenantId, screenId }, ip: '127.0.0.1' };
  for (const { orderId, station, guard, state } of kitchenFeed(cafe, since).cards) {
    // A cancelled card is acknowledged by its ticket, so it must carry a guard. For the others the
    // guard is passed on as it came.
    if (state === 'cancelled') engine.kdsAcknowledge({ ...tablet, ticketId: guard!.ticketId });
    else engine.kdsMarkReady({ ...tablet, orderId, station, guard });
  }
}

/** What a day has besides its sales. */
export function buyAndSpend(cafe: BenchCafe): void {
  const { engine, tenantId } = cafe;
  const owner = ownerOf(cafe);
  for (const supplierId of cafe.supplierIds.slice(0, 3)) buyFrom(cafe, supplierId);

  const { accountId } = engine.listMoneyAccounts(tenantId)[0]!;
  // Covers the expenses below: at most 5 × 120 = 600, drawn from this same account.
  engine.recordAccountMovement({ ...owner, accountId, kind: 'deposit', amount: '600', note: 'Apport' });
  for (const { categoryId } of engine.listExpenseCategories(tenantId).slice(0, 5)) {
    const expense = { expenseId: newId(), categoryId, amount: '120' };
    engine.recordExpense({ ...owner, ...expense, source: 'account', accountId });
  }
}

/** The drawer must hold some money by then. */
export function bankTakings(cafe: BenchCafe): void {
  // The same first account that buyAndSpend pays into and spends from.
  const { accountId } = cafe.engine.listMoneyAccounts(cafe.tenantId)[0]!;
  const takings = { kind: 'cash_drop', amount: '2000', note: 'Recette', accountId } as const;
  cafe.engine.recordCashMovement({ ...ownerOf(cafe), ...takings });
}

/** Ordered, received, invoiced and paid. */
function buyFrom(cafe: BenchCafe, supplierId: string): void {
  const { engine, businessDate: today } = cafe;
  // The order's id is chosen here and travels in this record through every step, from ordering to
  // payment.
  const buyer = { ...ownerOf(cafe), supplierId, poId: newId() };
  const [receiptId, invoiceId] = [newId(), newId()];
  const goods = [...basket(cafe).map(({ productId }) => productId), anyOf(cafe.ingredientIds)];
  const ordered = goods.map((productId) => ({ productId, quantity: '50', unitCostExpected: '7' }));
  const order = engine.createPurchaseOrder({ ...buyer, lines: ordered });
  engine.sendPurchaseOrder(buyer);
  // Goods are received against the line ids that the engine gave the order. Quantity and cost
  // equal what was ordered, so six lines come to 6 × 50 × 7 = 2100.
  const lines = order.lines.map(({ poLineId }) => ({ poLineId, quantity: '50', unitCost: '7' }));
  // The invoice and the cheque both use this total, so the payment settles the invoice in full.
  const { total } = engine.receiveSupplierGoods({ ...buyer, receiptId, lines });
  engine.recordSupplierInvoice({
    ...buyer,
    invoiceId,
    supplierReference: `F-${today}`,
    invoiceDate: today,
    today,
    totalExclTax: total,
    taxTotal: '0',
    receiptIds: [receiptId],
  });
  const cheque = { method: 'cheque', reference: '0001', amount: total } as const;
  engine.recordSupplierPayment({ ...buyer, ...cheque, paymentId: newId(), invoiceId });
}

/** A return, a refund and an order that nobody wanted after all. */
export function takeBack(cafe: BenchCafe): void {
  const { engine } = cafe;
  const owner = { ...ownerOf(cafe), reason: 'Erreur' };
  // Each call makes a new requestId, so the refund and the cancellation count as separate
  // requests. Both orders are still at their first revision.
  const about = (orderId: string) => ({ ...owner, requestId: newId(), orderId, baseRevision: 1 });
  const since = kitchenFeed(cafe).lastSeq;
  const { saleId, lines } = engine.checkout(saleOf(cafe));
  // One piece of the two sold on that line, so the sale is returned only in part.
  const returned = [{ originalLineId: lines[0]!.lineId, quantity: '1' }];
  engine.returnSale({ ...owner, returnId: newId(), originalSaleId: saleId, lines: returned });
  // One order is already paid, to be refunded, and one is an open check, to be cancelled.
  const [paid, open] = [engine.checkout(orderOf(cafe)).cafeOrderId!, seat(cafe, cafe.tableIds.at(-1)!)];
  cook(cafe, since);
  engine.refundCafeOrder({ ...about(paid), lines: 'all' });
  engine.cancelCafeOrder(about(open));
  // Reads the feed again from the same mark, now that the refund and the cancellation are in, and
  // acknowledges the cards that stand as cancelled.
  cook(cafe, since);
}
