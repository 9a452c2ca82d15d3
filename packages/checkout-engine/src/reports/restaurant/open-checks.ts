/*
 * Lists the table orders that are open at this moment, reading one row at a time and pausing after
 * each. The query takes each order at its current revision. The loop then adds what the stored row
 * lacks: the amount to pay now, the waiter's name and the minutes since seating. Sorting comes
 * last, once the whole list is there.
 */
import { compareCodes } from '@kavru/domain/text-order';
import { MINUTE_MS } from '@kavru/domain/time/spans';
import { cafePayable } from '../../cafe-orders/payable.ts';
import type { Sliced } from '../../slices.ts';
import { moneyOf } from '../cafe/figures.ts';
import type { Reading } from './voids-and-comps.ts';

export interface OpenCheckRow {
  orderId: string;
  orderNumber: number;
  tableLabel: string | null;
  waiterStaffId: string | null;
  waiterName: string | null;
  covers: number | null;
  /** What paying it would charge now. */
  total: string;
  seatedAt: string | null;
  minutes: number;
}

const OPEN_CHECKS = `SELECT o.order_id AS orderId, o.order_number AS orderNumber, o.label AS tableLabel,
    o.server_staff_id AS waiterStaffId, o.covers, r.total, o.seated_at AS seatedAt, o.created_at AS createdAt
  FROM cafe_order o
    CROSS JOIN cafe_order_revision r ON r.order_id = o.order_id AND r.revision = o.current_revision
  WHERE o.tenant_id = ? AND o.status = 'open' AND o.table_id IS NOT NULL AND +o.replica_of IS NULL`;

type StoredCheck = Omit<OpenCheckRow, 'waiterName' | 'minutes'> & { createdAt: string };

/** The checks that this till holds now, whatever the period; who sat down first comes first. */
export function* openChecks({ db, nameOf }: Reading, tenantId: string): Sliced<OpenCheckRow[]> {
  const now = Date.now();
  const rows: OpenCheckRow[] = [];
  for (const { createdAt, ...check } of db.all<StoredCheck>(OPEN_CHECKS, tenantId)) {
    // An order without a seating time is timed from its creation. A start that lies ahead of the
    // clock gives a negative number, shown as 0, and so does a time that cannot be read.
    const minutes = Math.floor((now - Date.parse(check.seatedAt ?? createdAt)) / MINUTE_MS);
    rows.push({
      ...check,
      waiterName: nameOf(check.waiterStaffId),
      total: moneyOf(cafePayable(db, tenantId, check.orderId) ?? check.total).toString(),
      minutes: Number.isNaN(minutes) ? 0 : Math.max(0, minutes),
    });
    yield;
  }
  // A check without a seating time compares as empty text, so it comes before those that have one.
  // Equal times fall back on the order number.
  return rows.sort(
    (a, b) => compareCodes(a.seatedAt ?? '', b.seatedAt ?? '') || a.orderNumber - b.orderNumber,
  );
}
