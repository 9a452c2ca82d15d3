import type { Db } from '../../store/db.ts';
import { goesToScreen, isDelivered, type KitchenTicket } from './ticket-record.ts';

// The print queue belongs to the till's server. These two questions to its table must be settled in the same
// transaction as a change of the ticket.

const JOB_AT_PRINTER = `SELECT 1 FROM print_queue WHERE document_kind = 'kitchen_ticket' AND document_id = ?
  AND (reached_printer = 1 OR status IN ('printing', 'printed'))`;
const CANCEL_JOBS = `UPDATE print_queue SET status = 'cancelled', cancel_reason = ?
  WHERE document_kind = 'kitchen_ticket' AND document_id = ? AND +status IN ('queued', 'failed')`;

/** Also true of a failed ticket whose printer took the connection: the kitchen may have enough to cook from. */
export function ticketMayHaveReached(db: Db, ticket: KitchenTicket): boolean {
  if (ticket.delivery === 'superseded') return false;
  if (isDelivered(ticket.delivery) || ticket.acknowledgedAt || ticket.readyAt) return true;
  if (goesToScreen(ticket.route) && ticket.screenServedAt) return true;
  return db.get(JOB_AT_PRINTER, ticket.ticketId) !== undefined;
}

/** Cancels the print jobs of a ticket that wait or have failed, and gives how many there were. */
export function cancelTicketJobs(db: Db, ticketId: string, reason: string): number {
  return db.run(CANCEL_JOBS, reason, ticketId).changes;
}
