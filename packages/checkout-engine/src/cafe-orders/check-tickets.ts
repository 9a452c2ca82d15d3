import { createKitchenTickets, writeStationTickets } from '../kitchen/tickets/station-tickets.ts';
import type { TicketContext } from '../kitchen/tickets/ticket-record.ts';
import { nextChangeSeq } from '../order-book/change-sequence.ts';
import type { CafeOrder, RevisionLine } from '../order-book/order-records.ts';
import type { NewRevision } from '../order-book/order-writes.ts';
import type { Db } from '../store/db.ts';
import { autoFireCourses, firedCourses, insertFire, lineCourse, presentCourses } from '../tables/courses.ts';
import { staffName } from '../tables/own-tables.ts';
import { type VoidReason, voidReasonText } from '../tables/void-reasons.ts';

// What the kitchen hears of a revision, inside the transaction that writes it.

/** On a table's check the courses are fired first: its tickets say which are held. */
export function tellKitchen(db: Db, order: CafeOrder, written: NewRevision, voidReason?: VoidReason | null): void {
  const { tenantId, orderId, revision, lines, mode, label, createdAt: now } = written;
  const restaurant = order.tableId ? checkTicketContext(db, order, lines, voidReason) : null;
  const write = { tenantId, orderId, revision, lines, mode, label, now, restaurant };
  if (revision === 1) createKitchenTickets(db, write);
  else writeStationTickets(db, { ...write, cancel: written.kind === 'cancelled' });
}

export function checkTicketContext(
  db: Db,
  check: CafeOrder,
  lines: readonly RevisionLine[],
  voidReason?: VoidReason | null,
): TicketContext {
  const fired: readonly number[] = firedCourses(db, check.orderId);
  return {
    header: {
      table: check.label ?? '',
      covers: check.covers ?? null,
      server: staffName(db, check.serverStaffId ?? null),
      held: presentCourses(lines).filter((course) => !fired.includes(course)),
      ...(voidReason && { voidReason: voidReasonText(voidReason) }),
    },
    courses: new Map(lines.map((line) => [line.input.cafeLineId, lineCourse(line)])),
  };
}

/**
 * Fires the courses of a check that need no claim, and gives them. A course that was held before this revision stays
 * held: on a check split off with its mains, a coffee ordered later must not start them.
 */
export function fireOnSend(
  db: Db,
  written: NewRevision,
  { deviceId, previous = [] }: { deviceId: string; previous?: readonly RevisionLine[] },
): number[] {
  const { tenantId, orderId, staffId, createdAt: at } = written;
  const fired = firedCourses(db, orderId);
  const held: readonly number[] = fired.length === 0 ? presentCourses(previous) : [];
  const courses = autoFireCourses(presentCourses(written.lines), fired).filter((course) => !held.includes(course));
  for (const course of courses) {
    insertFire(db, { tenantId, orderId, course, at, staffId, deviceId, changeSeq: nextChangeSeq(db, tenantId) });
  }
  return courses;
}
