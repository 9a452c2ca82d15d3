import { KDS_FALLBACK_REASONS, type KdsFallbackReason } from '@kavru/domain/cafe/kitchen-fallback';
import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { isTextList, isWholeNumber } from '@kavru/domain/json-values';
import type { EngineContext } from '../../context-types.ts';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import type { Db } from '../../store/db.ts';
import { findTicket, type KitchenTicket } from '../tickets/ticket-record.ts';
import { instantAt } from '../till-action.ts';

// A ticket that goes only to screens must still reach the kitchen when no screen shows it, or nobody reacts.

export interface FallbackCandidate
  extends Pick<
      KitchenTicket,
      'ticketId' | 'orderId' | 'station' | 'revision' | 'kind' | 'delivery' | 'createdAt' | 'changeSeq'
    >,
    Pick<KitchenTicket, 'screenServedAt' | 'screenSeenAt' | 'acknowledgedAt'> {
  /** The tickets of one order at one station make one card on a screen. */
  cardKey: string;
}

export interface MarkKitchenFallback {
  tenantId: string;
  ticketIds: readonly string[];
  reason: KdsFallbackReason;
  now?: number | undefined;
  /** Without it, the mark leaves no audit event. */
  audit?: { deviceId: string; destination: string } | undefined;
}

// The first conditions are those of the index of open screen tickets.
const SELECT_CANDIDATES = `SELECT t.ticket_id AS ticketId, t.order_id AS orderId, t.station,
    t.order_id || ':' || t.station AS cardKey, t.revision, t.kind, t.delivery, t.created_at AS createdAt,
    t.change_seq AS changeSeq, t.screen_served_at AS screenServedAt, t.screen_seen_at AS screenSeenAt,
    t.acknowledged_at AS acknowledgedAt
  FROM kitchen_ticket t CROSS JOIN cafe_order o ON o.order_id = t.order_id
  WHERE t.tenant_id = @tenantId AND t.route = 'screen' AND t.fallback_at IS NULL AND t.acknowledged_at IS NULL
    AND t.delivery <> 'superseded' AND t.created_at >= @since AND (NOT @heldOnly OR o.replica_of IS NULL)
    AND (+t.delivery IN ('pending', 'failed') OR (+t.delivery = 'shown' AND t.delivered_via = 'kds' AND NOT EXISTS (
      SELECT 1 FROM kitchen_ticket later
      WHERE later.order_id = t.order_id AND later.station = t.station AND later.revision > t.revision
        AND later.delivery <> 'superseded' AND coalesce(later.route, 'printer') IN ('printer', 'none'))))
  ORDER BY t.station <> 'cuisine', t.station <> 'bar', t.station, o.created_at, t.order_id, t.revision, t.rowid`;
const MARK =
  'UPDATE kitchen_ticket SET fallback_at = ?, fallback_reason = ?, change_seq = ? WHERE ticket_id = ?';
// The plus makes SQLite read the log from its end.
const LAST_EVENT = 'SELECT rowid AS id FROM kds_event WHERE +tenant_id = ? ORDER BY rowid DESC LIMIT 1';
const ACTIVE_STATIONS = `SELECT DISTINCT station FROM kds_event
  WHERE +tenant_id = ? AND rowid > ? AND rowid <= ? AND action IN ('ack', 'ready', 'recall')`;

/** The screen tickets that may still go to paper; with `heldOnly`, not those of other tills' orders. `since` is an instant. */
export function listScreenFallbackCandidates(
  db: Db,
  tenantId: string,
  { heldOnly = false, since = '' }: { heldOnly?: boolean | undefined; since?: string | undefined } = {},
): FallbackCandidate[] {
  return db.all<FallbackCandidate>(SELECT_CANDIDATES, { tenantId, since, heldOnly: Number(heldOnly) });
}

