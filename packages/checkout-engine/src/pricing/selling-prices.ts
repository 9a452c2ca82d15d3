import { Fixed } from '@kavru/decimal/fixed';
import type { GroupPrices } from '../customers/price-groups.ts';
import { allocateCombo } from './basket-allocation.ts';
import type { CafePlan, CafePlanLine } from './cafe/pricing-plan.ts';
import { effectiveUnitPrice, groupUnitPrice, type ProductPrice } from './line-calculation.ts';
import type { PreparedLine } from './prepare-lines.ts';
import type { GroupPriceKind } from './priced-line.ts';

/** A line with the unit price it sells at, before anything is taken off. */
export interface SellingLine extends PreparedLine {
  /** Without options. */
  basePrice: Fixed;
  /** With options: what everybody pays. */
  listPrice: Fixed;
  /** What this customer's group pays instead. */
  groupPrice: { unitPrice: Fixed; kind: GroupPriceKind } | null;
  /** The list price or the group's. A price set by hand on the line still goes before it. */
  price: ProductPrice;
  cafe: CafePlanLine | null;
}

export function sellingPrices(
  lines: readonly PreparedLine[],
  plan: CafePlan | null,
  priceGroup: GroupPrices | null,
  scale: number,
): SellingLine[] {
  return lines.map((line, index) => {
    const cafe = plan?.lines[index] ?? null;
    const basePrice = Fixed.fromString(line.product.unitPrice, scale);
    const listPrice = cafe?.deltas.length
      ? effectiveUnitPrice(basePrice, cafe.deltas, null, scale)
      : basePrice;
    const hasOwnPrice = line.input.unitPriceOverride != null || Boolean(line.input.labelPrice);
    const groupPrice =
      priceGroup && !hasOwnPrice
        ? groupUnitPrice(priceGroup, line.product.productId, listPrice, scale)
        : null;
    const price = { unitPrice: (groupPrice?.unitPrice ?? listPrice).toString() };
    return { ...line, basePrice, listPrice, groupPrice, price, cafe };
  });
}

/** What the formules take off each line; null for a line outside them. */
export function comboShares(
  lines: readonly SellingLine[],
  plan: CafePlan | null,
  scale: number,
): (Fixed | null)[] {
  const shares: (Fixed | null)[] = lines.map(() => null);
  for (const { quantity, comboPrice, lineIndexes } of plan?.instances ?? []) {
    const { components } = allocateCombo({
      q: quantity,
      comboPrice,
      components: lineIndexes.map((index) => {
        const { basePrice, listPrice, cafe } = lines[index]!;
        return {
          baseUnit: basePrice,
          deltaSum: listPrice.sub(basePrice),
          upcharge: cafe!.combo!.upcharge,
        };
      }),
      scale,
    });
    for (const [place, index] of lineIndexes.entries()) shares[index] = components[place]!.comboShare;
  }
  return shares;
}
