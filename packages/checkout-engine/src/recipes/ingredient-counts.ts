import { getCafeSetting } from '../cafe/pack-switch.ts';
import type { Db } from '../store/db.ts';
import { IngredientCountRequiredError } from './errors.ts';

const INGREDIENT_IN_USE =
  'SELECT 1 FROM cafe_ingredient WHERE product_id = ? AND tenant_id = ? AND archived_at IS NULL';

/** Keeps the count of a single product away from what a café counts on its sheet. */
export function assertNotIngredientCount(db: Db, tenantId: string, productId: string): void {
  if (getCafeSetting(db, tenantId).enabled && db.get(INGREDIENT_IN_USE, productId, tenantId)) {
    throw new IngredientCountRequiredError(productId);
  }
}
