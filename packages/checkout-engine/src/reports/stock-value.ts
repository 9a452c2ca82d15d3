/*
 * Values what an outlet has on hand and tells how long it has lain there. What holds for the whole
 * report, such as the catalogue, the ingredients kept from sale and the recipe costs, is loaded
 * first; then the stock is valued slice by slice, with a pause after each. Every product carries
 * its values twice: as text in its row, where an unknown cost is null, and as numbers for sorting
 * and summing, where it is zero. Totals and ageing are summed from those numbers at the end.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { compareFrench } from '@kavru/domain/text-order';
import { addDays, businessDateIn, daysBetween } from '@kavru/domain/time/local-time';
import { quantityOfMilli, sumOf } from '../amounts.ts';
import type { ProductUnit } from '../catalogue/product-record.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import { taxOf } from '../pricing/line-calculation.ts';
import { dishCosts } from '../recipes/recipe-costs.ts';
import { currentIngredients, isKeptFromSale } from '../recipes/stock-items.ts';
import { partsOf, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { BRINGS_STOCK_IN } from '../store/speed-indexes.ts';
import { type CostSource, type CurrentCost, currentUnitCosts } from './current-costs.ts';
import {
  type Catalogue,
  labelOf,
  lastSaleDate,
  type ProductLabel,
  wholeCatalogue,
} from './reported-products.ts';
import { figureOf } from './stored-figures.ts';

/**
 * The first bucket whose limit is not exceeded wins, so the limits must stay ascending: 90 days
 * fall into 61-90, and 91 into the last, whose infinite limit catches the rest.
 */
const STOCK_AGE_BUCKETS = [
  { bucket: '0-30', upToDays: 30 },
  { bucket: '31-60', upToDays: 60 },
  { bucket: '61-90', upToDays: 90 },
  { bucket: '90+', upToDays: Number.POSITIVE_INFINITY },
] as const;

type StockAgeBucket = (typeof STOCK_AGE_BUCKETS)[number]['bucket'];

interface StockAge {
  lastSaleDate: string | null;
  lastInboundDate: string | null;
  /** Since the last delivery, or else since the first movement. */
  ageDays: number | null;
  ageBucket: StockAgeBucket | null;
  /** Not sold for `deadDays`. */
  dead: boolean;
}

interface StockValueRow extends ProductLabel, StockAge {
  unit: ProductUnit;
  onHand: string;
  unitCost: string | null;
  costSource: CostSource | null;
  costValue: string | null;
  unitPrice: string;
  /** With tax, also where that comes on top of the price. */
  retailValue: string;
}

export interface InventoryValuationReport {
  asOf: string;
  deadDays: number;
  totals: {
    productsInStock: number;
    productsWithoutCost: number;
    costValue: string;
    retailValue: string;
    /**
     * Before tax, like every margin, and of the products that have a cost: an unknown cost is no margin of 100 %.
     * Nor are ingredients a loss because they have no price.
     */
    potentialMargin: string;
    deadCount: number;
    deadCostValue: string;
  };
  aging: { bucket: StockAgeBucket; products: number; costValue: string }[];
  rows: StockValueRow[];
}

export interface InventoryRequest {
  tenantId: string;
  outletId: string;
  today: string;
  deadDays: number;
}

interface Shelves extends InventoryRequest {
  db: Db;
  scale: number;
  timeZone: string;
  deadSince: string;
  catalogue: Catalogue;
  keptFromSale: ReadonlySet<string>;
}

/** A row with its values as numbers, an unknown cost as zero. */
interface Valued {
  row: StockValueRow;
  /**
   * False for unlisted goods and for ingredients kept from sale. They are left out of the
   * potential margin, but not out of the other totals.
   */
  forSale: boolean;
  cost: Fixed;
  retail: Fixed;
  retailBeforeTax: Fixed;
}

interface InStock {
  productId: string;
  milli: number;
}

/**
 * Goods sold out or below zero are dropped here, so they enter no total.
 */
const IN_STOCK = `SELECT product_id AS productId, on_hand_milli AS milli FROM stock_on_hand
  WHERE tenant_id = ? AND outlet_id = ? AND on_hand_milli > 0`;

/** Each product costs a few look-ups in the journal. */
const PRODUCTS_PER_SLICE = 100;

/** What lies in the outlet today, what it is worth, and how long it has lain there. */
export function* inventoryValuationReport(
  db: Db,
  request: InventoryRequest,
): Sliced<InventoryValuationReport> {
  const { tenantId, outletId, today, deadDays } = request;
  const scale = moneyScaleIn(db, tenantId);
  const { timeZone } = getLocaleSettings(db, tenantId);
  const catalogue = yield* wholeCatalogue(db, tenantId);
  const shelves: Shelves = {
    ...request,
    db,
    scale,
    timeZone,
    catalogue,
    deadSince: addDays(today, -deadDays),
    keptFromSale: new Set(
      currentIngredients(db, tenantId)
        .filter(isKeptFromSale)
        .map((item) => item.productId),
    ),
  };
  const recipeCosts = dishCosts(db, tenantId);

  const valued: Valued[] = [];
  for (const part of partsOf(db.all<InStock>(IN_STOCK, tenantId, outletId), PRODUCTS_PER_SLICE)) {
    const ids = part.map((stock) => stock.productId);
    const costs = currentUnitCosts(db, tenantId, ids, recipeCosts);
    valued.push(...part.map((stock) => value(shelves, stock, costs.get(stock.productId) ?? null)));
    yield;
  }
  // An unknown cost sorts as zero, so such goods are ordered among themselves by retail value, and
  // then by name.
  const ranked = yield* sortSliced(
    valued,
    (a, b) => b.cost.cmp(a.cost) || b.retail.cmp(a.retail) || compareFrench(a.row.nameFr, b.row.nameFr),
  );
  return { asOf: today, deadDays, ...summaryOf(valued, scale), rows: ranked.map(({ row }) => row) };
}

