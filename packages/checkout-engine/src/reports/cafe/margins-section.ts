/*
 * Works out what products with a recorded recipe earned over a period. `addDay` runs for each day
 * and puts each sold or returned line in one of three places: the sums of its product, the lines
 * without a recipe, or those whose cost is not known. `figures` comes after the last day: it
 * rounds the costs, sets today's recipe margin beside each product and sorts the rows. Both pause
 * between steps, so a long period need not be worked through in one go.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { CAFE_LINE_COST_SCALE, compareMarginRows } from '@kavru/domain/cafe-report/costs';
import { MAD_SCALE } from '@kavru/domain/money';
import { partInPercent } from '@kavru/domain/percent';
import { NO_QUANTITY } from '../../amounts.ts';
import { cafeOn } from '../../cafe/pack-switch.ts';
import { type ReturnedLine, returnedLineCost, soldLineCost } from '../../cafe-orders/recorded-costs.ts';
import { listRecipeCosts } from '../../recipes/recipe-costs.ts';
import { mapSliced, type Sliced, sortSliced } from '../../slices.ts';
import type { ShopDay } from '../active-days.ts';
import { type Sign, tallyIn } from '../stored-figures.ts';
import { moneyOf, NO_MONEY, unitsOf } from './figures.ts';
import { type Name, ProductNames, RETURNED, soldAt } from './product-names.ts';
import { PICKED_SALES, type Reading, salesInParts } from './report-day.ts';

/** Without tax and less returns, at the costs that were recorded with each sale. */
interface RecipeMargin {
  quantity: string;
  netRevenue: string;
  cost: string;
  margin: string;
  marginPercent: string | null;
}

export interface ProductRecipeMargin extends Name, RecipeMargin {
  productId: string;
  /** Of one unit, by today's recipe, costs and price. */
  theoreticalMargin: string | null;
  theoreticalMarginPercent: string | null;
}

/** `lines` counts sold and returned ones alike. */
interface SetApart {
  lines: number;
  netRevenue: string;
}

export interface Margins {
  /** The weakest margin first. */
  products: ProductRecipeMargin[];
  /**
   * Sums the product rows alone, so it leaves out the revenue of lines that have no known cost.
   */
  total: RecipeMargin;
  noRecipe: SetApart;
  unknownCost: SetApart;
  /** The revenue of those three together: all net sales before tax. */
  netSubtotal: string;
}

/**
 * What sold and returned lines have in common. `revenue` is the line before tax, and `hasRecipe`
 * is a number because SQLite has no boolean type.
 */
interface LineRow {
  productId: string;
  nameFr: string | null;
  nameAr: string | null;
  quantity: string;
  revenue: string;
  hasRecipe: 0 | 1;
}

const SOLD_LINES = `SELECT l.line_id AS lineId, s.posted_at AS postedAt, l.product_id AS productId, l.quantity,
    l.line_subtotal AS revenue, l.name_fr AS nameFr, l.name_ar AS nameAr,
    EXISTS (SELECT 1 FROM sale_line_recipe WHERE line_id = l.line_id) AS hasRecipe
  FROM ${PICKED_SALES} CROSS JOIN sale_line l ON l.sale_id = s.sale_id`;

/**
 * A return counts on its own business date, not on that of its sale. The LEFT JOIN keeps a
 * returned line whose original is not found; its names are then null and `ProductNames` does not
 * note them.
 */
const RETURNED_LINES = `SELECT back.return_line_id AS returnLineId, back.original_line_id AS originalLineId,
    back.product_id AS productId, back.quantity, back.line_subtotal AS revenue, l.name_fr AS nameFr,
    l.name_ar AS nameAr, EXISTS (SELECT 1 FROM sale_line_recipe WHERE line_id = back.original_line_id) AS hasRecipe
  FROM "return" r CROSS JOIN return_line back ON back.return_id = r.return_id
    LEFT JOIN sale_line l ON l.line_id = back.original_line_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date`;

interface Sums {
  quantity: Fixed;
  revenue: Fixed;
  cost: Fixed;
}

export class MarginsSection {
  private readonly reading: Reading;
  private readonly names: ProductNames;
  private readonly products = new Map<string, Sums>();
  private readonly noRecipe = { lines: 0, revenue: NO_MONEY };
  private readonly unknownCost = { lines: 0, revenue: NO_MONEY };