/** The candidates of the cards that these tickets belong to: a card goes to paper whole. */
export function expandKitchenFallbackCards(
  db: Db,
  { tenantId, ticketIds }: Pick<MarkKitchenFallback, 'tenantId' | 'ticketIds'>,
): string[] {
  assertTicketIds(ticketIds);
  const tickets = ticketIds.flatMap((ticketId) => findTicket(db, ticketId) ?? []);
  const cards = new Set(tickets.map(({ orderId, station }) => `${orderId}:${station}`));
  if (cards.size === 0) return [];
  return listScreenFallbackCandidates(db, tenantId)
    .filter(({ cardKey }) => cards.has(cardKey))
    .map(({ ticketId }) => ticketId);
}

/** Commits together with the caller's print jobs. Gives the tickets that it changed. */
export function markKitchenFallbackInTx(ctx: EngineContext, params: MarkKitchenFallback): KitchenTicket[] {
  const { tenantId, ticketIds, reason, audit } = params;
  if (!ctx.db.inTransaction)
    throw new Error("markKitchenFallbackInTx must run inside the caller's transaction");
  assertTicketIds(ticketIds);
  if (!KDS_FALLBACK_REASONS.includes(reason)) {
    const expected = KDS_FALLBACK_REASONS.join(', ');
    throw new RangeError(`unknown fallback reason ${JSON.stringify(reason)} (expected ${expected})`);
  }

  const marked = markFallbackRows(ctx.db, tenantId, ticketIds, reason, instantAt(params.now));
  if (!audit) return marked;
  for (const station of new Set(marked.map((ticket) => ticket.station))) {
    const ids = marked.filter((ticket) => ticket.station === station).map(({ ticketId }) => ticketId);
    ctx.audit({
      tenantId,
      deviceId: audit.deviceId,
      staffId: null,
      action: 'kds.fallback',
      subjectType: 'kitchen_ticket',
      subjectId: ids[0]!,
      detail: { station, reason, ticketIds: ids, destination: audit.destination },
    });
  }
  return marked;
}

/** Passes over what may not fall back, such as a ticket that was acknowledged since it was listed. */
export function markFallbackRows(
  db: Db,
  tenantId: string,
  ticketIds: readonly string[],
  reason: KdsFallbackReason,
  at: string,
): KitchenTicket[] {
  return ticketIds.flatMap((ticketId) => {
    const ticket = findTicket(db, ticketId);
    if (ticket?.tenantId !== tenantId || !mayFallBack(ticket)) return [];
    const changeSeq = nextChangeSeq(db, tenantId);
    db.run(MARK, at, reason, changeSeq, ticketId);
    return { ...ticket, changeSeq, fallbackAt: at, fallbackReason: reason };
  });
}

function mayFallBack({ route, fallbackAt, acknowledgedAt, delivery }: KitchenTicket): boolean {
  return route === 'screen' && fallbackAt === null && acknowledgedAt === null && delivery !== 'superseded';
}

function assertTicketIds(ticketIds: unknown): void {
  if (!isTextList(ticketIds)) throw new RangeError('ticketIds must be a list of ticket ids');
}

/** The stations at which a cook pressed something since an earlier call gave `afterRowid`; none for the first call. */
export function kdsStationActivity(
  db: Db,
  { tenantId, afterRowid }: { tenantId: string; afterRowid: number | null },
): { maxRowid: number; stations: string[] } {
  if (afterRowid !== null && !isWholeNumber(afterRowid, 0, Number.MAX_SAFE_INTEGER)) {
    throw new RangeError('afterRowid must be null or a non-negative integer');
  }
  const maxRowid = db.get<{ id: number }>(LAST_EVENT, tenantId)?.id ?? 0;
  const rows = db.all<{ station: string }>(ACTIVE_STATIONS, tenantId, afterRowid ?? maxRowid, maxRowid);
  return { maxRowid, stations: sortStationIds(rows.map(({ station }) => station)) };
}
