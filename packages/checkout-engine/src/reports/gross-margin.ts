/*
 * Adds up revenue, cost and margin by product, category and day, and lists the goods that did not
 * move. `costedDays` hands over the lines of each day; they go into that day's tally and through
 * `ofPeriod` into the tallies of their products. Categories and the grand total are then summed
 * from the products, not from the lines again. `ofPeriod.settle()` has to come before `products`
 * is read, because its callback is what fills that map.
 */
import { RunningSum } from '@kavru/decimal/running-sum';
import { partInPercent } from '@kavru/domain/percent';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareFrench } from '@kavru/domain/text-order';
import type { ProductUnit } from '../catalogue/product-record.ts';
import { dishCosts } from '../recipes/recipe-costs.ts';
import { mapSliced, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import type { Period } from './active-days.ts';
import type { CostSource, CurrentCost } from './current-costs.ts';
import {
  type Catalogue,
  labelOf,
  lastSaleDate,
  type ProductLabel,
  wholeCatalogue,
} from './reported-products.ts';
import { AlikeOverDays, type CostedLine, costedDays } from './sold-lines.ts';
import { tallyIn } from './stored-figures.ts';

/** Without tax and less returns. Goods of unknown cost are in the revenue, and not in the margin. */
export interface MarginFigures {
  revenue: string;
  cost: string;
  margin: string;
  /** Of the revenue that has a cost; null when none has. */
  marginPercent: string | null;
  revenueWithoutCost: string;
}

interface ProductMargin extends ProductLabel, MarginFigures {
  quantity: string;
  unit: ProductUnit;
  unitCost: string | null;
  costSource: CostSource | null;
}

interface UnsoldProduct extends ProductLabel {
  lastSaleDate: string | null;
}

export interface MarginReport {
  from: string;
  to: string;
  totals: MarginFigures & { saleCount: number; productCount: number };
  byProduct: ProductMargin[];
  /**
   * `quantityLines` counts sale lines; returns do not lower it.
   */
  byCategory: ({ categoryName: string | null; quantityLines: number } & MarginFigures)[];
  byDay: ({ businessDate: string } & MarginFigures)[];
  unsold: UnsoldProduct[];
}

/**
 * Sums for any grouping: a day, a product, a category or the whole period. `uncosted` is a part of
 * `revenue`, not an amount beside it.
 */
class MarginTally {
  saleLines = 0;
  readonly revenue: RunningSum;
  private readonly cost: RunningSum;
  private readonly uncosted: RunningSum;

  constructor(scale: number) {
    this.revenue = new RunningSum(scale);
    this.cost = new RunningSum(scale);
    this.uncosted = new RunningSum(scale);
  }

  /**
   * A negative `times` takes lines back out of the sums but leaves `saleLines` alone: 3 lines sold
   * and 1 returned give the revenue of 2 and a count of 3.
   */
  book({ revenue, cost }: CostedLine, times: number): void {
    this.revenue.add(revenue, times);
    // Null means unknown. A cost of zero is known and goes to the cost side.
    if (cost === null) this.uncosted.add(revenue, times);
    else this.cost.add(cost, times);
    if (times > 0) this.saleLines += times;
  }

  add(other: MarginTally): void {
    this.revenue.add(other.revenue);
    this.cost.add(other.cost);
    this.uncosted.add(other.uncosted);
    this.saleLines += other.saleLines;
  }

  figures(): MarginFigures {
    const [revenue, cost, uncosted] = [this.revenue.total(), this.cost.total(), this.uncosted.total()];
    // Revenue 11.00 with 1.00 uncosted and a cost of 6.02 leaves 10.00 to compare, a margin of
    // 3.98, and a percentage taken of the 10.00.
    const costedRevenue = revenue.sub(uncosted);
    const margin = costedRevenue.sub(cost);
    return {
      revenue: revenue.toString(),
      cost: cost.toString(),
      margin: margin.toString(),
      marginPercent: partInPercent(margin, costedRevenue),
      revenueWithoutCost: uncosted.toString(),
    };
  }
}

interface ProductTally {
  label: ProductLabel;
  unitCost: CurrentCost | null;
  quantity: RunningSum;
  earned: MarginTally;
}

/**
 * The sum over no rows is null, which `coalesce` turns into 0. Both end dates are included.
 */
const SALE_COUNT = `SELECT coalesce(sum(sales), 0) AS count FROM sold_day
  WHERE tenant_id = ? AND business_date BETWEEN ? AND ?`;

/** What a period earned by product, category and day, at what the goods cost today. */
export function* marginReport(db: Db, period: Period): Sliced<MarginReport> {
  const { tenantId, from, to } = period;
  const scale = moneyScaleIn(db, tenantId);
  const catalogue = yield* wholeCatalogue(db, tenantId);
  const newTally = () => new MarginTally(scale);
  const products = new Map<string, ProductTally>();
  const ofPeriod = new AlikeOverDays<CostedLine>((line, times) => {
    // The first line of a product sets its label and unit cost; later ones only add to the sums.
    const product = tallyIn(products, line.productId, () => ({
      label: labelOf(catalogue, line.productId),
      unitCost: line.unitCost,
      quantity: new RunningSum(QUANTITY_SCALE),
      earned: newTally(),
    }));
    product.quantity.add(line.quantity, times);
    product.earned.book(line, times);
  });
  const byDay: MarginReport['byDay'] = [];

  // Dish costs are read once, so every day is valued with the same ones.
  for (const { day, bookLines } of costedDays(db, period, dishCosts(db, tenantId))) {
    const ofDay = newTally();
    // Each line is booked twice, by day and by period, and both must get the same `times`.
    bookLines((line, times) => {
      ofDay.book(line, times);
      ofPeriod.count(line, times);
    });
    // The day is put into text right away, and its tally is not needed afterwards.
    byDay.push({ businessDate: day.date, ...ofDay.figures() });
    yield;
  }
  ofPeriod.settle();

  // An aggregate without GROUP BY gives one row even when nothing matches, which is why `!` holds.
  const { count: saleCount } = db.get<{ count: number }>(SALE_COUNT, tenantId, from, to)!;
  const total = newTally();
  const categories = new Map<string | null, MarginTally>();
  for (const { label, earned } of products.values()) {
    total.add(earned);
    // Products without a category share the null key and form a row of their own.
    tallyIn(categories, label.categoryName, newTally).add(earned);
  }
  return {
    from,
    to,
    totals: { ...total.figures(), saleCount, productCount: products.size },
    byProduct: yield* productRows([...products.values()], catalogue),
    byCategory: categoryRows(categories),
    byDay,
    unsold: yield* unsoldRows(db, tenantId, catalogue, products),
  };
}

function* productRows(products: readonly ProductTally[], catalogue: Catalogue): Sliced<ProductMargin[]> {
  // Totals are worked out once per product beforehand, not again in each comparison.
  const ranked = yield* sortSliced(
    products.map((product) => ({ product, revenue: product.earned.revenue.total() })),
    (a, b) => b.revenue.cmp(a.revenue) || compareFrench(a.product.label.nameFr, b.product.label.nameFr),
  );
  // A product that the catalogue does not have is still listed, with `piece` for its unit.
  return yield* mapSliced(ranked, ({ product: { label, quantity, unitCost, earned } }) => ({
    quantity: quantity.total().toString(),
    unit: catalogue.get(label.productId)?.unit ?? 'piece',
    unitCost: unitCost?.cost.toString() ?? null,
    costSource: unitCost?.source ?? null,
    ...label,
    ...earned.figures(),
  }));
}

function categoryRows(categories: ReadonlyMap<string | null, MarginTally>): MarginReport['byCategory'] {
  return [...categories]
    .sort(
      ([nameA, a], [nameB, b]) =>
        b.revenue.total().cmp(a.revenue.total()) || compareFrench(nameA ?? '~', nameB ?? '~'),
    )
    .map(([categoryName, tally]) => ({ categoryName, quantityLines: tally.saleLines, ...tally.figures() }));
}

/** What is on offer here and did not move: the never sold first, then the longest unsold. */
function* unsoldRows(
  db: Db,
  tenantId: string,
  catalogue: Catalogue,
  moved: ReadonlyMap<string, unknown>,
): Sliced<UnsoldProduct[]> {
  // `moved` holds every product with a booked line, so goods that were only returned are not
  // listed either.
  const unsold = [...catalogue.values()].filter(
    ({ productId, active, listed }) => active && listed && !moved.has(productId),
  );
  // Runs after the filter, so `lastSaleDate` is asked for unsold goods alone.
  const rows = yield* mapSliced(unsold, ({ productId }) => ({
    ...labelOf(catalogue, productId),
    lastSaleDate: lastSaleDate(db, tenantId, productId),
  }));
  return yield* sortSliced(rows, (a, b) => {
    // Equal dates, two missing ones included, are settled by name here, so the comparison below
    // never meets a tie.
    if (a.lastSaleDate === b.lastSaleDate) return compareFrench(a.nameFr, b.nameFr);
    return (a.lastSaleDate ?? '') < (b.lastSaleDate ?? '') ? -1 : 1;
  });
}
