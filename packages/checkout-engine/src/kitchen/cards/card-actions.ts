import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { SEEN_TICKETS_MAX } from '@kavru/domain/input-limits';
import { isTextList, isWholeNumber, membersOf } from '@kavru/domain/json-values';
import type { EngineContext } from '../../context-types.ts';
import { deviceAtEpoch } from '../../devices/identity.ts';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import type { Db } from '../../store/db.ts';
import { type SynchronousChange, withTransaction } from '../../store/transaction.ts';
import { enqueueReadyNotificationInTx } from '../counter/notices.ts';
import { KitchenTicketStateError } from '../errors.ts';
import { requireKdsEnabled } from '../routing/screen-settings.ts';
import {
  KdsCardCancelledError,
  KdsCardChangedError,
  KdsCardNotReadyError,
  KdsTicketNotFoundError,
} from '../screens/errors.ts';
import {
  type ActiveScreen,
  kitchenScreenRow,
  type ScreenRef,
  screenRefOf,
} from '../screens/screen-access.ts';
import { instantAfterCalls } from '../tickets/left-to-make.ts';
import { goesToScreen, type KitchenTicketRow, liveTicketsOf } from '../tickets/ticket-record.ts';
import { instantAt } from '../till-action.ts';
import {
  type CardEntry,
  type CardGuard,
  cardEntryOf,
  cardKey,
  type KitchenCard,
  loadCards,
  sortCards,
} from './kitchen-cards.ts';

const RECALL_WINDOW_MS = 60 * 60_000;
const KDS_EVENT_RETENTION_MS = 90 * 86_400_000;

export interface ScreenWrite {
  screen: ScreenRef;
  /** Those of this till. */
  deviceId: string;
  deviceEpoch: string;
  ip?: string | null | undefined;
  now?: number | undefined;
}

export interface CardAction extends ScreenWrite {
  orderId: string;
  station: string;
  /** The card's, as the screen sent it. */
  guard: unknown;
}

/** A kitchen screen at work, inside its transaction. */
interface Acting extends ActiveScreen {
  db: Db;
  ip: string | null;
  now: string;
}

function screenWrite<Result>(
  { db }: EngineContext,
  request: ScreenWrite,
  act: (acting: Acting) => ReturnType<SynchronousChange<Result>>,
): Result {
  const ref = screenRefOf(request.screen);
  deviceAtEpoch(db, request.deviceId, ref.tenantId, request.deviceEpoch);
  return withTransaction<Result>(db, () => {
    requireKdsEnabled(db, ref.tenantId);
    return act({ ...kitchenScreenRow(db, ref), db, ip: request.ip ?? null, now: instantAt(request.now) });
  });
}

/** The screen has these tickets in view. */
export function kdsMarkSeen(
  ctx: EngineContext,
  params: ScreenWrite & { ticketIds: readonly string[] },
): { cards: KitchenCard[] } {
  const { ticketIds } = params;
  if (!isTextList(ticketIds) || !isWholeNumber(ticketIds.length, 1, SEEN_TICKETS_MAX)) {
    throw new RangeError(`ticketIds must be a list of 1 to ${SEEN_TICKETS_MAX} ticket ids`);
  }
  return screenWrite(ctx, params, (acting) => {
    const tickets = [...new Set(ticketIds)].map((ticketId) => ticketInScope(acting, ticketId));
    for (const ticket of tickets) {
      if (ticket.delivery !== 'superseded' && stampSeen(acting, ticket)) record(acting, 'seen', ticket);
    }
    const keys = new Set(tickets.map((ticket) => cardKey(ticket.order_id, ticket.station)));
    const entries = loadCards(
      acting.db,
      acting.tenantId,
      tickets.map((ticket) => ticket.order_id),
      acting.stations,
    );
    return { cards: sortCards([...keys].map((key) => entries.get(key)!.card)) };
  });
}

