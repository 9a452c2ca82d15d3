import type { FallbackCandidate } from '@kavru/checkout-engine/kitchen/routing/paper-fallback';
import type { KdsFallbackReason } from '@kavru/domain/cafe/kitchen-fallback';

// Which tickets that were meant for a screen must go to paper. Nothing is read or written here.

/** After a start the screens need a moment to find the till again. */
const KDS_STARTUP_GRACE_MS = 20_000;
const KDS_UNSEEN_MS = 10_000;

export type WatchedTicket = Pick<
  FallbackCandidate,
  'ticketId' | 'station' | 'cardKey' | 'screenServedAt' | 'screenSeenAt'
>;

/** The kitchen at one instant. All instants are those of the monotonic clock. */
export interface KitchenWatch {
  now: number;
  /** When the listener started. No age is counted from before: the till was away then, not the cook. */
  graceBase: number;
  displayOn: boolean;
  ackTimeoutMs: number;
  /** How many active kitchen screens show the station. */
  screensAt(station: string): number;
  isOnline(station: string): boolean;
  onlineSince(station: string): number | null;
  /** When a cook last pressed something there. */
  lastActivityAt(station: string): number | undefined;
  servedAt(ticketId: string): number | undefined;
  seenAt(ticketId: string): number | undefined;
  paperReachable(station: string): boolean;
}

export interface UnattendedTickets {
  /** Ticket ids, under the reasons in the order in which they first came up. */
  toPaper: Map<KdsFallbackReason, string[]>;
  /** Overdue, yet left on the screen. */
  keptOnScreen: WatchedTicket[];
}

function isPastGrace({ now, graceBase }: KitchenWatch): boolean {
  return now - graceBase >= KDS_STARTUP_GRACE_MS;
}

/** Why no screen shows the station; "starting" while it is too early to say. Null when one does. */
export function stationOutage(station: string, watch: KitchenWatch): KdsFallbackReason | 'starting' | null {
  if (!watch.displayOn) return 'screen_disabled';
  if (watch.screensAt(station) === 0) return 'no_screen';
  if (watch.isOnline(station)) return null;
  return isPastGrace(watch) ? 'screen_offline' : 'starting';
}

/** A card goes to paper whole, so the first of its tickets that gives a reason speaks for all. */
export function findUnattendedTickets(
  candidates: readonly WatchedTicket[],
  watch: KitchenWatch,
): UnattendedTickets {
  const toPaper = new Map<KdsFallbackReason, string[]>();
  const settledCards = new Set<string>();
  const overdue: WatchedTicket[] = [];
  for (const ticket of candidates) {
    const verdict = settledCards.has(ticket.cardKey) ? null : verdictOn(ticket, watch);
    if (verdict === 'unacked_active') overdue.push(ticket);
    else if (verdict !== null) {
      settledCards.add(ticket.cardKey);
      if (!toPaper.has(verdict)) toPaper.set(verdict, []);
      toPaper.get(verdict)!.push(ticket.ticketId);
    }
  }
  return { toPaper, keptOnScreen: overdue.filter(({ cardKey }) => !settledCards.has(cardKey)) };
}

function verdictOn(ticket: WatchedTicket, watch: KitchenWatch): KdsFallbackReason | 'unacked_active' | null {
  const { ticketId, station } = ticket;
  const { now, graceBase, ackTimeoutMs } = watch;
  const outage = stationOutage(station, watch);
  if (outage) return outage === 'starting' ? null : outage;

  const sinceLatestOf = (...instants: (number | null | undefined)[]): number =>
    now - Math.max(graceBase, ...instants.map((at) => at ?? graceBase));

  if (ticket.screenSeenAt === null) {
    const unseen = ticket.screenServedAt !== null && sinceLatestOf(watch.servedAt(ticketId)) > KDS_UNSEEN_MS;
    if (!unseen) return null;
    // Without a printer there is only the screen, and the till says that it waits there.
    return watch.paperReachable(station) ? 'screen_unseen' : 'unacked_active';
  }
  if (sinceLatestOf(watch.seenAt(ticketId), watch.onlineSince(station)) <= ackTimeoutMs) return null;

  // A cook who works through other cards is behind, not away: paper would only have the dish made twice.
  const activeAt = watch.lastActivityAt(station);
  const idle = activeAt === undefined || now - activeAt >= ackTimeoutMs;
  return idle && watch.paperReachable(station) ? 'screen_unacked' : 'unacked_active';
}