const TAX = 'SELECT rate_percent AS ratePercent, inclusive FROM tax_category WHERE tax_category_id = ?';

function value(shelves: Shelves, { productId, milli }: InStock, unitCost: CurrentCost | null): Valued {
  const { db, catalogue, scale } = shelves;
  const product = catalogue.get(productId);
  const onHand = quantityOfMilli(milli);
  const unitPrice = figureOf(product?.unitPrice ?? null, scale);
  const cost = unitCost?.cost.mul(onHand, scale);
  const asked = unitPrice.mul(onHand, scale);
  // A product missing from the catalogue has no tax category to look up and is reckoned at a rate
  // of 0.
  const tax = product && db.get<{ ratePercent: string; inclusive: number }>(TAX, product.taxCategoryId);
  // At 20 %, an asked 20.00 becomes 24.00 if the tax comes on top, with 20.00 before tax. If the
  // tax is included, an asked 30.00 stays 30.00, with 25.00 before tax.
  const retail = taxOf(asked, { ratePercent: tax?.ratePercent ?? '0', inclusive: tax?.inclusive === 1 });
  const row: StockValueRow = {
    ...labelOf(catalogue, productId),
    unit: product?.unit ?? 'piece',
    onHand: onHand.toString(),
    unitCost: unitCost?.cost.toString() ?? null,
    costSource: unitCost?.source ?? null,
    costValue: cost?.toString() ?? null,
    unitPrice: unitPrice.toString(),
    retailValue: retail.total.toString(),
    ...ageOf(shelves, productId),
  };
  // Only a `listed` of exactly false rules a product out, so one that the catalogue lacks can
  // still be for sale.
  return {
    row,
    forSale: product?.listed !== false && !shelves.keptFromSale.has(productId),
    cost: cost ?? Fixed.zero(scale),
    retail: retail.total,
    retailBeforeTax: retail.subtotal,
  };
}

/**
 * Ends in a condition, so that another can follow with AND. `dateOf` fills the three placeholders
 * in this order.
 */
const MOVEMENTS = 'stock_movement WHERE tenant_id = ? AND outlet_id = ? AND product_id = ?';
const LAST_INBOUND = `SELECT max(occurred_at) AS at FROM ${MOVEMENTS} AND ${BRINGS_STOCK_IN}`;
const FIRST_MOVEMENT = `SELECT min(occurred_at) AS at FROM ${MOVEMENTS}`;

function ageOf({ db, tenantId, outletId, timeZone, today, deadSince }: Shelves, productId: string): StockAge {
  const dateOf = (sql: string): string | null => {
    // `max` and `min` give one row even when no movement matches, with `at` null, so there is a
    // row to read.
    const { at } = db.get<{ at: string | null }>(sql, tenantId, outletId, productId)!;
    return at === null ? null : businessDateIn(timeZone, Date.parse(at));
  };
  const lastSale = lastSaleDate(db, tenantId, productId);
  const lastInboundDate = dateOf(LAST_INBOUND);
  // The first movement is looked up only if nothing was ever delivered. A start after today counts
  // as an age of 0.
  const ageStart = lastInboundDate ?? dateOf(FIRST_MOVEMENT);
  const ageDays = ageStart === null ? null : Math.max(0, daysBetween(ageStart, today));
  // The last sale decides even if a delivery came later: sold 61 days ago and restocked 30 days
  // ago is dead at a limit of 60 days. Sold exactly 60 days ago is not, since the date must lie
  // before `deadSince`. Goods never sold are judged by their age.
  const idleSince = lastSale ?? ageStart;
  return {
    lastSaleDate: lastSale,
    lastInboundDate,
    ageDays,
    ageBucket:
      STOCK_AGE_BUCKETS.find(({ upToDays }) => ageDays !== null && ageDays <= upToDays)?.bucket ?? null,
    dead: idleSince !== null && idleSince < deadSince,
  };
}

function summaryOf(
  all: readonly Valued[],
  scale: number,
): Pick<InventoryValuationReport, 'totals' | 'aging'> {
  const worth = (stock: readonly Valued[], at: 'cost' | 'retail' | 'retailBeforeTax'): Fixed =>
    sumOf(
      stock.map((valued) => valued[at]),
      scale,
    );
  // Asks the row, because `cost` is zero for an unknown cost as well as for a real cost of
  // nothing.
  const costed = all.filter(({ row }) => row.costValue !== null);
  const forSale = costed.filter((valued) => valued.forSale);
  const dead = all.filter(({ row }) => row.dead);
  return {
    totals: {
      productsInStock: all.length,
      productsWithoutCost: all.length - costed.length,
      costValue: worth(costed, 'cost').toString(),
      retailValue: worth(all, 'retail').toString(),
      potentialMargin: worth(forSale, 'retailBeforeTax').sub(worth(forSale, 'cost')).toString(),
      deadCount: dead.length,
      deadCostValue: worth(dead, 'cost').toString(),
    },
    aging: STOCK_AGE_BUCKETS.map(({ bucket }) => {
      // Products without any movement have no bucket, so these counts can add up to less than
      // `productsInStock`.
      const ofAge = all.filter(({ row }) => row.ageBucket === bucket);
      return { bucket, products: ofAge.length, costValue: worth(ofAge, 'cost').toString() };
    }),
  };
}
