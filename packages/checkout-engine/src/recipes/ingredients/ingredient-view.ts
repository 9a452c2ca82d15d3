import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import { type ProductUnit, productsByIds } from '../../catalogue/product-record.ts';
import type { Db } from '../../store/db.ts';
import {
  currentIngredients,
  DISPLAY_UNITS,
  type DisplayUnit,
  readOnHand,
  type StockItem,
} from '../stock-items.ts';
import { costIn, type UnitCost, unitCostsFor } from '../unit-costs.ts';
import { flaggedProduct } from './ingredient-rules.ts';
import { readUses } from './ingredient-use.ts';
import { activePacks, type Pack } from './purchase-packs.ts';

export interface IngredientView {
  productId: string;
  sku: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  displayUnit: DisplayUnit;
  /** What one piece holds. */
  content: { qty: string; unit: 'kg' | 'L' } | null;
  onHand: string;
  cost: UnitCost;
  reorderThreshold: string | null;
  stockMin: string | null;
  stockMax: string | null;
  sellable: boolean;
  packs: Pack[];
  usedBy: { products: number; options: number };
  /** Its unit has changed since a pack, a recipe or an option was saved. */
  needsReview: boolean;
}

export function listIngredients(db: Db, tenantId: string, outletId: string): IngredientView[] {
  assertCafeEnabled(db, tenantId);
  return ingredientViews(db, tenantId, outletId, currentIngredients(db, tenantId));
}

/** Of an archived one too. */
export function ingredientView(
  db: Db,
  tenantId: string,
  outletId: string,
  productId: string,
): IngredientView {
  return ingredientViews(db, tenantId, outletId, [flaggedProduct(db, tenantId, productId)])[0]!;
}

function ingredientViews(
  db: Db,
  tenantId: string,
  outletId: string,
  items: readonly StockItem[],
): IngredientView[] {
  const ids = items.map((item) => item.productId);
  const products = new Map(productsByIds(db, tenantId, ids).map((product) => [product.productId, product]));
  const costs = unitCostsFor(db, tenantId, ids);
  const onHand = readOnHand(db, tenantId, outletId, ids);
  const usesOf = readUses(db, tenantId, ids);
  const packsByProduct = activePacks(db, ids);

  return items.map(({ productId, sku, nameFr, nameAr, unit, sellable }) => {
    const { contentQty, contentUnit, reorderThreshold, stockMin, stockMax } = products.get(productId)!;
    const use = usesOf(productId);
    const packs = packsByProduct.get(productId) ?? [];
    return {
      productId,
      sku,
      nameFr,
      nameAr,
      unit,
      displayUnit: DISPLAY_UNITS[unit],
      content: contentQty && contentUnit ? { qty: contentQty, unit: contentUnit } : null,
      onHand: onHand(productId).toString(),
      cost: costIn(costs, productId),
      reorderThreshold,
      stockMin,
      stockMax,
      sellable,
      packs,
      usedBy: { products: use.products.length, options: use.options.length },
      needsReview: [...use.units, ...packs.map((pack) => pack.unit)].some((writtenIn) => writtenIn !== unit),
    };
  });
}
