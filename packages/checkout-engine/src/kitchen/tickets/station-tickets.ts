import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { newId } from '@kavru/domain/ids-and-hashes';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import type { RevisionLine } from '../../order-book/order-records.ts';
import type { Db } from '../../store/db.ts';
import { effectiveKitchenRoute } from '../routing/station-routes.ts';
import {
  adjustBaseForTransfers,
  linesMovedIn,
  type MoveRecord,
  missingOnCard,
  transferRecords,
} from './moved-lines.ts';
import { cancelTicketJobs, ticketMayHaveReached } from './ticket-jobs.ts';
import { revisionStations, stationDiff, stationLines } from './ticket-lines.ts';
import {
  type DiffEntry,
  type KitchenTicket,
  type TicketContent,
  type TicketContext,
  type TicketKind,
  type TicketLine,
  ticketsOfOrder,
} from './ticket-record.ts';

// All of this runs inside the transaction that writes the revision.

/** A revision, as far as the kitchen hears of it. */
export interface RevisionForKitchen {
  tenantId: string;
  orderId: string;
  revision: number;
  lines: readonly RevisionLine[];
  mode: OrderMode;
  label: string | null;
  now: string;
  /** Only for the check of a table. */
  restaurant?: TicketContext | null | undefined;
}

export interface LaterRevision extends RevisionForKitchen {
  /** The revision cancels the whole order. */
  cancel: boolean;
}

interface NewTicket extends Pick<RevisionForKitchen, 'tenantId' | 'orderId' | 'revision' | 'now'> {
  station: string;
  kind: TicketKind;
  content: TicketContent;
}

const INSERT_TICKET = `INSERT INTO kitchen_ticket (ticket_id, tenant_id, order_id, revision, station, kind, lines_json,
    delivery, delivered_via, first_sent_at, change_seq, created_at, route)
  VALUES (@ticketId, @tenantId, @orderId, @revision, @station, @kind, @content,
    @delivery, @deliveredVia, @firstSentAt, @changeSeq, @now, @route)`;
const SUPERSEDE = `UPDATE kitchen_ticket SET delivery = 'superseded', superseded_by_revision = ?, change_seq = ?
  WHERE ticket_id = ?`;

/** The tickets of an order's first revision: one for each station that has something to make. */
export function createKitchenTickets(db: Db, write: RevisionForKitchen): void {
  for (const station of revisionStations(write.lines)) {
    const lines = stationLines(write.lines, station, write.restaurant);
    const diff = lines.map((line): DiffEntry => ({ sign: '+', quantity: line.quantity, line }));
    insertKitchenTicket(db, { ...write, station, kind: 'new', content: contentOf(write, diff, lines) });
  }
}

/** The tickets of any later revision: one for each station that has something to learn. */
export function writeStationTickets(db: Db, write: LaterRevision): void {
  const moves = transferRecords(db, write.orderId, write.revision);
  const earlier = ticketsOfOrder(db, write.orderId).filter(({ revision }) => revision < write.revision);
  const stations = sortStationIds([
    ...revisionStations([...write.lines, ...moves.flatMap(linesMovedIn)]),
    ...earlier.map(({ station }) => station),
  ]);
  for (const station of stations) {
    const live = earlier.filter((ticket) => ticket.station === station && ticket.delivery !== 'superseded');
    tellStation(db, write, station, live, moves);
  }
}

/**
 * Tickets that cannot have arrived are folded into the new one, so the kitchen never reads of a change to something
 * that it has not seen. One from before the last move stays: the other check counts on it. So does one that called for
 * moved dishes.
 */
function tellStation(
  db: Db,
  write: LaterRevision,
  station: string,
  live: readonly KitchenTicket[],
  moves: readonly MoveRecord[],
): void {
  const baseAfter = (ticket: KitchenTicket | undefined): TicketLine[] =>
    adjustBaseForTransfers(
      ticket?.lines.lines ?? [],
      ticket?.revision ?? 0,
      station,
      moves,
      write.restaurant,
    );
  const lines = stationLines(write.lines, station, write.restaurant);
  const hasNews = (ticket: KitchenTicket | undefined): boolean =>
    stationDiff(baseAfter(ticket), lines).length > 0 || (lines.length > 0 && isOutdatedPaper(ticket, write));
  if (!hasNews(live.at(-1))) return;

  const lastMove = moves.at(-1)?.revision ?? 0;
  const lastCall = live.findLastIndex((ticket, index) => callsForKnown(ticket, live[index - 1], moves));
  const staying = live.filter(
    (ticket, index) => index <= lastCall || ticket.revision <= lastMove || ticketMayHaveReached(db, ticket),
  );
  for (const { ticketId } of live.filter((ticket) => !staying.includes(ticket))) {
    db.run(SUPERSEDE, write.revision, nextChangeSeq(db, write.tenantId), ticketId);
    cancelTicketJobs(db, ticketId, 'superseded');
  }

  if (!hasNews(staying.at(-1))) return;
  const base = baseAfter(staying.at(-1));
  const diff = stationDiff(base, lines);
  const change = write.cancel ? 'cancelled' : 'modified';
  const kind = base.length === 0 ? 'new' : change;
  insertKitchenTicket(db, { ...write, station, kind, content: contentOf(write, diff, lines) });
  refreshSources(db, write, station);
}

