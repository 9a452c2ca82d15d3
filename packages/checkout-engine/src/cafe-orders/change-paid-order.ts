/*
 * Writes a new revision of an order that is already paid. The requested lines are matched one to
 * one with the paid lines by cafeLineId, priced to test their options against the menu, and then
 * given back the money of the paid lines. Only after that is the revision appended, the kitchen
 * told and the ingredients of the order's sales adjusted. All these writes rely on the caller's
 * transaction to stand or fall together.
 */
import { lineCourse } from '@kavru/domain/cafe/table-service';
import { quantityOf, sumOf } from '../amounts.ts';
import { expandOptionIds } from '../basket/option-keys.ts';
import type { SaleLineRequest } from '../basket/requests.ts';
import { getCafeSetting } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import {
  CafeLineIdUnknownError,
  CafeOrderNoChangeError,
  CafeOrderPaidChangeNeedsRefundError,
  type PaidChange,
} from '../order-book/order-errors.ts';
import { recordRevision } from '../order-book/order-events.ts';
import {
  type CafeOrder,
  currentRevisionOf,
  type OrderLineInput,
  type RevisionLine,
  revisionsOfOrder,
} from '../order-book/order-records.ts';
import { assertAtRevision, requireReason } from '../order-book/order-rules.ts';
import { orderSaleIds } from '../order-book/order-sales.ts';
import { appendRevision, type NewRevision } from '../order-book/order-writes.ts';
import { withoutBrokenCombos } from '../pricing/cafe/combo-instances.ts';
import { CafeLineIdDuplicateError, optionDelta } from '../pricing/cafe/pricing-plan.ts';
import { adjustPaidRecipeInTx } from '../recipes/paid-edit.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import {
  type AdmittedRequest,
  assertOrderLines,
  defaultStationOf,
  requireShiftToSend,
} from './order-request.ts';
import { resultFor } from './order-write.ts';
import { headingOf, type RevisedOrder, type ReviseOrder } from './revise-request.ts';
import { linesById, priceRevision, sameForKitchen } from './revision-lines.ts';
import { tellKitchen } from './tell-kitchen.ts';

/**
 * Changes what the kitchen makes of a paid order, and nothing of what was paid: notes, mode, label, and options for
 * others of the same price. Inside the caller's transaction.
 */
export function revisePaidOrder(
  ctx: EngineContext,
  p: ReviseOrder,
  order: CafeOrder,
  request: AdmittedRequest,
): RevisedOrder {
  const { db } = ctx;
  const { device, at, stamp } = request;
  const { tenantId, deviceId, outletId } = device;
  const { orderId } = order;
  assertAtRevision(order, p.baseRevision);
  const heading = headingOf(order, p);
  assertOrderLines(p.lines, 'a paid order keeps its lines — refund them instead');
  const defaultStation = defaultStationOf(p.defaultStation);
  requireShiftToSend(db, device);
  // Basket, total and revision number come from the current revision; the first two go into the
  // new one untouched.
  const { lines: paid, pricedBasket, total, revision } = currentRevisionOf(db, order);
  const inputs = paidInputs(db, order, paid, p.lines);
  const reason = requireReason(p.reason);

  // Priced only to check the options against the menu, so a line on the house may change like any other.
  const held = withoutBrokenCombos(
    db,
    tenantId,
    paid.map((line) => line.input),
  );
  // The comp is taken off for pricing only; withMoneyAsPaid puts it back. Pairing by index needs
  // held to have one entry for each paid line, in the same order.
  const previous = paid.map(({ comp: _comp, ...line }, index) => ({ ...line, input: held[index]! }));
  const { businessDate } = stamp;
  const priced = priceRevision(db, {
    tenantId,
    outletId,
    at,
    businessDate,
    inputs: withoutBrokenCombos(db, tenantId, inputs),
    defaultStation,
    previous,
    isTakenOver: order.takenOverAt !== undefined,
  });
  // Of the pricing result only the lines are used, and even their prices are replaced by those
  // paid.
  const lines = withMoneyAsPaid(db, order, paid, priced.lines);
  // Compared after the paid money is back, so a menu price that moved since does not count as a
  // change. A new label or mode alone is enough for a revision.
  if (heading.mode === order.mode && heading.label === order.label && sameForKitchen(paid, lines)) {
    throw new CafeOrderNoChangeError(orderId);
  }

  const content = { lines, pricedBasket, total, ...heading };
  // An order paid at revision 2 gets revision 3 here, with the same total.
  const written: NewRevision = {
    ...stamp,
    ...content,
    orderId,
    revision: revision + 1,
    kind: 'modified',
    reason,
  };
  appendRevision(db, written);
  tellKitchen(db, order, written);
  rebalanceIngredients(db, written);

  const result = resultFor(db, tenantId, orderId, written.revision);
  const detail = { reason, saleId: order.saleId, ...heading };
  recordRevision(ctx, { deviceId, result, action: 'cafe_order.revised_after_payment', detail });
  // A constant, since the total was carried over and not worked out anew.
  return { ...result, priceChanged: false };
}

