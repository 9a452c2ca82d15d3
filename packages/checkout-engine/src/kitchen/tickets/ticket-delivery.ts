import type { EngineContext, TillRequest } from '../../context-types.ts';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import { loadOrder } from '../../order-book/order-records.ts';
import { assertHeldHere } from '../../order-book/order-rules.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { KitchenTicketStateError } from '../errors.ts';
import { markFallbackRows } from '../routing/paper-fallback.ts';
import { authorOf, instantAt } from '../till-action.ts';
import { cancelTicketJobs } from './ticket-jobs.ts';
import { findTicket, isUndelivered, type KitchenTicket, loadTicket } from './ticket-record.ts';

/** How a print job of a ticket ended. `fallbackOf` is set when it came out on the receipt printer. */
export type DeliveryOutcome =
  | { status: 'printed'; fallbackOf?: string | null | undefined; at?: string | undefined }
  | { status: 'failed'; error?: string | null | undefined; at?: string | undefined };

export interface ResolveTicket extends TillRequest {
  ticketId: string;
  at?: number | undefined;
}

const WAITING = "delivery IN ('pending', 'failed')";
const RECORD_PRINTED = `UPDATE kitchen_ticket
  SET delivery = iif(${WAITING}, 'sent', delivery), delivered_via = iif(${WAITING}, @via, delivered_via),
    first_sent_at = coalesce(first_sent_at, @at), last_attempt_at = @at, print_count = print_count + 1,
    change_seq = @changeSeq
  WHERE ticket_id = @ticketId`;
const RECORD_FAILED = `UPDATE kitchen_ticket
  SET delivery = iif(${WAITING}, 'failed', delivery), last_attempt_at = @at, last_error = @error, change_seq = @changeSeq
  WHERE ticket_id = @ticketId`;
const RESOLVE = `UPDATE kitchen_ticket
  SET delivery = ?, delivered_via = ?, first_sent_at = coalesce(first_sent_at, ?), change_seq = ? WHERE ticket_id = ?`;

const RESOLUTIONS = {
  confirm: { delivery: 'sent', via: 'staff', cancelReason: 'user', action: 'cafe.ticket_confirmed' },
  show: { delivery: 'shown', via: 'screen', cancelReason: 'shown_on_screen', action: 'cafe.ticket_shown' },
} as const;

/** Runs inside the transaction that changes the print job. A delivered ticket only counts the outcome. */
export function recordKitchenTicketDelivery(
  db: Db,
  ticketId: string,
  outcome: DeliveryOutcome,
): KitchenTicket | null {
  const ticket = findTicket(db, ticketId);
  if (!ticket) return null;
  const { status, at = instantAt() } = outcome;
  const stamp = { ticketId, at, changeSeq: nextChangeSeq(db, ticket.tenantId) };
  if (status === 'printed') {
    db.run(RECORD_PRINTED, { ...stamp, via: outcome.fallbackOf ? 'receipt_printer' : 'printer' });
  } else if (status === 'failed') {
    db.run(RECORD_FAILED, { ...stamp, error: outcome.error ?? 'unknown' });
  } else {
    throw new RangeError(`unknown kitchen delivery outcome ${JSON.stringify(status)}`);
  }
  return findTicket(db, ticketId);
}

/** A ticket that a person at this till may act on: of an order held here, and not replaced by a later one. */
export function actionableKitchenTicket(db: Db, tenantId: string, ticketId: string): KitchenTicket {
  const ticket = loadTicket(db, tenantId, ticketId);
  assertHeldHere(db, tenantId, loadOrder(db, tenantId, ticket.orderId));
  if (ticket.delivery === 'superseded') throw new KitchenTicketStateError(ticketId, ticket.delivery);
  return ticket;
}

/** « Déjà reçu en cuisine »: somebody knows that the kitchen has it. */
export function confirmKitchenTicket(ctx: EngineContext, params: ResolveTicket): KitchenTicket {
  return resolveTicket(ctx, params, 'confirm');
}

/** « Afficher »: the kitchen reads it from a screen. */
export function showKitchenTicket(ctx: EngineContext, params: ResolveTicket): KitchenTicket {
  return resolveTicket(ctx, params, 'show');
}

function resolveTicket(
  ctx: EngineContext,
  params: ResolveTicket,
  how: keyof typeof RESOLUTIONS,
): KitchenTicket {
  const { db } = ctx;
  const author = authorOf(ctx, params);
  const { tenantId, ticketId } = params;
  const { delivery, via, cancelReason, action } = RESOLUTIONS[how];
  const now = instantAt(params.at);

  return withTransaction(db, () => {
    const ticket = actionableKitchenTicket(db, tenantId, ticketId);
    // A person has taken it over: nothing sends it to paper by itself any more.
    markFallbackRows(db, tenantId, [ticketId], 'manual', now);
    if (isUndelivered(ticket)) {
      db.run(RESOLVE, delivery, via, now, nextChangeSeq(db, tenantId), ticketId);
      const jobsCancelled = cancelTicketJobs(db, ticketId, cancelReason);
      const { orderId, revision, station, delivery: previousDelivery } = ticket;
      const detail = { ticketId, orderId, revision, station, previousDelivery, jobsCancelled };
      ctx.audit({ ...author, action, subjectType: 'kitchen_ticket', subjectId: ticketId, detail });
    }
    return loadTicket(db, tenantId, ticketId);
  });
}
