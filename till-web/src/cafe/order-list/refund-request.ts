import type { CafeRefundRequest, OrderDetail, OrderSale, RevisionLine } from '../../api/records/cafe.ts';
import { trimDecimal } from '../../format/exact-numbers.ts';
import { currentRevisionOf } from '../order/order-to-basket.ts';

/** What the refund form holds. Its records go by `cafeLineId`. */
export interface RefundDraft {
  /** The first sale with something left, until another is chosen. */
  saleId: string | null;
  counts: Readonly<Record<string, number>>;
  serials: Readonly<Record<string, readonly string[]>>;
  /** Only where the cashier said so; the engine has a default. */
  prepared: Readonly<Record<string, boolean>>;
  reason: string;
}

export const EMPTY_REFUND: RefundDraft = { saleId: null, counts: {}, serials: {}, prepared: {}, reason: '' };

export interface SaleLines {
  sale: OrderSale | null;
  lines: readonly RevisionLine[];
}

/** What is left of an order, by the sale that paid it: each sale is refunded on its own. */
export function salesForLines(detail: OrderDetail): SaleLines[] {
  const { lines } = currentRevisionOf(detail);
  if (detail.sales.length <= 1) return [{ sale: detail.sales[0] ?? null, lines }];
  return detail.sales
    .map((sale) => ({
      sale,
      lines: lines.filter((line) => sale.cafeLineIds.includes(line.input.cafeLineId)),
    }))
    .filter((paid) => paid.lines.length > 0);
}

export function linesOnOffer(detail: OrderDetail, saleId: string | null): SaleLines {
  const sales = salesForLines(detail);
  return sales.find(({ sale }) => sale?.saleId === saleId) ?? sales[0] ?? { sale: null, lines: [] };
}

/** In how many steps a line comes back: piece by piece, and what was weighed as a whole or not at all. */
export function fullCount({ input }: RevisionLine): number {
  const quantity = trimDecimal(input.quantity);
  return quantity.includes('.') ? 1 : Number(quantity);
}

/** Of what was counted, some may have come back meanwhile. */
export function countOf(line: RevisionLine, { counts }: Pick<RefundDraft, 'counts'>): number {
  return Math.min(counts[line.input.cafeLineId] ?? 0, fullCount(line));
}

export function countedQuantity(line: RevisionLine, count: number): string {
  return count === fullCount(line) ? trimDecimal(line.input.quantity) : String(count);
}

/** When some units come back and others do not, the engine must be told which. */
export function needsSerials(line: RevisionLine, count: number): boolean {
  return Boolean(line.input.serials?.length) && count > 0 && count < fullCount(line);
}

/** `null` while something is missing. */
export function refundRequest(
  detail: OrderDetail,
  draft: RefundDraft,
): Omit<CafeRefundRequest, 'requestId'> | null {
  const { sale, lines } = linesOnOffer(detail, draft.saleId);
  const counted = lines.flatMap((line) => {
    const { cafeLineId } = line.input;
    const count = countOf(line, draft);
    const serials = needsSerials(line, count) ? (draft.serials[cafeLineId] ?? []) : null;
    return count > 0 ? [{ line, cafeLineId, count, serials }] : [];
  });
  const reason = draft.reason.trim();
  const unitsNamed = counted.every(({ serials, count }) => !serials || serials.length === count);
  if (counted.length === 0 || reason === '' || !unitsNamed) return null;

  const everything = lines.every((line) => countOf(line, draft) === fullCount(line));
  const countedIds = counted.map(({ cafeLineId }) => cafeLineId);
  const preparedOverride = changedFields(detail.preparedDefault, draft.prepared, countedIds);
  return {
    lines: everything
      ? 'all'
      : counted.map(({ line, cafeLineId, count, serials }) => ({
          cafeLineId,
          quantity: countedQuantity(line, count),
          ...(serials && { serials }),
        })),
    reason,
    refundMethod: 'cash',
    baseRevision: detail.order.currentRevision,
    ...(preparedOverride && { preparedOverride }),
    ...(sale && detail.sales.length > 1 && { saleId: sale.saleId }),
  };
}

/** Of the given keys, those that were edited away from where they began; `undefined` when there are none. */
function changedFields<Value>(
  base: Readonly<Record<string, Value>> | undefined,
  edited: Readonly<Record<string, Value>>,
  keys: readonly string[],
): Record<string, Value> | undefined {
  const changed = Object.entries(edited).filter(
    ([key, value]) => keys.includes(key) && base && Object.hasOwn(base, key) && base[key] !== value,
  );
  return changed.length > 0 ? Object.fromEntries(changed) : undefined;
}
