/*
 * Builds what the screens show of preparations: the formula with names, stock, expiry and, on
 * request, costs. `listPreparations` and `getPreparation` differ in the formulas they load and
 * both hand them to `preparationViews`. That function reads items, stock and costs once for the
 * whole set and then assembles each view from these shared lookups; only the expiry is read per
 * preparation.
 */
import { COST_SCALE } from '@kavru/domain/scales';
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import { businessDateNow } from '../../locale/settings.ts';
import type { Db } from '../../store/db.ts';
import type { LastRequest } from '../request-rules.ts';
import {
  byNameAndSku,
  DISPLAY_UNITS,
  type DisplayUnit,
  readOnHand,
  stockItems,
  storedQuantity,
} from '../stock-items.ts';
import { batchValue, costIn, roundedText, type UnitCost, unitCostsFor } from '../unit-costs.ts';
import { type Expiry, expiryOf } from './expiry.ts';
import {
  activeFormulas,
  type Formula,
  type FormulaLine,
  formulasOf,
  isStale,
  productsIn,
} from './formula-records.ts';

/** What is shown of the preparation and of each of its components. */
interface Shown {
  nameFr: string;
  nameAr: string | null;
  displayUnit: DisplayUnit;
  onHand: string;
  /** Only for managers. */
  cost?: UnitCost;
}

export interface PreparationView extends Omit<Formula, keyof LastRequest | 'lines'>, Shown {
  sku: string;
  /** `preparation`: the component is made in house too. */
  lines: (FormulaLine & Shown & { preparation: boolean })[];
  stockMin: string | null;
  /** The stock is down to its minimum. */
  toProduce: boolean;
  /**
   * True when `isStale` finds that a product no longer fits the saved formula.
   */
  needsReview: boolean;
  /**
   * Null without a shelf life, and also when `expiryOf` cannot trace the stock to dated batches.
   */
  expiry: Expiry | null;
  /** Only for managers. */
  batchCost?: string | null;
}

/** Without costs it is the list from which staff start a batch, and leaves out what cannot be made. */
export function listPreparations(
  db: Db,
  tenantId: string,
  outletId: string,
  { costs }: { costs: boolean } = { costs: true },
): PreparationView[] {
  assertCafeEnabled(db, tenantId);
  const views = preparationViews(db, tenantId, outletId, activeFormulas(db, tenantId), { costs });
  // With costs, stale formulas stay in the list and are marked by `needsReview`.
  return views.filter((view) => costs || !view.needsReview).sort(byNameAndSku);
}

/** A removed one too. */
export function getPreparation(
  db: Db,
  tenantId: string,
  outletId: string,
  productId: string,
): PreparationView | null {
  assertCafeEnabled(db, tenantId);
  return (
    preparationViews(db, tenantId, outletId, formulasOf(db, tenantId, [productId]), { costs: true })[0] ??
    null
  );
}

function preparationViews(
  db: Db,
  tenantId: string,
  outletId: string,
  formulas: readonly Formula[],
  shows: { costs: boolean },
): PreparationView[] {
  // Made products and components go in together, since `shown` and `isStale` look up both.
  const ids = productsIn(formulas);
  const items = stockItems(db, tenantId, ids);
  const onHand = readOnHand(db, tenantId, outletId, ids);
  const costs = shows.costs ? unitCostsFor(db, tenantId, ids) : null;
  const today = businessDateNow(db, tenantId);
  // The unit passed in is the one saved with the formula, so quantities are labelled as they were
  // written even if the product has since changed. A missing product shows its id as name. Without
  // costs the `cost` key is absent altogether, because spreading null adds nothing.
  const shown = (id: string, unit: Formula['unit']): Shown => ({
    nameFr: items.get(id)?.nameFr ?? id,
    nameAr: items.get(id)?.nameAr ?? null,
    displayUnit: DISPLAY_UNITS[unit],
    onHand: onHand(id).toString(),
    ...(costs && { cost: costIn(costs, id) }),
  });

  // `toProduce` includes equality: a minimum of 2 with 2 on hand already asks for a batch, while a
  // product without a minimum never does. Stock is compared as decimals, not as text.
  return formulas.map((formula) => {
    const { productId, unit, version, active, yieldQuantity, shelfLifeDays } = formula;
    const { sku = '', stockMin = null } = items.get(productId) ?? {};
    return {
      productId,
      sku,
      unit,
      version,
      active,
      yieldQuantity,
      shelfLifeDays,
      stockMin,
      ...shown(productId, unit),
      lines: formula.lines.map((line) => ({
        ...line,
        ...shown(line.ingredientId, line.unit),
        preparation: items.get(line.ingredientId)?.hasFormula ?? false,
      })),
      toProduce: stockMin !== null && onHand(productId).cmp(storedQuantity(stockMin)) <= 0,
      needsReview: isStale(formula, items),
      expiry:
        shelfLifeDays === null
          ? null
          : expiryOf(db, { tenantId, outletId, productId }, onHand(productId), today),
      ...(costs && { batchCost: roundedText(batchValue(formula, costs), COST_SCALE) }),
    };
  });
}
