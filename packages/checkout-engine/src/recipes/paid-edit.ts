/*
 * Corrects stock and consumption records when the options of a paid sale line change. Each line is
 * read with its stored options; lines whose options really change are exploded twice with the same
 * recipe plan, once with the old options and once with the new. The difference per ingredient is
 * applied to `sale_line_ingredient`, and what was really taken or given back becomes a stock
 * movement. The new options are stored last, as the starting point of the next edit. No
 * transaction is opened here, so the caller must hold one for these writes to stand or fall
 * together.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY } from '../amounts.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import type { Db } from '../store/db.ts';
import { explode, type UsedIngredient } from './dishes/explode.ts';
import { loadRecipePlan, usableRecipe } from './dishes/recipe-plan.ts';
import { addConsumedIngredient, type ConsumedIngredient, consumedIngredients } from './sale-recipes.ts';
import { storedQuantity } from './stock-items.ts';
import { costIn, type UnitCost, unitCostsFor } from './unit-costs.ts';

const RECIPE_PAID_EDIT_NOTE = 'Modification après paiement';

export interface PaidEdit {
  tenantId: string;
  saleId: string;
  staffId: string;
  /**
   * Stamps both the movements and `revised_at`, so that they carry the same time.
   */
  at: string;
  /** The options that each line has from now on. */
  lines: readonly { cafeLineId: string; optionIds: readonly string[] }[];
}

interface SoldLine {
  lineId: string;
  outletId: string;
  productId: string;
  quantity: string;
  optionIdsJson: string;
}

// A return, even of a part, has given ingredients back by what the line had consumed: from then on that stands.
const CHANGEABLE_LINE = `SELECT r.line_id AS lineId, s.outlet_id AS outletId, r.product_id AS productId, r.quantity,
    r.option_ids_json AS optionIdsJson
  FROM sale s JOIN sale_line l ON l.sale_id = s.sale_id JOIN sale_line_recipe r ON r.line_id = l.line_id
  WHERE s.sale_id = @saleId AND s.tenant_id = @tenantId AND r.tenant_id = @tenantId AND l.cafe_line_id = @cafeLineId
    AND NOT EXISTS (SELECT 1 FROM return_line WHERE original_line_id = l.line_id)`;

const SET_OPTIONS = 'UPDATE sale_line_recipe SET option_ids_json = ?, revised_at = ? WHERE line_id = ?';

/** The guest has paid and wants oat milk after all: only the difference moves, by the recipe as it is today. */
export function adjustPaidRecipeInTx(db: Db, { tenantId, saleId, staffId, at, lines }: PaidEdit): void {
  // A line is dropped when the query does not find it or when its options are unchanged. The
  // comparison is of JSON text, so the same options in another order still count as a change;
  // `differences` then decides what moves.
  const changed = lines.flatMap(({ cafeLineId, optionIds: after }) => {
    const line = db.get<SoldLine>(CHANGEABLE_LINE, { tenantId, saleId, cafeLineId });
    if (!line || line.optionIdsJson === JSON.stringify(after)) return [];
    return [{ ...line, before: JSON.parse(line.optionIdsJson) as string[], after }];
  });
  if (changed.length === 0) return;
  const plan = loadRecipePlan(
    db,
    tenantId,
    changed.map((line) => line.productId),
    {
      optionIds: changed.flatMap((line) => [...line.before, ...line.after]),
    },
  );
  const costs = unitCostsFor(db, tenantId, plan.ingredients.keys());

  for (const { lineId, outletId, productId, quantity, before, after } of changed) {
    // Without a usable recipe the stored options stay as they were too, because they must keep
    // matching what has been booked.
    if (!usableRecipe(plan, productId)) continue;
    // Old and new options go through the same plan and sold quantity, so a recipe change since the
    // sale does not show up as a difference by itself.
    const usedWith = (optionIds: readonly string[]) =>
      explode(plan, productId, optionIds, storedQuantity(quantity));
    const consumed = new Map(consumedIngredients(db, lineId).map((row) => [row.ingredientId, row]));
    for (const difference of differences(usedWith(before), usedWith(after))) {
      const { ingredientId } = difference;
      const row = consumed.get(ingredientId);
      const cost = costIn(costs, ingredientId);
      // The movement follows what the row really changed by, which can be less than the calculated
      // difference. An ingredient already on the line keeps the cost of its row; a new one gets
      // the present cost.
      const taken = row ? changeRow(db, lineId, row, difference) : startRow(db, lineId, difference, cost);
      if (taken.isZero()) continue;
      writeMovementInTx(db, {
        tenantId,
        outletId,
        saleId,
        staffId,
        productId: ingredientId,
        quantityDelta: taken.neg(),
        reason: 'recipe',
        unitCost: row ? row.unitCost : cost.cost,
        note: RECIPE_PAID_EDIT_NOTE,
        occurredAt: at,
      });
    }
    db.run(SET_OPTIONS, JSON.stringify(after), at, lineId);
  }
}

/**
 * An ingredient found on one side only is compared with zero. If 0.200 of milk gives way to 0.200
 * of oat milk, the result is milk -0.200 and oat milk +0.200.
 */
function differences(before: readonly UsedIngredient[], after: readonly UsedIngredient[]): UsedIngredient[] {
  const nothing = { perUnit: NO_QUANTITY, quantity: NO_QUANTITY };
  return [...new Set([...before, ...after].map((used) => used.ingredientId))]
    .map((ingredientId) => {
      const was = before.find((used) => used.ingredientId === ingredientId) ?? nothing;
      const is = after.find((used) => used.ingredientId === ingredientId) ?? nothing;
      return { ingredientId, perUnit: is.perUnit.sub(was.perUnit), quantity: is.quantity.sub(was.quantity) };
    })
    .filter((difference) => !difference.quantity.isZero());
}

// The recipe may have changed since the sale, and a line never gives back more than it took. Both functions give what
// the line takes in addition.

const UPDATE_CONSUMED = `UPDATE sale_line_ingredient SET per_unit = ?, quantity = ?
  WHERE line_id = ? AND ingredient_id = ?`;
const DELETE_CONSUMED = 'DELETE FROM sale_line_ingredient WHERE line_id = ? AND ingredient_id = ?';

/**
 * With 0.200 on the row, a difference of -0.250 would leave -0.050: the row is deleted and -0.200
 * returned, so only 0.200 goes back to stock. A difference of +0.050 makes the row 0.250 and
 * returns 0.050.
 */
function changeRow(db: Db, lineId: string, row: ConsumedIngredient, difference: UsedIngredient): Fixed {
  const remaining = row.quantity.add(difference.quantity);
  if (remaining.units <= 0n) {
    db.run(DELETE_CONSUMED, lineId, row.ingredientId);
    return row.quantity.neg();
  }
  const perUnit = row.perUnit.add(difference.perUnit);
  db.run(UPDATE_CONSUMED, perUnit.toString(), remaining.toString(), lineId, row.ingredientId);
  return difference.quantity;
}

function startRow(db: Db, lineId: string, difference: UsedIngredient, cost: UnitCost): Fixed {
  // The line never took this ingredient, so there is nothing to give back; the zero makes the
  // caller skip the movement.
  if (difference.quantity.isNegative()) return NO_QUANTITY;
  addConsumedIngredient(db, lineId, difference, cost);
  return difference.quantity;
}
