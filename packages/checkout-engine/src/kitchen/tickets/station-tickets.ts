import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { nextChangeSeq } from '../../order-book/change-sequence.ts';
import type { Db } from '../../store/db.ts';
import { effectiveKitchenRoute } from '../routing/station-routes.ts';
import { DishPlaces } from './dish-places.ts';
import { adjustBaseForTransfers, linesMovedIn, type MoveRecord, transferRecords } from './moved-lines.ts';
import { cancelTicketJobs, ticketMayHaveReached } from './ticket-jobs.ts';
import { revisionStations, stationDiff, stationLines } from './ticket-lines.ts';
import {
  type DiffEntry,
  goesToScreen,
  type KitchenTicket,
  type TicketLine,
  ticketsOfOrder,
} from './ticket-record.ts';
import { insertKitchenTicket, type RevisionForKitchen, writeLaterTicket } from './write-ticket.ts';

// All of this runs inside the transaction that writes the revision.

export interface LaterRevision extends RevisionForKitchen {
  /** The revision cancels the whole order. */
  cancel: boolean;
}

const SUPERSEDE = `UPDATE kitchen_ticket SET delivery = 'superseded', superseded_by_revision = ?, change_seq = ?
  WHERE ticket_id = ?`;

/** The tickets of an order's first revision: one for each station that has something to make. */
export function createKitchenTickets(db: Db, write: RevisionForKitchen): void {
  for (const station of revisionStations(write.lines)) {
    const lines = stationLines(write.lines, station, write.restaurant);
    const diff = lines.map((line): DiffEntry => ({ sign: '+', quantity: line.quantity, line }));
    insertKitchenTicket(db, write, { station, kind: 'new', diff, lines });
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
 * that it has not seen. One from before the last move stays: the other check counts on it. So does one that took dishes
 * off another check's card, or that brought a card back when a course was called.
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
  const lastNeeded = live.findLastIndex(
    (ticket, index) => ticket.recallCount > 0 || takesDishesOver(ticket, live[index - 1], moves),
  );
  const staying = live.filter(
    (ticket, index) => index <= lastNeeded || ticket.revision <= lastMove || ticketMayHaveReached(db, ticket),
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
  writeLaterTicket(db, write, { station, kind, diff, lines });
}

/** Whether it is the first on a screen to name dishes that came from another check. */
function takesDishesOver(
  { orderId, revision, route }: KitchenTicket,
  before: KitchenTicket | undefined,
  moves: readonly MoveRecord[],
): boolean {
  const since = moves.filter((move) => move.revision > (before?.revision ?? 0) && move.revision <= revision);
  return (
    goesToScreen(route) &&
    since.some(({ transfer }) => transfer.in.some((dish) => dish.fromOrderId !== orderId))
  );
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
    const route = effectiveKitchenRoute(db, tenantId, station);
    if (!goesToScreen(route)) continue;
    const lines = stationLines(write.lines, station, restaurant);
    const waiting = lines.filter(({ course = 0 }) => notCooking.includes(course));
    const diff = new DishPlaces(db).missingOnCard(orderId, station, waiting);
    if (!diff.some(({ line }) => courses.includes(line.course ?? 0))) continue;
    const kind = diff.length === lines.length ? 'new' : 'modified';
    // Where there is paper too, a slip calls for the course.
    writeLaterTicket(db, write, { station, kind, diff, lines, onScreensAlone: route === 'both' });
  }
}
