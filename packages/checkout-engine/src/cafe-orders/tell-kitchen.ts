import type { VoidReason } from '@kavru/domain/cafe/table-service';
import { createKitchenTickets, writeStationTickets } from '../kitchen/tickets/station-tickets.ts';
import type { CafeOrder } from '../order-book/order-records.ts';
import type { NewRevision } from '../order-book/order-writes.ts';
import type { Db } from '../store/db.ts';
import { checkTicketContext } from '../tables/course-fires.ts';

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
  const { tenantId, orderId, revision, lines, mode, label, createdAt: now } = written;
  const { tableId, covers = null, serverStaffId = null } = order;
  const restaurant = tableId
    ? checkTicketContext(db, { orderId, tableLabel: label, covers, serverStaffId, lines, voidReason })
    : null;
  const write = { tenantId, orderId, revision, lines, mode, label, now, restaurant };
  if (revision === 1) createKitchenTickets(db, write);
  else writeStationTickets(db, { ...write, cancel: written.kind === 'cancelled' });
}
