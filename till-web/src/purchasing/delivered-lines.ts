/*
 * Turns what an order still expects into editable lines, and those lines into the body of a
 * receipt. Each line keeps the order line it came from, to compare quantities with and to name it
 * when sending. How goods are read is left to `goodsOf`, so packs and serial numbers follow the
 * same rules as in other purchase documents.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { PurchaseOrder, PurchaseOrderLine, ReceiptRequest } from '../api/calls/purchasing-api.ts';
import { parseScaled } from '../format/exact-numbers.ts';
import { decimalForField, isZeroDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { countingOf, goodsOf, type LineRules, NO_PRODUCT, type TypedGoods } from './purchase-lines.ts';

/** What is typed about one line of an order when its goods arrive. */
export interface DeliveredLine extends TypedGoods {
  ordered: PurchaseOrderLine;
  reason: string;
  lot: string;
  expiry: string;
}

/** Everything that is still expected, as if it had come at the order's price. */
export function expectedLines({ lines }: Pick<PurchaseOrder, 'lines'>): DeliveredLine[] {
  const open = lines.filter((line) => !isZeroDecimal(line.quantityRemaining));
  // With 0.000 and 2.500 remaining only the second is proposed. When nothing remains on any line,
  // all are.
  return (open.length > 0 ? open : lines).map((ordered) => ({
    ...NO_PRODUCT,
    ordered,
    productId: ordered.productId,
    quantity: decimalForField(ordered.quantityRemaining),
    cost: decimalForField(ordered.unitCostExpected),
    reason: '',
    lot: '',
    expiry: '',
  }));
}

/**
 * Compares in the product's own unit: with 2.5 kg remaining, 11 bags of 0.250 kg are 2.75 and too
 * many. The cost is blanked so a half-typed one cannot interfere, which needs rules without
 * `costRequired`.
 */
export function isOverReceived(line: DeliveredLine, rules: LineRules): boolean {
  try {
    const { quantity } = goodsOf({ ...line, cost: '' }, rules);
    return (
      parseScaled(quantity, QUANTITY_SCALE) > parseScaled(line.ordered.quantityRemaining, QUANTITY_SCALE)
    );
  } catch (error) {
    // A quantity that cannot be read yet is no excess.
    if (error instanceof InputProblem) return false;
    throw error;
  }
}

/** A line of which nothing came is left out. Where no cost is typed the order's holds. */
export function deliveredToSend(lines: readonly DeliveredLine[], rules: LineRules): ReceiptRequest['lines'] {
  // Drops blank, `0` and `0,00`, but keeps `x`, which `goodsOf` then refuses.
  const arrived = lines.filter((line) =>
    countingOf(line, rules).serialKind
      ? line.serialText.trim() !== ''
      : !/^0*[.,]?0*$/.test(line.quantity.trim()),
  );
  if (arrived.length === 0) throw new InputProblem(translate('Saisissez au moins une quantité reçue.'));
  return arrived.map((line) => {
    const { quantity, unitCost, serials } = goodsOf(line, rules);
    return {
      poLineId: line.ordered.poLineId,
      quantity,
      unitCost,
      overReason: line.reason.trim() || null,
      lotNumber: line.lot.trim() || null,
      expiryDate: line.expiry || null,
      serials,
    };
  });
}