  constructor(reading: Reading) {
    this.reading = reading;
    this.names = new ProductNames(reading);
  }

  *addDay(day: ShopDay): Sliced<void> {
    const { db } = this.reading;
    // Read before the first pause, as are the positions of the day's sales, so what is posted
    // during a pause does not slip into a day half counted.
    const returned = db.all<LineRow & ReturnedLine>(RETURNED_LINES, day);
    // Each cost is a read of its own.
    for (const picked of salesInParts(db, day)) {
      for (const line of db.all<LineRow & { lineId: string; postedAt: string }>(SOLD_LINES, picked)) {
        yield;
        const cost = line.hasRecipe ? soldLineCost(db, line.lineId) : null;
        this.addLine(line, cost, soldAt(day.date, line.postedAt));
      }
    }
    for (const line of returned) {
      yield;
      this.addLine(line, line.hasRecipe ? returnedLineCost(db, line) : null, RETURNED);
    }
  }

  /**
   * `at` also tells the direction: `soldAt` always puts a bar in its text, so a sale can never
   * equal the empty `RETURNED`. Two units sold for 40.00 at a cost of 12.00, less one returned for
   * 20.00 at 6.00, leave one unit, 20.00 of revenue and a margin of 14.00.
   */
  private addLine(line: LineRow, cost: Fixed | null, at: string): void {
    const sign: Sign = at === RETURNED ? -1 : 1;
    const revenue = moneyOf(line.revenue, sign);
    if (cost === null) {
      // A return adds to the line count here but lowers the revenue.
      const apart = line.hasRecipe ? this.unknownCost : this.noRecipe;
      apart.lines += 1;
      apart.revenue = apart.revenue.add(revenue);
      return;
    }
    // Only products with a known cost get a row, so only their names are needed.
    this.names.note(line, at);
    const product = tallyIn(this.products, line.productId, () => noSums(CAFE_LINE_COST_SCALE));
    addTo(product, { quantity: unitsOf(line.quantity, sign), revenue, cost: sign === 1 ? cost : cost.neg() });
  }

  *figures(): Sliced<Margins> {
    const { db, tenantId } = this.reading;
    // With the cafe pack off there are no recipe costs, and the theoretical columns are null for
    // every product.
    const today = cafeOn(db, tenantId) ? listRecipeCosts(db, tenantId) : [];
    const theoretical = new Map(today.map((row) => [row.productId, row]));
    yield;

    const total = noSums(MAD_SCALE);
    const rows = yield* mapSliced([...this.products], ([productId, exact]) => {
      // Rounded for each product, so that the column adds up to its total.
      const sums = { ...exact, cost: exact.cost.rescale(MAD_SCALE) };
      // With two decimals and rounding to the nearest, exact costs of 1.004 and 1.004 show as 1.00
      // each and total 2.00, where their exact sum would show as 2.01.
      addTo(total, sums);
      return {
        productId,
        ...this.names.nameOf(productId),
        ...marginOf(sums),
        theoreticalMargin: theoretical.get(productId)?.margin ?? null,
        theoreticalMarginPercent: theoretical.get(productId)?.marginPercent ?? null,
      };
    });
    const { noRecipe, unknownCost } = this;
    return {
      products: yield* sortSliced(rows, compareMarginRows),
      total: marginOf(total),
      noRecipe: { lines: noRecipe.lines, netRevenue: noRecipe.revenue.toString() },
      unknownCost: { lines: unknownCost.lines, netRevenue: unknownCost.revenue.toString() },
      netSubtotal: total.revenue.add(noRecipe.revenue).add(unknownCost.revenue).toString(),
    };
  }
}

function noSums(costScale: number): Sums {
  return { quantity: NO_QUANTITY, revenue: NO_MONEY, cost: Fixed.zero(costScale) };
}

/**
 * Changes `sums` in place and leaves `more` as it was.
 */
function addTo(sums: Sums, more: Sums): void {
  sums.quantity = sums.quantity.add(more.quantity);
  sums.revenue = sums.revenue.add(more.revenue);
  sums.cost = sums.cost.add(more.cost);
}

function marginOf({ quantity, revenue, cost }: Sums): RecipeMargin {
  const margin = revenue.sub(cost);
  return {
    quantity: quantity.toString(),
    netRevenue: revenue.toString(),
    cost: cost.toString(),
    margin: margin.toString(),
    marginPercent: partInPercent(margin, revenue),
  };
}
