import type { HeldCourse, VoidReason } from '@kavru/domain/cafe/table-service';
import {
  createKitchenTickets,
  writeCourseTickets,
  writeStationTickets,
} from '../kitchen/tickets/station-tickets.ts';
import { revisionForKitchen } from '../kitchen/tickets/write-ticket.ts';
import type { CafeOrder, OrderRevision } from '../order-book/order-records.ts';
import type { NewRevision } from '../order-book/order-writes.ts';
import type { Db } from '../store/db.ts';

/**
 * Writes the tickets of a revision, inside the transaction that writes it. On a table's check the courses are fired
 * before: its tickets say which are held.
 */
export function tellKitchen(
  db: Db,
  order: CafeOrder,
  written: NewRevision,
  voidReason?: VoidReason | null,
): void {
  const write = revisionForKitchen(db, order, written, { now: written.createdAt, voidReason });
  if (written.revision === 1) createKitchenTickets(db, write);
  else writeStationTickets(db, { ...write, cancel: written.kind === 'cancelled' });
}

/** Puts the dishes of courses that start before the cooks, where the tickets of the check do not have them. */
export function callCourses(
  db: Db,
  order: CafeOrder,
  current: OrderRevision | NewRevision,
  courses: readonly HeldCourse[],
  now: string,
): void {
  // Since its last revision the check may have moved to another table.
  const { label } = order;
  if (courses.length > 0)
    writeCourseTickets(db, revisionForKitchen(db, order, { ...current, label }, { now }), courses);
}
