import { Fixed } from '@kavru/decimal/fixed';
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
import { type CostedLine, costedDays } from './sold-lines.ts';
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
  byCategory: ({ categoryName: string | null; quantityLines: number } & MarginFigures)[];
  byDay: ({ businessDate: string } & MarginFigures)[];
  unsold: UnsoldProduct[];
}

class MarginTally {
  revenue: Fixed;
  saleLines = 0;
  private cost: Fixed;
  private uncosted: Fixed;

  constructor(scale: number) {
    this.revenue = this.cost = this.uncosted = Fixed.zero(scale);
  }

  book({ revenue, cost, times }: CostedLine): void {
    this.revenue = this.revenue.add(revenue);
    if (cost === null) this.uncosted = this.uncosted.add(revenue);
    else this.cost = this.cost.add(cost);
    if (times > 0) this.saleLines += times;
  }

  add(other: MarginTally): void {
    this.revenue = this.revenue.add(other.revenue);
    this.cost = this.cost.add(other.cost);
    this.uncosted = this.uncosted.add(other.uncosted);
    this.saleLines += other.saleLines;
  }

  figures(): MarginFigures {
    const costedRevenue = this.revenue.sub(this.uncosted);
    const margin = costedRevenue.sub(this.cost);
    return {
      revenue: this.revenue.toString(),
      cost: this.cost.toString(),
      margin: margin.toString(),
      marginPercent: partInPercent(margin, costedRevenue),
      revenueWithoutCost: this.uncosted.toString(),
    };
  }
}

interface ProductTally {
  label: ProductLabel;
  unitCost: CurrentCost | null;
  quantity: Fixed;
  earned: MarginTally;
}

const SALE_COUNT = 'SELECT count(*) AS count FROM sale WHERE tenant_id = @tenantId AND business_date = @date';

/** What a period earned by product, category and day, at what the goods cost today. */
export function* marginReport(db: Db, period: Period): Sliced<MarginReport> {
  const { tenantId, from, to } = period;
  const scale = moneyScaleIn(db, tenantId);
  const catalogue = yield* wholeCatalogue(db, tenantId);
  const newTally = () => new MarginTally(scale);
  const newProduct = ({ productId, unitCost }: CostedLine): ProductTally => {
    const quantity = Fixed.zero(QUANTITY_SCALE);
    return { label: labelOf(catalogue, productId), unitCost, quantity, earned: newTally() };
  };
  const products = new Map<string, ProductTally>();
  const byDay: MarginReport['byDay'] = [];
  let saleCount = 0;

  for (const { day, lines } of costedDays(db, period, dishCosts(db, tenantId))) {
    const ofDay = newTally();
    for (const line of lines) {
      const product = tallyIn(products, line.productId, () => newProduct(line));
      product.quantity = product.quantity.add(line.quantity);
      product.earned.book(line);
      ofDay.book(line);
    }
    if (lines.length > 0) byDay.push({ businessDate: day.date, ...ofDay.figures() });
    saleCount += db.get<{ count: number }>(SALE_COUNT, day)!.count;
    yield;
  }

  const total = newTally();
  const categories = new Map<string | null, MarginTally>();
  for (const { label, earned } of products.values()) {
    total.add(earned);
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
  const ranked = yield* sortSliced(
    products,
    (a, b) => b.earned.revenue.cmp(a.earned.revenue) || compareFrench(a.label.nameFr, b.label.nameFr),
  );
  return yield* mapSliced(ranked, ({ label, quantity, unitCost, earned }) => ({
    ...label,
    quantity: quantity.toString(),
    unit: catalogue.get(label.productId)?.unit ?? 'piece',
    unitCost: unitCost?.cost.toString() ?? null,
    costSource: unitCost?.source ?? null,
    ...earned.figures(),
  }));
}

function categoryRows(categories: ReadonlyMap<string | null, MarginTally>): MarginReport['byCategory'] {
  return [...categories]
    .sort(([nameA, a], [nameB, b]) => b.revenue.cmp(a.revenue) || compareFrench(nameA ?? '~', nameB ?? '~'))
    .map(([categoryName, tally]) => ({ categoryName, quantityLines: tally.saleLines, ...tally.figures() }));
}

/** What is on offer here and did not move: the never sold first, then the longest unsold. */
function* unsoldRows(
  db: Db,
  tenantId: string,
  catalogue: Catalogue,
  moved: ReadonlyMap<string, unknown>,
): Sliced<UnsoldProduct[]> {
  const unsold = [...catalogue.values()].filter(
    ({ productId, active, listed }) => active && listed && !moved.has(productId),
  );
  const rows = yield* mapSliced(unsold, ({ productId }) => ({
    ...labelOf(catalogue, productId),
    lastSaleDate: lastSaleDate(db, tenantId, productId),
  }));
  return yield* sortSliced(rows, (a, b) => {
    if (a.lastSaleDate === b.lastSaleDate) return compareFrench(a.nameFr, b.nameFr);
    return (a.lastSaleDate ?? '') < (b.lastSaleDate ?? '') ? -1 : 1;
  });
}
