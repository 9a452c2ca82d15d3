import type { Fixed } from '@kavru/decimal/fixed';
import {
  cafeReturnedLineCost,
  cafeSoldLineCost,
  type IngredientCostRow,
} from '@kavru/domain/cafe-report/costs';
import type { Db } from '../store/db.ts';

// What the ingredients of a line cost on the day of its sale; null when that is unknown for any of them. The till's
// report and the back office both get their costs from here.

const CONSUMED = 'SELECT quantity, unit_cost FROM sale_line_ingredient WHERE line_id = ?';

export function soldLineCost(db: Db, lineId: string): Fixed | null {
  return cafeSoldLineCost(db.all<IngredientCostRow>(CONSUMED, lineId));
}

const WITHOUT_COST = 'SELECT 1 FROM sale_line_ingredient WHERE line_id = ? AND unit_cost IS NULL LIMIT 1';

const RESTORED = `SELECT back.quantity, sold.unit_cost
  FROM return_line_ingredient back
    LEFT JOIN sale_line_ingredient sold
      ON sold.line_id = back.original_line_id AND sold.ingredient_id = back.ingredient_id
  WHERE back.return_line_id = ?`;

export interface ReturnedLine {
  returnLineId: string;
  originalLineId: string;
}

export function returnedLineCost(db: Db, { returnLineId, originalLineId }: ReturnedLine): Fixed | null {
  const soldWithoutCost = db.get(WITHOUT_COST, originalLineId) !== undefined;
  return cafeReturnedLineCost(soldWithoutCost, db.all<IngredientCostRow>(RESTORED, returnLineId));
}
