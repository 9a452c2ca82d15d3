import { Fixed } from '@kavru/decimal/fixed';
import { milliToQuantity } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { milliExpr } from '../store/schema/stock.ts';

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
const SALES_BY_FAMILY = `SELECT p.family_id AS familyId,
    CASE WHEN p.family_id IS NULL THEN moved.product_id END AS productId,
    CASE WHEN p.family_id IS NULL THEN coalesce(p.name_fr, moved.product_id)
      ELSE coalesce(f.name_fr, '?') END AS nameFr,
    sum(moved.quantity) AS quantityMilli, sum(moved.total) AS totalMilli,
    count(DISTINCT moved.product_id) AS variants
  FROM (
    SELECT l.product_id, ${milliExpr('l.quantity')} AS quantity, ${milliExpr('l.line_total')} AS total
      FROM sale s JOIN sale_line l ON l.sale_id = s.sale_id
      WHERE s.tenant_id = @tenantId AND s.business_date BETWEEN @from AND @to
    UNION ALL
    SELECT l.product_id, -${milliExpr('l.quantity')}, -${milliExpr('l.line_total')}
      FROM "return" r JOIN return_line l ON l.return_id = r.return_id
      WHERE r.tenant_id = @tenantId AND r.business_date BETWEEN @from AND @to
  ) moved
  LEFT JOIN product p ON p.product_id = moved.product_id
  LEFT JOIN product_family f ON f.family_id = p.family_id
  GROUP BY familyId, productId ORDER BY totalMilli DESC, nameFr`;

type Row = Omit<FamilySales, 'quantity' | 'total'> & { quantityMilli: number; totalMilli: number };

/** Sales less returns between two business dates, both included; a return counts on its own date. */
export function salesByFamily(db: Db, p: { tenantId: string; from: string; to: string }): FamilySales[] {
  const scale = moneyScaleIn(db, p.tenantId);
  const { tenantId, from, to } = p;
  return db
    .all<Row>(SALES_BY_FAMILY, { tenantId, from, to })
    .map(({ familyId, productId, nameFr, quantityMilli, totalMilli, variants }) => ({
      familyId,
      productId,
      nameFr,
      quantity: milliToQuantity(quantityMilli),
      total: Fixed.fromUnits(BigInt(totalMilli), 3).rescale(scale).toString(),
      variants,
    }));
}
