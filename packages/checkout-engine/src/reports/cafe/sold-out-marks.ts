import { jsonOrNull, membersOf } from '@kavru/domain/json-values';
import { compareCodes, compareFrench } from '@kavru/domain/text-order';
import { businessDayBoundsUtc, localDateTimeIn } from '@kavru/domain/time/local-time';
import { tallyIn } from '../stored-figures.ts';
import type { ProductNames } from './product-names.ts';
import type { Reading } from './report-day.ts';

export interface SoldOutRow {
  businessDate: string;
  productId: string;
  nameFr: string;
  markedSoldOut: number;
  restored: number;
  /** "HH:MM" on the shop's wall; null when it was only put back on sale. */
  firstSoldOutLocal: string | null;
}

// The action stands in the text, or SQLite would not take the index that holds only these events.
const MARKS = `SELECT subject_id AS productId, detail, occurred_at AS at FROM audit_event
  WHERE tenant_id = ? AND action = 'cafe.product_sold_out' AND occurred_at >= ? AND occurred_at < ?
  ORDER BY occurred_at`;

interface MarkRow {
  productId: string;
  detail: string | null;
  at: string;
}

/** A mark counts for the business date that it names, which need not be the date of its clock. */
const MARGIN_MS = 24 * 60 * 60_000;

export function soldOutOfDay(reading: Reading, businessDate: string, names: ProductNames): SoldOutRow[] {
  const { db, tenantId, timeZone } = reading;
  const { start, end } = businessDayBoundsUtc(timeZone, businessDate);
  const moved = (instant: string, ms: number) => new Date(Date.parse(instant) + ms).toISOString();
  const rows = new Map<string, SoldOutRow>();

  for (const mark of db.all<MarkRow>(MARKS, tenantId, moved(start, -MARGIN_MS), moved(end, MARGIN_MS))) {
    const { productId } = mark;
    const detail = membersOf(jsonOrNull(mark.detail));
    if (detail.businessDate !== businessDate || typeof detail.soldOut !== 'boolean') continue;
    const row = tallyIn(rows, productId, () => ({
      businessDate,
      productId,
      nameFr: names.nameOf(productId).nameFr,
      markedSoldOut: 0,
      restored: 0,
      firstSoldOutLocal: null,
    }));
    row[detail.soldOut ? 'markedSoldOut' : 'restored'] += 1;
    if (detail.soldOut) row.firstSoldOutLocal ??= wallTime(timeZone, mark.at);
  }
  return [...rows.values()].sort(
    (a, b) => compareFrench(a.nameFr, b.nameFr) || compareCodes(a.productId, b.productId),
  );
}

function wallTime(timeZone: string, at: string): string | null {
  const instant = Date.parse(at);
  return Number.isNaN(instant) ? null : localDateTimeIn(timeZone, instant).slice(-'HH:MM'.length);
}