/** Refuses lines that are not exactly those that were paid. */
function paidInputs(
  db: Db,
  order: CafeOrder,
  paid: readonly RevisionLine[],
  lines: readonly SaleLineRequest[],
): OrderLineInput[] {
  // Three checks together make the match one to one: no id twice, no id outside the paid lines,
  // and no fewer lines than were paid. With a and b paid, [b, a] passes, [a, a] is a duplicate,
  // and [a] alone fails on the count.
  const { orderId } = order;
  const paidById = linesById(paid);
  const seen = new Set<string>();
  // A course in the request is ignored; on a table's order the course of the paid line is put in
  // its place below.
  const inputs = lines.map(({ course: _course, ...line }, index) => {
    const { cafeLineId } = line;
    // A line without an id would be a new dish, which means money, so it is refused with its
    // index.
    if (cafeLineId == null) throw new CafeOrderPaidChangeNeedsRefundError(orderId, 'lines', index);
    if (seen.has(cafeLineId)) throw new CafeLineIdDuplicateError(cafeLineId);
    seen.add(cafeLineId);
    const asPaid = paidById.get(cafeLineId);
    if (!asPaid) {
      // Tells two mistakes apart: an id from an earlier revision is a line no longer in the paid
      // order, while an id in no revision at all is unknown.
      const everOrdered = linesById(revisionsOfOrder(db, orderId).flatMap((earlier) => earlier.lines));
      if (!everOrdered.has(cafeLineId)) throw new CafeLineIdUnknownError(cafeLineId);
      throw new CafeOrderPaidChangeNeedsRefundError(orderId, 'lines', index);
    }
    const change = changeOfMoney(asPaid.input, line);
    if (change) throw new CafeOrderPaidChangeNeedsRefundError(orderId, change, index);
    return { ...line, cafeLineId, ...(order.tableId && { course: lineCourse(asPaid) }) };
  });
  // No index is given, as the line that is absent has no place in the request.
  if (inputs.length < paid.length) throw new CafeOrderPaidChangeNeedsRefundError(orderId, 'lines');
  return inputs;
}

/**
 * Names the first difference that would touch money, or null. Options are not looked at here:
 * their prices are known only after pricing, so withMoneyAsPaid compares them.
 */
function changeOfMoney(paid: SaleLineRequest, line: SaleLineRequest): PaidChange | null {
  if (line.productId !== paid.productId) return 'product';
  if (!quantityOf(line.quantity).eq(quantityOf(paid.quantity))) return 'quantity';
  const place = ['comboId', 'instanceId', 'slotId'] as const;
  // Two lines outside any combo match, since each part is undefined on both sides.
  return place.every((part) => line.combo?.[part] === paid.combo?.[part]) ? null : 'combo';
}

/**
 * Puts the paid prices, comps and combos back on the freshly priced lines, after refusing options
 * whose prices add up differently. A dish paid at 4.00 stays at 4.00 even if the menu now says
 * 4.50.
 */
function withMoneyAsPaid(
  db: Db,
  order: CafeOrder,
  paid: readonly RevisionLine[],
  lines: readonly RevisionLine[],
): RevisionLine[] {
  const scale = moneyScaleIn(db, order.tenantId);
  // The sum counts, not the single option: one option at 0.50 may give way to two at 0.25, but not
  // to one at 0.60.
  const optionsPrice = (line: RevisionLine) =>
    sumOf(
      line.modifiers.map((option) => optionDelta(option, scale)),
      scale,
    );
  const paidById = linesById(paid);
  return lines.map((line, index) => {
    // The lookup cannot miss as long as pricing keeps the line ids, because paidInputs let through
    // paid ids only.
    const asPaid = paidById.get(line.input.cafeLineId)!;
    if (!optionsPrice(line).eq(optionsPrice(asPaid))) {
      throw new CafeOrderPaidChangeNeedsRefundError(order.orderId, 'delta', index);
    }
    // A line that lost its combo on the way through pricing gets it back, on the line and in its
    // input alike, so the revision still shows what was paid.
    const inBrokenCombo = !line.combo && asPaid.combo;
    return {
      ...line,
      ...(inBrokenCombo && { combo: asPaid.combo, input: { ...line.input, combo: asPaid.input.combo } }),
      priced: asPaid.priced,
      ...(asPaid.comp && { comp: asPaid.comp }),
    };
  });
}

/** Oat milk in place of cow's milk costs the same, and comes out of another carton. */
function rebalanceIngredients(
  db: Db,
  { tenantId, orderId, staffId, createdAt: at, ...written }: NewRevision,
): void {
  if (!getCafeSetting(db, tenantId).enabled) return;
  const lines = written.lines.map(({ input }) => ({
    cafeLineId: input.cafeLineId,
    optionIds: expandOptionIds(input.modifiers),
  }));
  // An order can have more than one sale; each is handed the full list of the order's lines.
  for (const saleId of orderSaleIds(db, tenantId, orderId))
    adjustPaidRecipeInTx(db, { tenantId, saleId, staffId, at, lines });
}
