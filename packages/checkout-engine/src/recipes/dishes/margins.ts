import { Fixed } from '@kavru/decimal/fixed';
import { worthOf } from '@kavru/domain/cafe/batch-figures';
import { storedAmount } from '@kavru/domain/money';
import { HUNDRED, partInPercent } from '@kavru/domain/percent';
import { COST_SCALE, RATE_SCALE } from '@kavru/domain/scales';
import { atLeastZero, sumOfStored, wholeQuantity } from '../../amounts.ts';
import { type Product, productsByIds } from '../../catalogue/product-record.ts';
import { listTaxCategories } from '../../catalogue/tax-categories.ts';
import type { Db } from '../../store/db.ts';
import { atCosts, costIn, roundedText, type UnitCosts, VALUE_SCALE } from '../unit-costs.ts';
import { explode } from './explode.ts';
import type { OfferedOption, RecipePlan } from './recipe-plan.ts';

// What a dish earns in theory: its price before tax against today's cost of its ingredients.

export interface Pricing {
  product: Product;
  rate: Fixed;
  inclusive: boolean;
}

/** Of those that are products of the tenant. One without a tax category counts as untaxed. */
export function pricingFor(db: Db, tenantId: string, productIds: readonly string[]): Pricing[] {
  const taxes = new Map(listTaxCategories(db, tenantId).map((tax) => [tax.taxCategoryId, tax]));
  return productsByIds(db, tenantId, productIds).map((product) => {
    const tax = taxes.get(product.taxCategoryId);
    return {
      product,
      rate: storedAmount(tax?.ratePercent ?? '0', RATE_SCALE),
      inclusive: tax?.inclusive ?? false,
    };
  });
}

interface RecipeCost {
  /** Of one unit, with four decimals; null when an ingredient has no known cost. */
  cost: string | null;
  /** It rests on a cost that somebody typed. */
  declared: boolean;
  missing: string[];
}

export interface Costing {
  priceHt: Fixed;
  cost: RecipeCost;
}

/** Price and cost of one unit with these options. Without a usable recipe the cost is unknown. */
export function costProduct(
  plan: RecipePlan,
  costs: UnitCosts,
  pricing: Pricing,
  selection: readonly OfferedOption[],
): Costing {
  const { productId } = pricing.product;
  const priceHt = priceHtOf(pricing, selection);
  if (!plan.recipes.get(productId)?.usable)
    return { priceHt, cost: { cost: null, declared: false, missing: [] } };
  const optionIds = selection.map((option) => option.optionId);
  const used = atCosts(explode(plan, productId, optionIds, wholeQuantity(1)), costs);
  const cost = {
    cost: roundedText(worthOf(used), COST_SCALE),
    declared: used.some((row) => costIn(costs, row.ingredientId).source === 'declared'),
    missing: used.filter((row) => row.unitCost === null).map((row) => row.ingredientId),
  };
  return { priceHt, cost };
}

export function priceHtOf({ product, rate, inclusive }: Pricing, selection: readonly OfferedOption[]): Fixed {
  const deltas = sumOfStored(selection, 'priceDelta', VALUE_SCALE);
  const price = atLeastZero(storedAmount(product.unitPrice, VALUE_SCALE).add(deltas));
  return inclusive ? price.mulExact(HUNDRED).div(HUNDRED.rescale(RATE_SCALE).add(rate), VALUE_SCALE) : price;
}

export interface Margin {
  priceHt: string;
  cost: RecipeCost;
  margin: string | null;
  marginPercent: string | null;
}

export function marginOf({ priceHt, cost }: Costing): Margin {
  const margin = cost.cost === null ? null : less(priceHt, Fixed.fromString(cost.cost, COST_SCALE));
  return {
    priceHt: priceHt.toString(),
    cost,
    margin: margin?.toString() ?? null,
    marginPercent: margin && partInPercent(margin, priceHt),
  };
}

export interface OptionDeltas {
  costDelta: string | null;
  marginDelta: string | null;
}

export const NO_DELTAS: OptionDeltas = { costDelta: null, marginDelta: null };

export function deltasOf(usual: Costing, chosen: Costing): OptionDeltas {
  if (usual.cost.cost === null || chosen.cost.cost === null) return NO_DELTAS;
  const costDelta = Fixed.fromString(chosen.cost.cost, COST_SCALE).sub(
    Fixed.fromString(usual.cost.cost, COST_SCALE),
  );
  const marginDelta = less(chosen.priceHt.sub(usual.priceHt), costDelta);
  return { costDelta: costDelta.toString(), marginDelta: marginDelta.toString() };
}

function less(price: Fixed, cost: Fixed): Fixed {
  return price.rescale(COST_SCALE).sub(cost).rescale(VALUE_SCALE);
}

/** The defaults with one option chosen. In a group of a single choice it takes the default's place. */
export function selectionWith(offered: readonly OfferedOption[], chosen: OfferedOption): OfferedOption[] {
  return offered.filter(
    (option) =>
      option.optionId === chosen.optionId ||
      (option.isDefault && (option.groupId !== chosen.groupId || chosen.maxChoices > 1)),
  );
}