/** Whether it calls for dishes that its station knew already, as no other ticket does: they came held from another check. */
function callsForKnown(
  { revision, station, lines: { diff, lines } }: KitchenTicket,
  before: KitchenTicket | undefined,
  moves: readonly MoveRecord[],
): boolean {
  if (moves.length === 0 || diff.length === 0) return false;
  const until = moves.filter((move) => move.revision <= revision);
  const known = adjustBaseForTransfers(before?.lines.lines ?? [], before?.revision ?? 0, station, until);
  return stationDiff(known, lines).length === 0;
}

/** The dishes are to be packed, or no longer. A screen shows that by itself. */
function isOutdatedPaper(ticket: KitchenTicket | undefined, { mode }: RevisionForKitchen): boolean {
  return ticket?.route === 'printer' && ticket.readyAt === null && ticket.lines.mode !== mode;
}

/**
 * Calls for the dishes of courses that start. Those that came from another check while they were held stand on no card
 * of this one: where a screen tells the cooks, they get a ticket, together with those that are still held.
 */
export function writeCourseTickets(db: Db, write: RevisionForKitchen, courses: readonly number[]): void {
  const { tenantId, orderId, revision, restaurant } = write;
  const told = ticketsOfOrder(db, orderId).filter((ticket) => ticket.revision === revision);
  const notCooking = [...courses, ...(restaurant?.header.held ?? [])];
  for (const station of revisionStations(write.lines)) {
    // A station has one ticket of a revision, and that has all dishes.
    if (told.some((ticket) => ticket.station === station)) continue;
    if (effectiveKitchenRoute(db, tenantId, station) !== 'screen') continue;
    const lines = stationLines(write.lines, station, restaurant);
    const waiting = lines.filter(({ course = 0 }) => notCooking.includes(course));
    const diff = missingOnCard(db, orderId, station, waiting);
    if (!diff.some(({ line }) => courses.includes(line.course ?? 0))) continue;
    const kind = diff.length === lines.length ? 'new' : 'modified';
    insertKitchenTicket(db, { ...write, station, kind, content: contentOf(write, diff, lines) });
    refreshSources(db, write, station);
  }
}

const REFRESH_CARD = `UPDATE kitchen_ticket SET change_seq = ? WHERE ticket_id = (SELECT ticket_id FROM kitchen_ticket
  WHERE order_id = ? AND station = ? AND delivery <> 'superseded' ORDER BY revision DESC, rowid DESC LIMIT 1)`;

/** Dishes that came from other checks stood on the cards of those until this one has them on its own. */
export function refreshSources(
  db: Db,
  { tenantId, orderId }: Pick<RevisionForKitchen, 'tenantId' | 'orderId'>,
  station: string,
): void {
  const moves = transferRecords(db, orderId);
  const sources = new Set(moves.flatMap(({ transfer }) => transfer.in.map((move) => move.fromOrderId)));
  sources.delete(orderId);
  for (const source of sources) db.run(REFRESH_CARD, nextChangeSeq(db, tenantId), source, station);
}

function contentOf(write: RevisionForKitchen, diff: DiffEntry[], lines: TicketLine[]): TicketContent {
  const { mode, label, restaurant } = write;
  return { mode, label, diff, lines, ...(restaurant && { restaurant: restaurant.header }) };
}

/** The ticket keeps the route of this moment. For a station that wants no tickets, it is delivered at once. */
function insertKitchenTicket(db: Db, ticket: NewTicket): void {
  const { tenantId, orderId, revision, station, kind, now } = ticket;
  const route = effectiveKitchenRoute(db, tenantId, station);
  db.run(INSERT_TICKET, {
    ticketId: newId(),
    tenantId,
    orderId,
    revision,
    station,
    kind,
    content: JSON.stringify(ticket.content),
    ...(route === 'none'
      ? { delivery: 'sent', deliveredVia: 'till', firstSentAt: now }
      : { delivery: 'pending', deliveredVia: null, firstSentAt: null }),
    changeSeq: nextChangeSeq(db, tenantId),
    now,
    route,
  });
}
