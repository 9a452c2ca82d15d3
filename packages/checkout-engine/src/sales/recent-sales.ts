import { listLimit } from '../input-rules.ts';
import type { Db } from '../store/db.ts';

const DEFAULT_SALES = 50;
const MAX_SALES = 500;
/** With fewer characters too many ids would begin alike. */
const MIN_ID_CHARACTERS = 6;
/** Sorts behind every text that goes on after the prefix. */
const LAST_CHARACTER = '\u{10ffff}';
const TICKET_NUMBER = /^[tT]?-?0*([0-9]{1,9})$/;

export interface SaleSummary {
  saleId: string;
  receiptNumber: string | null;
  businessDate: string;
  postedAt: string;
  staffId: string;
  total: string;
  receivableAmount: string;
  customerId: string | null;
  lineCount: number;
}

export interface ListRecentSales {
  /** 1 to 500. */
  limit?: number | undefined;
  /** The beginning of a sale's id, or the number of its ticket as people say it: "42", "T-42". */
  search?: string | undefined;
  /** Only without a search. */
  businessDate?: string | undefined;
}

const SUMMARIES = `SELECT s.sale_id AS saleId, s.receipt_number AS receiptNumber, s.business_date AS businessDate,
    s.posted_at AS postedAt, s.staff_id AS staffId, s.total, s.receivable_amount AS receivableAmount,
    s.customer_id AS customerId, (SELECT count(*) FROM sale_line l WHERE l.sale_id = s.sale_id) AS lineCount
  FROM sale s`;
const NEWEST = `${SUMMARIES} WHERE s.tenant_id = ? ORDER BY s.posted_at DESC, s.rowid DESC LIMIT ?`;
const NEWEST_OF_DAY = `${SUMMARIES} WHERE s.tenant_id = ? AND s.business_date = ?
  ORDER BY s.posted_at DESC, s.rowid DESC LIMIT ?`;

/** Newest first. */
export function listRecentSales(db: Db, tenantId: string, options: ListRecentSales = {}): SaleSummary[] {
  const limit = listLimit(options.limit, DEFAULT_SALES, MAX_SALES);
  const search = options.search?.trim();
  if (search) return findSales(db, tenantId, search, limit);
  const { businessDate } = options;
  return businessDate === undefined
    ? db.all<SaleSummary>(NEWEST, tenantId, limit)
    : db.all<SaleSummary>(NEWEST_OF_DAY, tenantId, businessDate, limit);
}

// The few sales that fit are looked up first. The plus signs keep the database from walking through all sales of the
// shop in the order of time instead.
const FOUND = `${SUMMARIES} WHERE s.sale_id IN (
    SELECT sale_id FROM sale WHERE sale_id >= @lower AND sale_id < @lowerEnd
    UNION SELECT sale_id FROM sale WHERE sale_id >= @upper AND sale_id < @upperEnd
    UNION SELECT sale_id FROM sale WHERE tenant_id = @tenantId AND receipt_number = @ticket)
  AND +s.tenant_id = @tenantId ORDER BY +s.posted_at DESC, s.rowid DESC LIMIT @limit`;

function findSales(db: Db, tenantId: string, search: string, limit: number): SaleSummary[] {
  const byId = search.length >= MIN_ID_CHARACTERS;
  const digits = TICKET_NUMBER.exec(search)?.[1];
  if (!byId && digits === undefined) return [];
  const lower = byId ? search.toLowerCase() : null;
  const upper = byId ? search.toUpperCase() : null;
  return db.all<SaleSummary>(FOUND, {
    tenantId,
    lower,
    lowerEnd: lower && lower + LAST_CHARACTER,
    upper,
    upperEnd: upper && upper + LAST_CHARACTER,
    ticket: digits === undefined ? null : `T-${digits.padStart(6, '0')}`,
    limit,
  });
}
