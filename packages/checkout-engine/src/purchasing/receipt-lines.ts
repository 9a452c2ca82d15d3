/*
 * Checks the lines of a delivery and works out the product, cost and value of each, with or
 * without a purchase order behind them. Lines are handled in the order given, which matters
 * because earlier ones use up what the order still expects and claim their serial numbers. That
 * memory lasts for one call. The first line that throws ends the check of the whole delivery.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { checkedUnitCost, quantityOf } from '../amounts.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { FailingImeis } from '../serials/line-check.ts';
import { assertCanStockIn } from '../serials/units.ts';
import type { Db } from '../store/db.ts';
import { lineValue, positiveQuantity } from './amounts.ts';
import { OverReceiptReasonRequiredError, PurchasingNotFoundError, UnitCostMissingError } from './errors.ts';
import { type PurchaseOrderHead, type PurchaseOrderLine, purchaseOrderLines } from './purchase-order-view.ts';
import { nonBlank, type OptionalText, serialReader } from './request-rules.ts';

/** A line of a delivery: of the order, or a product outside it. */
export interface DeliveredGoods {
  poLineId?: OptionalText;
  productId?: OptionalText;
  quantity: string;
  /** Without it, the cost that the order expected. */
  unitCost?: OptionalText;
  overReason?: OptionalText;
  lotNumber?: OptionalText;
  expiryDate?: OptionalText;
  serials?: readonly string[] | undefined;
}

/**
 * `poLineId` is null for goods outside the order, and `overReason` is null wherever no excess had
 * to be explained.
 */
export interface CheckedReceiptLine extends Pick<DeliveredGoods, 'lotNumber' | 'expiryDate'> {
  poLineId: string | null;
  productId: string;
  quantity: Fixed;
  unitCost: string;
  lineTotal: Fixed;
  overReason: string | null;
  serials: string[] | null;
}

/** IMEIs whose check digit fails are gathered in `imei`, for one decision about all of them. */
export function checkReceiptLines(
  db: Db,
  delivery: { tenantId: string; lines: readonly DeliveredGoods[] },
  order: PurchaseOrderHead | null,
  imei: FailingImeis,
): CheckedReceiptLine[] {
  const { tenantId } = delivery;
  // Without an order the map is built from null and stays empty.
  const orderLines = new Map(
    order && purchaseOrderLines(db, order.poId).map((line) => [line.poLineId, line]),
  );
  // What is left of each order line after the delivery lines so far. With 10 ordered and 4
  // received before, a first line of 4 finds 6 and leaves 2; a second line of 3 then exceeds those
  // 2 and needs a reason. Without this map both would be measured against 6.
  const stillExpected = new Map<string, Fixed>();
  const readSerials = serialReader(db, 'a receipt line', imei);

  return delivery.lines.map((line) => {
    const quantity = positiveQuantity(line.quantity, 'received quantity');
    const ordered = orderLineOf(line, order, orderLines);
    let overReason: string | null = null;
    if (ordered) {
      const { poLineId, quantityOrdered, quantityReceived } = ordered;
      const expected =
        stillExpected.get(poLineId) ?? quantityOf(quantityOrdered).sub(quantityOf(quantityReceived));
      overReason = reasonForExcess(line, quantity, expected);
      // An accepted excess makes this negative, so any further line for the same order line needs
      // a reason too.
      stillExpected.set(poLineId, expected.sub(quantity));
    }
    const productId = ordered?.productId ?? line.productId;
    if (!productId) throw new RangeError('each receipt line needs a product');
    getProduct(db, productId, tenantId);
    // The delivery's own cost comes first. A blank one counts as absent and falls back to the cost
    // on the order line, which may itself be null.
    const cost = nonBlank(line.unitCost) ?? ordered?.unitCostExpected;
    if (!cost) {
      throw new UnitCostMissingError(
        'each receipt line needs a unit cost (none on the purchase order either)',
      );
    }
    const unitCost = checkedUnitCost(cost);
    // One reader serves the whole delivery, so a unit named on two lines of the same product is
    // caught as well as one named twice on a single line.
    const serials = readSerials(productId, quantity, line.serials);
    if (serials) assertCanStockIn(db, { tenantId, productId, serials });
    return {
      productId,
      quantity,
      unitCost,
      overReason,
      serials,
      poLineId: ordered?.poLineId ?? null,
      lineTotal: lineValue(quantity, unitCost),
      lotNumber: line.lotNumber,
      expiryDate: line.expiryDate,
    };
  });
}

function orderLineOf(
  { poLineId, productId }: DeliveredGoods,
  order: PurchaseOrderHead | null,
  orderLines: ReadonlyMap<string, PurchaseOrderLine>,
): PurchaseOrderLine | null {
  if (!poLineId) return null;
  if (!order) throw new RangeError('a purchase order line needs its purchase order');
  const ordered = orderLines.get(poLineId);
  if (!ordered)
    throw new PurchasingNotFoundError(`line ${poLineId} is not on purchase order ${order.number}`);
  // The product may be left out when an order line is named; if given, it has to agree.
  if (productId && productId !== ordered.productId) {
    throw new RangeError("the product differs from the purchase order line's");
  }
  return ordered;
}

/** A reason is kept only where one was needed. */
function reasonForExcess(line: DeliveredGoods, quantity: Fixed, expected: Fixed): string | null {
  // Receiving exactly what is expected is no excess, and a reason sent along with it is dropped.
  if (quantity.cmp(expected) <= 0) return null;
  const reason = nonBlank(line.overReason);
  if (reason !== null) return reason;
  // After an earlier excess the rest may be, say, -2, which the message shows as 0.
  const shown = expected.isNegative() ? '0' : expected;
  throw new OverReceiptReasonRequiredError(
    `receiving ${quantity} exceeds the ${shown} still expected on this line — a reason is required`,
  );
}
