import { type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { ensureCafeProductRow } from '../cafe-menu/product-settings.ts';
import { productExists } from '../catalogue/product-record.ts';
import { CLOCK_SKEW_MS } from '../change-instants.ts';
import { instantAt } from '../kitchen/till-action.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { isDate, isId, isInstant, isPrefix } from './replica-format.ts';

// What has run out at one till has run out at all. The last word counts.

const ENTRIES_SENT_MAX = 500;
const ENTRIES_READ_MAX = 1000;
/** Longer than a business day, which is all that a mark lasts. */
const MARKS_TRAVEL_MS = 36 * 60 * 60_000;

export interface SoldOutEntry {
  kind: 'product' | 'option';
  id: string;
  /** Null: it is to be had again. */
  businessDate: string | null;
  changedAt: string;
  /** The prefix of the till that said so. */
  by: string | null;
}

const marksIn = (kind: string, table: string, key: string) => ({
  changed: `SELECT '${kind}' AS kind, ${key} AS id, sold_out_business_date AS businessDate,
      sold_out_changed_at AS changedAt, sold_out_changed_by AS "by"
    FROM ${table} WHERE tenant_id = @tenantId AND sold_out_changed_at BETWEEN @since AND @ahead`,
  select: `SELECT sold_out_changed_at AS at, sold_out_changed_by AS "by" FROM ${table}
    WHERE tenant_id = ? AND ${key} = ?`,
  update: `UPDATE ${table} SET sold_out_business_date = @businessDate, sold_out_by_staff_id = NULL,
    sold_out_changed_at = @changedAt, sold_out_changed_by = @by WHERE ${key} = @id`,
});
const MARKS = {
  product: marksIn('product', 'cafe_product', 'product_id'),
  option: marksIn('option', 'modifier_option', 'option_id'),
};
const CHANGED_MARKS = `${MARKS.product.changed} UNION ALL ${MARKS.option.changed}
  ORDER BY changedAt LIMIT ${ENTRIES_SENT_MAX}`;

/** Oldest first. */
function soldOutEntries(db: Db, tenantId: string, since: string, now = Date.now()): SoldOutEntry[] {
  return db.all<SoldOutEntry>(CHANGED_MARKS, { tenantId, since, ahead: instantAt(now + CLOCK_SKEW_MS) });
}

/** What goes with every round. */
export function recentSoldOut(db: Db, tenantId: string, now: number): SoldOutEntry[] {
  return soldOutEntries(db, tenantId, instantAt(now - MARKS_TRAVEL_MS), now);
}

interface Received {
  now?: number | undefined;
  /** The hub names the till that it paired, even as null, whatever the entries say. */
  senderPrefix?: string | null | undefined;
}

/** Gives how many marks changed. Unsound entries and unknown items are passed over. */
export function applySoldOut(db: Db, tenantId: string, entries: unknown, received: Received = {}): number {
  const { now = Date.now(), senderPrefix } = received;
  const ahead = instantAt(now + CLOCK_SKEW_MS);
  const marks = recordsIn(entries)
    .slice(0, ENTRIES_READ_MAX)
    .flatMap((entry) => validEntry(entry, senderPrefix) ?? [])
    .filter(({ changedAt }) => changedAt <= ahead);
  if (marks.length === 0) return 0;
  return withTransaction(db, () => marks.filter((mark) => applyMark(db, tenantId, mark, ahead)).length);
}

function validEntry(entry: JsonRecord, senderPrefix: Received['senderPrefix']): SoldOutEntry | null {
  const { kind, id, businessDate, changedAt } = entry;
  if ((kind !== 'product' && kind !== 'option') || !isId(id) || !isInstant(changedAt)) return null;
  if (businessDate !== null && !isDate(businessDate)) return null;
  const by = senderPrefix === undefined ? entry.by : senderPrefix;
  return { kind, id, businessDate, changedAt, by: isPrefix(by) ? by : null };
}

function applyMark(db: Db, tenantId: string, { kind, ...mark }: SoldOutEntry, ahead: string): boolean {
  if (kind === 'product') {
    if (!productExists(db, tenantId, mark.id)) return false;
    ensureCafeProductRow(db, tenantId, mark.id, mark.changedAt);
  }
  const current = db.get<Word>(MARKS[kind].select, tenantId, mark.id);
  if (!current || !winsOver({ at: mark.changedAt, by: mark.by }, current, ahead)) return false;
  db.run(MARKS[kind].update, mark);
  return true;
}

interface Word {
  at: string | null;
  by: string | null;
}

/** The later one; of two at the same instant, that of the till with the lower prefix. An echo never wins. */
function winsOver(incoming: Word & { at: string }, current: Word, ahead: string): boolean {
  // One that was given here while the clock was wrong would otherwise hold until that day comes.
  if (current.at === null || current.at > ahead) return true;
  if (incoming.at !== current.at) return incoming.at > current.at;
  return (incoming.by ?? 'T9') < (current.by ?? 'T9');
}
