/*
 * Lets the till speak for a kitchen station that works from printed tickets. Each press settles
 * the author, then in one transaction finds the station's card, refuses it if it cannot be
 * pressed, writes the marks with an audit entry and reads the order's kitchen state back. Marking
 * ready also acknowledges, and may queue the customer's message, so all of it is kept or dropped
 * together.
 */
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import type { Author, EngineContext, TillRequest } from '../../context-types.ts';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import { loadOrder } from '../../order-book/order-records.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import {
  KitchenStationCancelledError,
  KitchenStationChangedError,
  KitchenStationNotFoundError,
  KitchenStationOnScreenError,
  KitchenTicketUndeliveredError,
} from '../errors.ts';
import { goesToScreen, isDelivered, type KitchenTicketRow, liveTicketsOf } from '../tickets/ticket-record.ts';
import { authorOf, instantAt } from '../till-action.ts';
import { orderKitchenFor, type StationStatus } from './kitchen-status.ts';
import { enqueueReadyNotificationInTx } from './notices.ts';

// A station that works on paper has no button of its own: its « Reçu » and « Prêt » are pressed on the till.

export interface StationAction extends TillRequest {
  orderId: string;
  station: string;
  now?: number | undefined;
}

/**
 * The status list covers all stations of the order that have a live ticket, not only the one
 * pressed.
 */
export interface StationResult {
  orderId: string;
  station: string;
  kitchenStatus: StationStatus[];
  kitchenReady: boolean;
}

/** The live tickets of one order at one station. */
interface PaperCard {
  orderNumber: number;
  tickets: KitchenTicketRow[];
  /**
   * The last of `tickets`, which is therefore never empty.
   */
  latest: KitchenTicketRow;
}

/**
 * The source `till` makes a paper station count when the order's readiness is worked out.
 */
const ACKNOWLEDGE = `UPDATE kitchen_ticket SET acknowledged_at = ?, ack_source = 'till', ack_staff_id = ?, change_seq = ?
  WHERE ticket_id = ?`;
const MARK_READY =
  'UPDATE kitchen_ticket SET ready_at = ?, ready_by_staff_id = ?, change_seq = ? WHERE ticket_id = ?';

/** « Reçu ». Pressed again, it changes nothing. */
export function tillAcknowledgeStation(ctx: EngineContext, params: StationAction): StationResult {
  const author = authorOf(ctx, params);
  assertCafeEnabled(ctx.db, params.tenantId);
  return withTransaction(ctx.db, () => {
    const card = paperCard(ctx.db, params);
    const acknowledged = acknowledgeOnTill(ctx.db, author, card, instantAt(params.now));
    // With nothing left to acknowledge there is no audit entry, but the caller still gets the
    // current state.
    if (acknowledged > 0) auditCard(ctx, author, 'cafe.kitchen_acknowledged', card);
    return stationResult(ctx.db, params);
  });
}

/** « Prêt », for the `revision` that the till displayed: what was added since is not ready. */
export function tillMarkStationReady(
  ctx: EngineContext,
  params: StationAction & { revision: number },
): StationResult {
  const { db } = ctx;
  const author = authorOf(ctx, params);
  const { tenantId, orderId } = params;
  assertCafeEnabled(db, tenantId);
  const now = instantAt(params.now);
  return withTransaction(db, () => {
    const card = paperCard(db, params);
    // Compared before the ready mark is looked at: a till showing revision 1 when 2 exists gets an
    // error carrying 2, even if 2 is ready already.
    if (card.latest.revision !== params.revision) throw new KitchenStationChangedError(card.latest.revision);
    // A second press skips all the writes, so the first time and staff member stand.
    if (card.latest.ready_at === null) {
      // Comes before the readiness check below, which ignores a paper station that has no
      // acknowledgement from the till.
      acknowledgeOnTill(db, author, card, now);
      db.run(MARK_READY, now, author.staffId, nextChangeSeq(db, tenantId), card.latest.ticket_id);
      auditCard(ctx, author, 'cafe.kitchen_ready', card);
      // Has to follow the ready mark, since it reads the tickets to decide whether the whole order
      // is ready.
      enqueueReadyNotificationInTx(db, tenantId, orderId, now);
    }
    return stationResult(db, params);
  });
}

/**
 * Returns a card only if it can be pressed on the till. An unknown order and an unknown station
 * end in the same error.
 */
function paperCard(db: Db, { tenantId, orderId, station }: StationAction): PaperCard {
  const tickets = liveTicketsOf(db, tenantId, [orderId]).get(orderId)?.get(station) ?? [];
  const latest = tickets.at(-1);
  if (!latest) throw new KitchenStationNotFoundError(orderId, station);
  const { status, orderNumber } = loadOrder(db, tenantId, orderId);
  if (goesToScreen(latest.route)) throw new KitchenStationOnScreenError();
  // Either the whole order or just this station's part may have been cancelled.
  if (status === 'cancelled' || latest.kind === 'cancelled') throw new KitchenStationCancelledError();
  if (!isDelivered(latest.delivery)) throw new KitchenTicketUndeliveredError();
  return { orderNumber, tickets, latest };
}

function acknowledgeOnTill(db: Db, { tenantId, staffId }: Author, card: PaperCard, now: string): number {
  // Earlier tickets still open are included, each with its own change number. If revision 1 was
  // acknowledged and 2 was not, only 2 is written and the result is 1.
  const open = card.tickets.filter((ticket) => ticket.acknowledged_at === null);
  for (const ticket of open) db.run(ACKNOWLEDGE, now, staffId, nextChangeSeq(db, tenantId), ticket.ticket_id);
  return open.length;
}

function auditCard(
  ctx: EngineContext,
  author: Author,
  action: string,
  { orderNumber, latest }: PaperCard,
): void {
  // One entry stands for the whole card and names its latest ticket, even when several were
  // acknowledged.
  const detail = {
    orderId: latest.order_id,
    orderNumber,
    station: latest.station,
    revision: latest.revision,
  };
  ctx.audit({ ...author, action, subjectType: 'kitchen_ticket', subjectId: latest.ticket_id, detail });
}

function stationResult(db: Db, { tenantId, orderId, station }: StationAction): StationResult {
  // Runs inside the caller's transaction and so sees the marks just written.
  const kitchen = orderKitchenFor(db, tenantId, [orderId]).get(orderId);
  return { orderId, station, kitchenStatus: kitchen?.status ?? [], kitchenReady: kitchen?.ready ?? false };
}
