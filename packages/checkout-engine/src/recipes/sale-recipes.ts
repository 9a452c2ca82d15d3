import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { smallerOf, sumOfStored } from '../amounts.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import type { Db } from '../store/db.ts';
import { explode, type UsedIngredient } from './dishes/explode.ts';
import { loadRecipePlan, type Recipe, type RecipePlan } from './dishes/recipe-plan.ts';
import { IngredientNotSellableError } from './errors.ts';
import { isKeptFromSale, storedQuantity } from './stock-items.ts';
import { type CostedQuantity, costIn, type UnitCost, type UnitCosts, unitCostsFor } from './unit-costs.ts';

// What is made in the kitchen takes its ingredients out of stock instead of itself. The sale line remembers what it
// took and at what cost, so that its return gives just that back, whatever has become of the recipe.

/** The recipes of everything that one sale sells, with the costs of their ingredients. */
export interface SaleRecipePlan extends RecipePlan {
  costs: UnitCosts;
}

/** `frozen`: the sale pays an order. What was sent to the kitchen is paid, also when it has become an ingredient since. */
export function loadSaleRecipePlan(
  db: Db,
  tenantId: string,
  productIds: readonly string[],
  optionIds: readonly string[],
  { frozen }: { frozen: boolean },
): SaleRecipePlan {
  const plan = loadRecipePlan(db, tenantId, productIds, { optionIds });
  const keptFromSale = frozen ? undefined : [...plan.products.values()].find(isKeptFromSale);
  if (keptFromSale) throw new IngredientNotSellableError(keptFromSale.productId);
  return { ...plan, costs: unitCostsFor(db, tenantId, plan.ingredients.keys()) };
}

// Selling

export interface RecipeConsumption {
  plan: SaleRecipePlan;
  recipe: Recipe;
  tenantId: string;
  outletId: string;
  saleId: string;
  lineId: string;
  optionIds: readonly string[];
  quantity: Fixed;
  businessDate: string;
  at: string;
}

const INSERT_MARKER = `INSERT INTO sale_line_recipe
  (line_id, tenant_id, sale_id, product_id, recipe_version, option_ids_json, quantity, business_date)
  VALUES (@lineId, @tenantId, @saleId, @productId, @version, @optionIds, @quantity, @businessDate)`;

/** Only inside the sale's transaction. */
export function writeRecipeConsumptionInTx(db: Db, sold: RecipeConsumption): void {
  const { plan, tenantId, outletId, saleId, lineId, optionIds, quantity, businessDate } = sold;
  const { productId, version } = sold.recipe;
  db.run(INSERT_MARKER, {
    lineId,
    tenantId,
    saleId,
    productId,
    version,
    businessDate,
    optionIds: JSON.stringify(optionIds),
    quantity: quantity.toString(),
  });
  for (const used of explode(plan, productId, optionIds, quantity)) {
    const cost = costIn(plan.costs, used.ingredientId);
    addConsumedIngredient(db, lineId, used, cost);
    writeMovementInTx(db, {
      tenantId,
      outletId,
      saleId,
      productId: used.ingredientId,
      quantityDelta: used.quantity.neg(),
      reason: 'recipe',
      unitCost: cost.cost,
      occurredAt: sold.at,
    });
  }
}

const INSERT_CONSUMED = `INSERT INTO sale_line_ingredient
  (line_id, ingredient_id, per_unit, quantity, unit_cost, cost_source, seq)
  VALUES (@lineId, @ingredientId, @perUnit, @quantity, @cost, @source,
    (SELECT coalesce(max(seq) + 1, 0) FROM sale_line_ingredient WHERE line_id = @lineId))`;

/** After those that the line has. The movement is the caller's to write. */
export function addConsumedIngredient(db: Db, lineId: string, used: UsedIngredient, cost: UnitCost): void {
  db.run(INSERT_CONSUMED, {
    lineId,
    ingredientId: used.ingredientId,
    perUnit: used.perUnit.toString(),
    quantity: used.quantity.toString(),
    ...cost,
  });
}

const CONSUMED = `SELECT ingredient_id AS ingredientId, per_unit AS perUnit, quantity, unit_cost AS unitCost
  FROM sale_line_ingredient WHERE line_id = ? ORDER BY seq`;

export type ConsumedIngredient = UsedIngredient & CostedQuantity;

/** What a sale line took, at the costs of that moment. Returns do not change it. */
export function consumedIngredients(db: Db, lineId: string): ConsumedIngredient[] {
  return db
    .all<{ ingredientId: string; perUnit: string; quantity: string; unitCost: string | null }>(
      CONSUMED,
      lineId,
    )
    .map((row) => ({ ...row, perUnit: storedQuantity(row.perUnit), quantity: storedQuantity(row.quantity) }));
}

// Taking back

/** What a sale line consumed, as far as its return has to know. */
export interface SaleLineRecipe {
  saleId: string;
  productId: string;
  quantity: string;
}

const MARKER =
  'SELECT sale_id AS saleId, product_id AS productId, quantity FROM sale_line_recipe WHERE line_id = ?';

/** Null when the line took its product out of stock. */
export function getSaleLineRecipe(db: Db, lineId: string): SaleLineRecipe | null {
  return db.get<SaleLineRecipe>(MARKER, lineId) ?? null;
}

export interface ReturnedRecipe {
  tenantId: string;
  outletId: string;
  saleId: string;
  recipeLine: SaleLineRecipe;
  returnLineId: string;
  originalLineId: string;
  quantity: Fixed;
  at: string;
}

const RETURNED_EARLIER =
  'SELECT quantity FROM return_line WHERE original_line_id = ? AND return_line_id <> ?';
const RESTORED_EARLIER =
  'SELECT quantity FROM return_line_ingredient WHERE original_line_id = ? AND ingredient_id = ?';
const INSERT_RESTORED = `INSERT INTO return_line_ingredient (return_line_id, original_line_id, ingredient_id, quantity)
  VALUES (?, ?, ?, ?)`;

/**
 * Inside the return's transaction, before its next line is written. The last return of a sale line gives back all that
 * is left, so that no rounding stays out.
 */
export function restoreRecipeForReturnLine(db: Db, line: ReturnedRecipe): CostedQuantity[] {
  const { tenantId, outletId, saleId, returnLineId, originalLineId } = line;
  const total = (sql: string, id: string) =>
    sumOfStored(db.all<{ quantity: string }>(sql, originalLineId, id), 'quantity', QUANTITY_SCALE);
  const returned = total(RETURNED_EARLIER, returnLineId).add(line.quantity);
  const isLast = returned.cmp(storedQuantity(line.recipeLine.quantity)) >= 0;

  const restored = consumedIngredients(db, originalLineId)
    .map(({ ingredientId, perUnit, quantity, unitCost }) => {
      const left = quantity.sub(total(RESTORED_EARLIER, ingredientId));
      const share = perUnit.mul(line.quantity, QUANTITY_SCALE);
      return { ingredientId, quantity: isLast ? left : smallerOf(left, share), unitCost };
    })
    .filter((row) => row.quantity.units > 0n);

  for (const { ingredientId, quantity, unitCost } of restored) {
    db.run(INSERT_RESTORED, returnLineId, originalLineId, ingredientId, quantity.toString());
    writeMovementInTx(db, {
      tenantId,
      outletId,
      saleId,
      unitCost,
      productId: ingredientId,
      quantityDelta: quantity,
      reason: 'recipe_return',
      occurredAt: line.at,
    });
  }
  return restored;
}
