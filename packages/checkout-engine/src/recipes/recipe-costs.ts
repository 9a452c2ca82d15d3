import { Fixed } from '@kavru/decimal/fixed';
import { assertCafeEnabled, cafeOn } from '../cafe/pack-switch.ts';
import type { Db } from '../store/db.ts';
import { costProduct, type Margin, marginOf, pricingFor } from './dishes/margins.ts';
import { defaultOptions, loadRecipePlan } from './dishes/recipe-plan.ts';
import { byNameAndSku } from './stock-items.ts';
import { unitCostsFor, VALUE_SCALE } from './unit-costs.ts';

/** What one unit of a product earns with its default options. */
export interface RecipeCostRow extends Margin {
  productId: string;
  sku: string;
  nameFr: string;
  nameAr: string | null;
  /** The product is sold from its own stock. */
  noRecipe: boolean;
  needsReview: boolean;
}

// All that has a recipe, and what the café sells by the piece and might get one.
const CANDIDATES = `SELECT product_id FROM recipe WHERE tenant_id = @tenantId AND active = 1
  UNION SELECT p.product_id
  FROM (SELECT product_id FROM cafe_product UNION SELECT product_id FROM product_modifier_group) menu
    CROSS JOIN product p ON p.product_id = menu.product_id
  WHERE p.tenant_id = @tenantId AND p.active = 1 AND p.unit = 'piece'
    AND NOT EXISTS (SELECT 1 FROM cafe_ingredient i WHERE i.product_id = p.product_id AND i.archived_at IS NULL)`;

/** The weakest margin first, then the recipes without one, then the products without a recipe. */
export function listRecipeCosts(db: Db, tenantId: string): RecipeCostRow[] {
  assertCafeEnabled(db, tenantId);
  const productIds = db.all<{ product_id: string }>(CANDIDATES, { tenantId }).map((row) => row.product_id);
  const plan = loadRecipePlan(db, tenantId, productIds);
  const costs = unitCostsFor(db, tenantId, plan.ingredients.keys());
  const rows = pricingFor(db, tenantId, productIds).map((pricing) => {
    const { productId, sku, nameFr, nameAr } = pricing.product;
    const recipe = plan.recipes.get(productId);
    return {
      productId,
      sku,
      nameFr,
      nameAr,
      ...marginOf(costProduct(plan, costs, pricing, defaultOptions(plan, productId))),
      noRecipe: !recipe,
      needsReview: recipe?.usable === false,
    };
  });
  return rows.sort((a, b) => byMargin(a, b) || byNameAndSku(a, b));
}

function byMargin(a: RecipeCostRow, b: RecipeCostRow): number {
  if (a.margin !== null && b.margin !== null) {
    return Fixed.fromString(a.margin, VALUE_SCALE).cmp(Fixed.fromString(b.margin, VALUE_SCALE));
  }
  return Number(a.margin === null) - Number(b.margin === null) || Number(a.noRecipe) - Number(b.noRecipe);
}

/** What a unit of each dish costs to make, by product; only a till that works as a café has any. */
export function dishCosts(db: Db, tenantId: string): Map<string, string> {
  const dishes = cafeOn(db, tenantId) ? listRecipeCosts(db, tenantId) : [];
  return new Map(
    dishes.flatMap(({ productId, cost: { cost } }): [string, string][] =>
      cost === null ? [] : [[productId, cost]],
    ),
  );
}
