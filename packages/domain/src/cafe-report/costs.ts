import { Fixed } from '@kavru/decimal/fixed';
import { PERCENT_SCALE } from '../percent.ts';
import { COST_SCALE, QUANTITY_SCALE } from '../scales.ts';
import { compareCodes, compareFrench } from '../text-order.ts';

/** Scale of a line's recipe cost: quantity times unit cost, unrounded. */
export const CAFE_LINE_COST_SCALE = QUANTITY_SCALE + COST_SCALE;

/** One ingredient of a line, at the unit cost of the sale. A line without ingredients has one empty row. */
export interface IngredientCostRow {
  quantity: string | null;
  unit_cost: string | null;
}

/** The recipe cost of a sold line, or null when any unit cost is unknown: unknown never counts as zero. */
export function cafeSoldLineCost(rows: readonly IngredientCostRow[]): Fixed | null {
  let total = Fixed.zero(CAFE_LINE_COST_SCALE);
  for (const row of rows) {
    if (row.quantity === null) continue;
    const unitCost = readUnitCost(row.unit_cost);
    if (unitCost === null) return null;
    total = total.add(Fixed.fromString(row.quantity, QUANTITY_SCALE).mulExact(unitCost));
  }
  return total;
}

/**
 * The recipe cost of a returned line. Its rows are the restored ingredients, each with the unit cost that the
 * sold line had for it; an ingredient which that line lacked has none, so the cost is unknown.
 */
export function cafeReturnedLineCost(
  soldLineHasUnknownCost: boolean,
  rows: readonly IngredientCostRow[],
): Fixed | null {
  return soldLineHasUnknownCost ? null : cafeSoldLineCost(rows);
}

function readUnitCost(text: string | null): Fixed | null {
  if (text === null) return null;
  try {
    return Fixed.fromString(text, COST_SCALE);
  } catch {
    return null;
  }
}

export interface MarginRow {
  productId: string;
  nameFr: string;
  marginPercent: string | null;
}

/** The weakest margin first, products without one last, then by name. */
export function compareMarginRows(x: MarginRow, y: MarginRow): number {
  return (
    comparePercents(x.marginPercent, y.marginPercent) ||
    compareFrench(x.nameFr, y.nameFr) ||
    compareCodes(x.productId, y.productId)
  );
}

function comparePercents(x: string | null, y: string | null): number {
  if (x === null || y === null) return Number(x === null) - Number(y === null);
  return Fixed.fromString(x, PERCENT_SCALE).cmp(Fixed.fromString(y, PERCENT_SCALE));
}
