/*
 * Nets sales against returns for each product, folds the products into their families and puts the
 * largest total first. `movedByProduct` asks the database once per trading day and merges the
 * answers in memory; `salesByFamily` then looks up where each product belongs. Sums stay in
 * thousandths until the rows are written out.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { compareCodes } from '@kavru/domain/text-order';
import { milliToQuantity } from '../amounts.ts';
import { partsOf, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { milliExpr } from '../store/schema/stock.ts';
import { type Period, tradingDays } from './active-days.ts';

/** What a family sold, or a product that belongs to none. */
export interface FamilySales {
  familyId: string | null;
  /** Null on a family's row. */
  productId: string | null;
  nameFr: string;
  quantity: string;
  total: string;
  /** How many products the row adds up. */
  variants: number;
}

/** Thousandths hold every amount exactly: no currency has more than two decimals. */
interface Moved {
  quantityMilli: number;
  totalMilli: number;
}

/**
 * `lines` tells how many alike lines were sold that day: 3 lines of 2.000 make 6000, and a
 * returned 1.000 brings that to 5000. SQLite keeps the written table order for a CROSS JOIN, so
 * the day is looked up first.
 */
const MOVED_ON_DAY = `SELECT product_id AS productId, sum(quantity) AS quantityMilli, sum(total) AS totalMilli
  FROM (
    SELECT k.product_id, s.lines * ${milliExpr('k.quantity')} AS quantity, s.lines * ${milliExpr('k.total')} AS total
      FROM sold_day d CROSS JOIN sold_by_day s ON s.day = d.day CROSS JOIN sold_kind k ON k.kind = s.kind
      WHERE d.tenant_id = @tenantId AND d.business_date = @date
    UNION ALL
    SELECT l.product_id, -${milliExpr('l.quantity')}, -${milliExpr('l.line_total')}
      FROM "return" r JOIN return_line l ON l.return_id = r.return_id
      WHERE r.tenant_id = @tenantId AND r.business_date = @date
  ) GROUP BY product_id`;

/**
 * A product without family goes by its own name; a family id without a matching family shows as a
 * question mark.
 */
const COUNTED_UNDER = `SELECT p.family_id AS familyId,
    CASE WHEN p.family_id IS NULL THEN p.name_fr ELSE coalesce(f.name_fr, '?') END AS nameFr
  FROM product p LEFT JOIN product_family f ON f.family_id = p.family_id WHERE p.product_id = ?`;

type Row = Omit<FamilySales, 'quantity' | 'total'> & Moved;

/** Sales less returns, the largest total first; a return counts on its own date. */
export function* salesByFamily(db: Db, period: Period): Sliced<FamilySales[]> {
  const scale = moneyScaleIn(db, period.tenantId);
  const rows = new Map<string, Row>();
  // Each product costs a query, hence the work in parts with a yield after each.
  for (const part of partsOf([...(yield* movedByProduct(db, period))])) {
    for (const [id, moved] of part) {
      // A product that is not found keeps its sales in the report, alone and with its id for a
      // name.
      const { familyId = null, nameFr = id } = db.get<Partial<Row>>(COUNTED_UNDER, id) ?? {};
      // The prefix keeps a product and a family with the same id apart.
      const key = familyId === null ? `product ${id}` : `family ${familyId}`;
      const known = rows.get(key);
      // Each product comes up once here, however many days it sold on, so adding one counts
      // products.
      const variants = (known?.variants ?? 0) + 1;
      const productId = familyId === null ? id : null;
      rows.set(key, { familyId, productId, nameFr, variants, ...together(known, moved) });
    }
    yield;
  }
  const sorted = yield* sortSliced([...rows.values()], largestFirst);
  // A total of 12500 thousandths becomes 12.500 and then 12.50 at two decimals. `BigInt` throws on
  // a fraction, so the sums must be whole.
  return sorted.map(({ quantityMilli, totalMilli, variants, ...names }) => ({
    ...names,
    quantity: milliToQuantity(quantityMilli),
    total: Fixed.fromUnits(BigInt(totalMilli), 3).rescale(scale).toString(),
    variants,
  }));
}

function* movedByProduct(db: Db, period: Period): Sliced<Map<string, Moved>> {
  const products = new Map<string, Moved>();
  for (const day of tradingDays(db, period)) {
    for (const moved of db.all<Moved & { productId: string }>(MOVED_ON_DAY, day)) {
      products.set(moved.productId, together(products.get(moved.productId), moved));
    }
    yield;
  }
  return products;
}

function together(before: Moved | undefined, more: Moved): Moved {
  return {
    quantityMilli: (before?.quantityMilli ?? 0) + more.quantityMilli,
    totalMilli: (before?.totalMilli ?? 0) + more.totalMilli,
  };
}

/**
 * Where returns outweigh sales the total is negative, and the row sinks to the end.
 */
function largestFirst(a: Row, b: Row): number {
  return b.totalMilli - a.totalMilli || compareCodes(a.nameFr, b.nameFr);
}
