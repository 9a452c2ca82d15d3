import { partsOf } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import type { ShopDay } from '../active-days.ts';

/** Stored data that a report passed over. */
export interface Skipped {
  /** Lines whose options cannot be read. */
  malformedModifiers: number;
  malformedCombos: number;
  /** Lines of an order whose station cannot be found. */
  unattributedLines: number;
  /** Tickets whose changes cannot be read, and removals whose value cannot be estimated. */
  malformedTickets: number;
  /** Durations that come out negative. */
  clockAnomalies: number;
}

export function nothingSkipped(): Skipped {
  return {
    malformedModifiers: 0,
    malformedCombos: 0,
    unattributedLines: 0,
    malformedTickets: 0,
    clockAnomalies: 0,
  };
}

/** What the sections of one report share. */
export interface Reading {
  db: Db;
  tenantId: string;
  timeZone: string;
  skipped: Skipped;
}

// What a day's sales and returns are read as.

export interface SaleRow {
  orderId: string | null;
  mode: string | null;
  postedAt: string;
  offsetMinutes: number | null;
  subtotal: string;
  tax: string;
  total: string;
}

/** A line as it was sold. A returned one has its own quantity and total. */
export interface LineRow {
  orderId: string | null;
  cafeLineId: string | null;
  productId: string;
  nameFr: string | null;
  nameAr: string | null;
  quantity: string;
  total: string;
  /** Not null when the price was forced. */
  overrideReason: string | null;
  modifiersJson: string | null;
  comboJson: string | null;
}

export interface SoldLineRow extends LineRow {
  saleId: string;
  postedAt: string;
}

export interface ReturnRow {
  /** This and the mode are those of the sale. */
  orderId: string | null;
  mode: string | null;
  refundTotal: string;
  reasonCode: string;
}

interface ReturnedLineRow extends LineRow {
  subtotal: string;
  tax: string;
}

interface SalesWithLines {
  sales: SaleRow[];
  lines: SoldLineRow[];
}

export interface DayReturns {
  returns: ReturnRow[];
  lines: ReturnedLineRow[];
}

const AS_SOLD = `s.cafe_order_id AS orderId, l.cafe_line_id AS cafeLineId, l.name_fr AS nameFr, l.name_ar AS nameAr,
    l.override_reason AS overrideReason, l.modifiers_json AS modifiersJson, l.combo_json AS comboJson`;

const SALES_PER_SLICE = 100;

const SALES_OF_DAY = 'SELECT rowid FROM sale WHERE tenant_id = @tenantId AND business_date = @date';

/** Some sales of one day, for a query that reads from `PICKED_SALES`. */
type PickedSales = Readonly<{ sales: string }>;

export const PICKED_SALES = 'json_each(@sales) picked CROSS JOIN sale s ON s.rowid = picked.value';

/** A busy day is too much for one slice. A sale never changes, so its parts agree however late each is read. */
export function salesInParts(db: Db, day: ShopDay): PickedSales[] {
  const positions = db.all<{ rowid: number }>(SALES_OF_DAY, day).map(({ rowid }) => rowid);
  return Array.from(partsOf(positions, SALES_PER_SLICE), (part) => ({ sales: JSON.stringify(part) }));
}

const SALE_FIGURES = 's.cafe_order_id AS orderId, s.subtotal, s.tax_total AS tax, s.total';

const SALES = `SELECT ${SALE_FIGURES}, s.order_mode AS mode, s.posted_at AS postedAt,
    s.utc_offset_minutes AS offsetMinutes
  FROM ${PICKED_SALES}`;

const SOLD_LINES = `SELECT s.sale_id AS saleId, s.posted_at AS postedAt, l.product_id AS productId, l.quantity,
    l.line_total AS total, ${AS_SOLD}
  FROM ${PICKED_SALES} CROSS JOIN sale_line l ON l.sale_id = s.sale_id`;

export function salesWithLines(db: Db, picked: PickedSales): SalesWithLines {
  return { sales: db.all(SALES, picked), lines: db.all(SOLD_LINES, picked) };
}

// A day that is only compared with needs less: the totals of its sales, and how many items its orders had.

export type SaleFigures = Pick<SaleRow, 'orderId' | 'subtotal' | 'tax' | 'total'>;

export interface ItemRow
  extends Pick<SoldLineRow, 'saleId' | 'orderId' | 'productId' | 'quantity' | 'comboJson'> {
  /** How many lines the row stands for, if not for one. */
  times?: number;
}

const FIGURES = `SELECT ${SALE_FIGURES} FROM sale s WHERE s.tenant_id = @tenantId AND s.business_date = @date`;

// The lines of formules stay apart and in their order: the first of a serving counts for all of them.
const ORDERED_ITEMS = `SELECT s.sale_id AS saleId, s.cafe_order_id AS orderId, l.product_id AS productId, l.quantity,
    l.combo_json AS comboJson, count(*) AS times
  FROM sale s CROSS JOIN sale_line l ON l.sale_id = s.sale_id
  WHERE s.tenant_id = @tenantId AND s.business_date = @date AND +s.cafe_order_id IS NOT NULL
  GROUP BY l.product_id, l.quantity, iif(l.combo_json IS NULL, NULL, l.rowid) ORDER BY min(l.rowid)`;

export function comparedSalesOfDay(db: Db, day: ShopDay): { sales: SaleFigures[]; items: ItemRow[] } {
  return { sales: db.all(FIGURES, day), items: db.all(ORDERED_ITEMS, day) };
}

// A return finds its sale by the id alone: the copy of another till's sale stands under another tenant key.

const RETURNS = `SELECT s.cafe_order_id AS orderId, s.order_mode AS mode, r.refund_total AS refundTotal,
    coalesce(c.reason_code, 'unspecified') AS reasonCode
  FROM "return" r
    LEFT JOIN sale s ON s.sale_id = r.original_sale_id
    LEFT JOIN return_reason c ON c.return_id = r.return_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date`;

const RETURNED_LINES = `SELECT back.product_id AS productId, back.quantity, back.line_subtotal AS subtotal,
    back.tax_amount AS tax, back.line_total AS total, ${AS_SOLD}
  FROM "return" r CROSS JOIN return_line back ON back.return_id = r.return_id
    LEFT JOIN sale s ON s.sale_id = r.original_sale_id
    LEFT JOIN sale_line l ON l.line_id = back.original_line_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date`;

export function returnsOfDay(db: Db, day: ShopDay): DayReturns {
  return { returns: db.all(RETURNS, day), lines: db.all(RETURNED_LINES, day) };
}
