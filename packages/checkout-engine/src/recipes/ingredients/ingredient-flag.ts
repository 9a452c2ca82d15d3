import { storedAmount } from '@kavru/domain/money';
import { COST_SCALE } from '@kavru/domain/scales';
import { getProduct } from '../../catalogue/product-record.ts';
import type { Author, EngineContext, StaffRequest } from '../../context-types.ts';
import { getDevice } from '../../devices/identity.ts';
import { averageCost } from '../../stock/average-cost.ts';
import { IngredientLotTrackedError } from '../../stock/errors.ts';
import type { Db } from '../../store/db.ts';
import { upsertRecord } from '../../store/insert-record.ts';
import { withTransaction } from '../../store/transaction.ts';
import { IngredientInUseError, IngredientSellableInvalidError } from '../errors.ts';
import { recipeManager } from '../gates.ts';
import { VALUE_SCALE } from '../unit-costs.ts';
import { flaggedProduct, ingredientRefusal, knownProduct } from './ingredient-rules.ts';
import { readUses } from './ingredient-use.ts';
import { type IngredientView, ingredientView } from './ingredient-view.ts';

export interface SetIngredient extends StaffRequest {
  productId: string;
  ingredient: boolean;
  /** Left out, it stays as it is; a new ingredient is not sold. */
  sellable?: boolean | undefined;
}

/** Makes a product of the catalogue an ingredient, or a plain product again. */
export function setIngredient(ctx: EngineContext, p: SetIngredient): IngredientView {
  const { db } = ctx;
  const { tenantId, productId } = p;
  const by = recipeManager(ctx, p, 'flag café ingredients');
  if (typeof p.ingredient !== 'boolean') throw ingredientRefusal('ingredient');
  const { outletId } = getDevice(db, p.deviceId, tenantId);

  return withTransaction(db, () => {
    const change = p.ingredient ? flagInTx(db, by, productId, p.sellable) : archiveInTx(db, by, productId);
    if (change) {
      ctx.audit({
        ...by,
        action: 'cafe.ingredient_set',
        subjectType: 'product',
        subjectId: productId,
        detail: { ingredient: p.ingredient, ...change },
      });
    }
    return ingredientView(db, tenantId, outletId, productId);
  });
}

/** Null when everything was so already. */
export function flagInTx(
  db: Db,
  by: Author,
  productId: string,
  sold: boolean | undefined,
): { sellable: boolean; seeded: string | null } | null {
  const { tenantId } = by;
  const item = knownProduct(db, tenantId, productId);
  if (!item.active) throw ingredientRefusal('product_inactive', productId);
  if (item.trackLots) throw new IngredientLotTrackedError(productId);
  if (item.hasRecipe) throw ingredientRefusal('has_recipe', productId);
  if (sold !== undefined && typeof sold !== 'boolean') throw ingredientRefusal('sellable', productId);
  if (sold && storedAmount(getProduct(db, productId, tenantId).basePrice, VALUE_SCALE).units <= 0n) {
    throw new IngredientSellableInvalidError(productId);
  }

  const now = new Date().toISOString();
  const sellable = sold ?? item.sellable;
  const differs = item.flag !== 'ingredient' || sellable !== item.sellable;
  if (differs) {
    const stamp = { createdAt: now, updatedAt: now, updatedByStaffId: by.staffId };
    const row = { productId, tenantId, sellable: Number(sellable), archivedAt: null, ...stamp };
    upsertRecord(db, 'cafe_ingredient', 'productId', row, ['createdAt']);
  }
  const seeded = seedAverageCost(db, tenantId, productId, now);
  return differs || seeded !== null ? { sellable, seeded } : null;
}

const LATEST_OPENING = `SELECT unit_cost FROM stock_movement
  WHERE tenant_id = ? AND product_id = ? AND reason = 'opening' ORDER BY occurred_at DESC, rowid DESC LIMIT 1`;
const INSERT_AVERAGE = `INSERT INTO product_valuation (tenant_id, product_id, average_cost, updated_at)
  VALUES (?, ?, ?, ?)`;

/** Stock that came from another system has a cost and no average yet. Only its latest import counts. */
function seedAverageCost(db: Db, tenantId: string, productId: string, now: string): string | null {
  if (averageCost(db, tenantId, productId) !== null) return null;
  const opening = db.get<{ unit_cost: string | null }>(LATEST_OPENING, tenantId, productId)?.unit_cost;
  if (!opening) return null;
  const cost = storedAmount(opening, COST_SCALE).toString();
  db.run(INSERT_AVERAGE, tenantId, productId, cost, now);
  return cost;
}

const ARCHIVE = `UPDATE cafe_ingredient SET archived_at = @now, updated_at = @now, updated_by_staff_id = @staffId
  WHERE product_id = @productId`;
const RETIRE_FORMULA = `UPDATE cafe_preparation SET active = 0, version = version + 1, last_request_id = NULL,
    last_request_hash = NULL, updated_at = @now, updated_by_staff_id = @staffId
  WHERE product_id = @productId`;

/** Null when it was archived already. */
function archiveInTx(
  db: Db,
  { tenantId, staffId }: Author,
  productId: string,
): { preparationRemoved?: true } | null {
  const item = flaggedProduct(db, tenantId, productId);
  if (item.flag === 'archived') return null;
  const { products, options } = readUses(db, tenantId, [productId])(productId);
  if (products.length + options.length > 0) throw new IngredientInUseError(productId, products, options);

  const change = { productId, staffId, now: new Date().toISOString() };
  db.run(ARCHIVE, change);
  if (!item.hasFormula) return {};
  db.run(RETIRE_FORMULA, change);
  return { preparationRemoved: true };
}