/** « Reçu », for this ticket and those before it: a later one has not been read yet. */
export function kdsAcknowledge(
  ctx: EngineContext,
  params: ScreenWrite & { ticketId: string },
): { card: KitchenCard } {
  return screenWrite(ctx, params, (acting) => {
    const ticket = ticketInScope(acting, params.ticketId);
    const { order_id: orderId, station, revision } = ticket;
    if (ticket.delivery === 'superseded')
      throw new KitchenTicketStateError(ticket.ticket_id, ticket.delivery);
    const live = liveTicketsOf(acting.db, acting.tenantId, [orderId]).get(orderId)?.get(station) ?? [];
    acknowledgeRows(
      acting,
      live.filter((row) => goesToScreen(row.route) && row.revision <= revision),
    );
    return reloaded(acting, ticket);
  });
}

const MARK_READY = 'UPDATE kitchen_ticket SET ready_at = ?, ready_by_screen_id = ? WHERE ticket_id = ?';

/** « Prêt ». Pressed again, it changes nothing. */
export function kdsMarkReady(ctx: EngineContext, params: CardAction): { card: KitchenCard } {
  const guard = guardOf(params.guard);
  return screenWrite(ctx, params, (acting) => {
    const { card, latest, live } = actionCard(acting, params);
    if (latest.kind === 'cancelled') throw new KdsCardCancelledError(card.orderId, card.station);
    assertUnchanged(card, guard);
    if (latest.ready_at !== null) return { card };

    acknowledgeRows(acting, live);
    const readyAt = instantAfterCalls(acting.db, card.orderId, acting.now);
    acting.db.run(MARK_READY, readyAt, acting.screenId, latest.ticket_id);
    record(acting, 'ready', latest);
    enqueueReadyNotificationInTx(acting.db, acting.tenantId, card.orderId, acting.now);
    return reloaded(acting, latest);
  });
}

const RECALL =
  'UPDATE kitchen_ticket SET ready_at = NULL, recalled_at = ?, recall_count = recall_count + 1 WHERE ticket_id = ?';

/** « Rappeler »: the card was not ready after all. */
export function kdsRecall(ctx: EngineContext, params: CardAction): { card: KitchenCard } {
  const guard = guardOf(params.guard);
  return screenWrite(ctx, params, (acting) => {
    const { card, latest } = actionCard(acting, params);
    if (latest.ready_at === null || Date.parse(acting.now) - Date.parse(latest.ready_at) > RECALL_WINDOW_MS) {
      throw new KdsCardNotReadyError(card.orderId, card.station);
    }
    assertUnchanged(card, guard);
    acting.db.run(RECALL, acting.now, latest.ticket_id);
    record(acting, 'recall', latest);
    return reloaded(acting, latest);
  });
}

function guardOf(guard: unknown): CardGuard {
  const { ticketId, recallCount } = membersOf(guard);
  if (typeof ticketId === 'string' && isWholeNumber(recallCount, 0, Number.POSITIVE_INFINITY))
    return { ticketId, recallCount };
  throw new RangeError('guard must be { ticketId, recallCount }');
}

function assertUnchanged(card: KitchenCard, { ticketId, recallCount }: CardGuard): void {
  if (card.guard?.ticketId !== ticketId || card.guard.recallCount !== recallCount)
    throw new KdsCardChangedError(card);
}

function actionCard(
  { db, tenantId, stations }: Acting,
  { orderId, station }: CardAction,
): CardEntry & { latest: KitchenTicketRow } {
  const entry =
    typeof orderId === 'string' && stations.includes(station)
      ? cardEntryOf(db, tenantId, orderId, station)
      : null;
  if (!entry?.latest) throw new KdsTicketNotFoundError();
  return { ...entry, latest: entry.latest };
}

function reloaded({ db, tenantId }: Acting, ticket: KitchenTicketRow): { card: KitchenCard } {
  return { card: cardEntryOf(db, tenantId, ticket.order_id, ticket.station)!.card };
}

const SELECT_TICKET = 'SELECT * FROM kitchen_ticket WHERE ticket_id = ? AND tenant_id = ?';

function ticketInScope({ db, tenantId, stations }: Acting, ticketId: unknown): KitchenTicketRow {
  const ticket = typeof ticketId === 'string' && db.get<KitchenTicketRow>(SELECT_TICKET, ticketId, tenantId);
  if (ticket && goesToScreen(ticket.route) && stations.includes(ticket.station)) return ticket;
  throw new KdsTicketNotFoundError();
}

const DELIVER = `UPDATE kitchen_ticket SET delivery = 'shown', delivered_via = 'kds',
  first_sent_at = coalesce(first_sent_at, ?) WHERE ticket_id = ?`;
const STAMP_SEEN = `UPDATE kitchen_ticket SET screen_seen_by = iif(screen_seen_at IS NULL, @screenId, screen_seen_by),
  screen_seen_at = coalesce(screen_seen_at, @now), screen_served_at = coalesce(screen_served_at, @now)
  WHERE ticket_id = @ticketId`;

/** True when that changed the ticket. One that goes to "both" is delivered by its printer alone. */
function stampSeen({ db, screenId, now }: Acting, ticket: KitchenTicketRow): boolean {
  const delivers =
    ticket.route === 'screen' && (ticket.delivery === 'pending' || ticket.delivery === 'failed');
  const isFirst = ticket.screen_seen_at === null || ticket.screen_served_at === null;
  if (delivers) db.run(DELIVER, now, ticket.ticket_id);
  if (isFirst) db.run(STAMP_SEEN, { screenId, now, ticketId: ticket.ticket_id });
  return delivers || isFirst;
}

const ACKNOWLEDGE = `UPDATE kitchen_ticket SET acknowledged_at = ?, ack_source = 'kds', ack_screen_id = ? WHERE ticket_id = ?`;
const CANCEL_UNPRINTED = `UPDATE print_queue SET status = 'cancelled', cancel_reason = 'kds_acknowledged'
  WHERE document_kind = 'kitchen_ticket' AND document_id = ? AND +status IN ('queued', 'failed') AND reached_printer = 0`;

function acknowledgeRows(acting: Acting, live: readonly KitchenTicketRow[]): void {
  const { db, now, screenId } = acting;
  for (const ticket of live.filter((row) => row.acknowledged_at === null)) {
    stampSeen(acting, ticket);
    db.run(ACKNOWLEDGE, now, screenId, ticket.ticket_id);
    record(acting, 'ack', ticket);
    // The paper that was to stand in for the screen would have the dish cooked twice.
    if (ticket.route === 'screen' && ticket.fallback_at !== null) db.run(CANCEL_UNPRINTED, ticket.ticket_id);
  }
}

const STAMP_CHANGE = 'UPDATE kitchen_ticket SET change_seq = ? WHERE ticket_id = ?';
const INSERT_EVENT = `INSERT INTO kds_event (event_id, tenant_id, screen_id, action, ticket_id, order_id, station, ip, at)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`;

/** Ends every change of a ticket: the other screens and tills learn of it, and the screens' own log keeps it. */
function record(acting: Acting, action: 'seen' | 'ack' | 'ready' | 'recall', ticket: KitchenTicketRow): void {
  const { db, tenantId, screenId, ip, now } = acting;
  db.run(STAMP_CHANGE, nextChangeSeq(db, tenantId), ticket.ticket_id);
  db.run(
    INSERT_EVENT,
    newJournalId(),
    tenantId,
    screenId,
    action,
    ticket.ticket_id,
    ticket.order_id,
    ticket.station,
    ip,
    now,
  );
}

const PURGE_EVENTS = 'DELETE FROM kds_event WHERE tenant_id = ? AND at < ?';

export function purgeKdsEvents(
  db: Db,
  { tenantId, now = Date.now() }: { tenantId: string; now?: number | undefined },
): number {
  return db.run(PURGE_EVENTS, tenantId, instantAt(now - KDS_EVENT_RETENTION_MS)).changes;
}
