import { KDS_FALLBACK_REASONS } from '../cafe/kitchen-fallback.ts';
import { isStationIdShape, sortStationIds } from '../cafe/kitchen-stations.ts';

/** Minutes from which a kitchen card needs attention, and from which it is late. */
export const KDS_AGE_WARN_MIN = 5;
export const KDS_AGE_LATE_MIN = 10;

/** A kitchen ticket as it is stored, with the operation of the order revision that made it. */
export interface KitchenTicketRow {
  station: string;
  revision: number;
  kind: string;
  delivery: string;
  route: string | null;
  created_at: string;
  acknowledged_at: string | null;
  ack_source: string | null;
  ready_at: string | null;
  recall_count: number | null;
  fallback_at: string | null;
  fallback_reason: string | null;
  operation: string | null;
}

const COUNTERS = [
  'cards',
  'measured',
  'printerOnly',
  'mixed',
  'fallbackUnmeasured',
  'cancelled',
  'neverReady',
  'readyWithoutAck',
  'modifiedAfterReady',
  'recalls',
  'recalledCards',
  'fallbacks',
] as const;
type Counters = Record<(typeof COUNTERS)[number], number>;

const DURATIONS = ['sentToReady', 'sentToAck', 'ackToReady'] as const;
type DurationName = (typeof DURATIONS)[number];

interface Bands {
  normal: number;
  attention: number;
  late: number;
}

interface StationAcc extends Counters, Record<DurationName, number[]> {
  bands: Bands;
  /** Fallen-back tickets by reason. */
  reasons: Map<string, number>;
}

/** What a report has gathered of each station so far. */
export type CafeKitchenAcc = Map<string, StationAcc>;

export function newCafeKitchenAcc(): CafeKitchenAcc {
  return new Map();
}

function stationAcc(acc: CafeKitchenAcc, station: string): StationAcc {
  let record = acc.get(station);
  if (record === undefined) {
    record = {
      cards: 0,
      measured: 0,
      printerOnly: 0,
      mixed: 0,
      fallbackUnmeasured: 0,
      cancelled: 0,
      neverReady: 0,
      readyWithoutAck: 0,
      modifiedAfterReady: 0,
      recalls: 0,
      recalledCards: 0,
      fallbacks: 0,
      sentToReady: [],
      sentToAck: [],
      ackToReady: [],
      bands: { normal: 0, attention: 0, late: 0 },
      reasons: new Map(),
    };
    acc.set(station, record);
  }
  return record;
}

/**
 * Adds one card: all tickets of an order at one station, in revision order. Only cards that a screen or the
 * till followed from beginning to end are timed.
 */
export function foldKitchenCard(
  acc: CafeKitchenAcc,
  tickets: readonly KitchenTicketRow[],
  skipped: { clockAnomalies: number },
): void {
  const station = tickets[0]?.station;
  const live = tickets.filter((ticket) => ticket.delivery !== 'superseded');
  if (!isStationIdShape(station) || live.length === 0) return;
  // A refund says nothing about how long the kitchen took.
  const timing = live.filter((ticket) => ticket.operation !== 'refund');

  const record = stationAcc(acc, station);
  record.cards += 1;
  const cardClass = classOf(live);
  record[cardClass] += 1;
  const cancelled = isCancelled(live.at(-1)!, timing);
  if (cancelled) record.cancelled += 1;
  countRecalls(record, live);
  countFallbacks(record, live);

  if (cardClass === 'measured' && !cancelled) {
    const sent = earliest(tickets.map((ticket) => ticket.created_at));
    if (sent !== null) timeCard(record, sent, timing, skipped);
  }
}

function classOf(live: readonly KitchenTicketRow[]) {
  const isFollowedOnTill = live.some((ticket) => ticket.ack_source === 'till');
  const onPaper = isFollowedOnTill
    ? 0
    : live.filter((ticket) => ticket.route === null || ticket.route === 'printer').length;
  if (onPaper === live.length) return 'printerOnly';
  if (onPaper > 0) return 'mixed';
  return live.some(fellBack) ? 'fallbackUnmeasured' : 'measured';
}

/** Whether the ticket went to paper before anybody had acknowledged it. */
function fellBack({ fallback_at, acknowledged_at }: KitchenTicketRow): boolean {
  if (fallback_at === null) return false;
  return acknowledged_at === null || Date.parse(acknowledged_at) > Date.parse(fallback_at);
}

/** A refund cancels a card only while nothing of it was ready; later it is a return of what was made. */
function isCancelled(last: KitchenTicketRow, timing: readonly KitchenTicketRow[]): boolean {
  if (last.kind !== 'cancelled') return false;
  if (last.operation === 'cancel') return true;
  const cancelledAt = Date.parse(last.created_at);
  const wasReady = timing.some(({ ready_at }) => ready_at !== null && Date.parse(ready_at) <= cancelledAt);
  return last.operation === 'refund' && !wasReady;
}

function countRecalls(record: StationAcc, live: readonly KitchenTicketRow[]): void {
  const recalls = live.reduce((sum, ticket) => sum + (ticket.recall_count ?? 0), 0);
  record.recalls += recalls;
  if (recalls > 0) record.recalledCards += 1;
}

function countFallbacks(record: StationAcc, live: readonly KitchenTicketRow[]): void {
  const fallen = live.filter((ticket) => ticket.fallback_at !== null);
  if (fallen.length > 0) record.fallbacks += 1;
  for (const { fallback_reason } of fallen) {
    const reason = fallback_reason ?? 'unknown';
    record.reasons.set(reason, (record.reasons.get(reason) ?? 0) + 1);
  }
}

function timeCard(
  record: StationAcc,
  sent: number,
  timing: readonly KitchenTicketRow[],
  skipped: { clockAnomalies: number },
): void {
  const ready = earliest(timing.map((ticket) => ticket.ready_at));
  const acknowledged = earliest(timing.map((ticket) => ticket.acknowledged_at));
  // Whoever marks a card ready acknowledges it by that; only an earlier acknowledgement tells something.
  const received = acknowledged !== null && (ready === null || acknowledged < ready) ? acknowledged : null;

  if (ready === null) {
    record.neverReady += 1;
  } else {
    const duration = secondsBetween(sent, ready, skipped);
    if (duration === null) return;
    record.sentToReady.push(duration);
    record.bands[bandOf(duration)] += 1;
    if (received === null) record.readyWithoutAck += 1;
    if (timing.some((ticket) => Date.parse(ticket.created_at) > ready)) record.modifiedAfterReady += 1;
  }

  if (received === null) return;
  pushKnown(record.sentToAck, secondsBetween(sent, received, skipped));
  if (ready !== null) pushKnown(record.ackToReady, secondsBetween(received, ready, skipped));
}

function bandOf(seconds: number): keyof Bands {
  if (seconds < KDS_AGE_WARN_MIN * 60) return 'normal';
  return seconds < KDS_AGE_LATE_MIN * 60 ? 'attention' : 'late';
}

/** The earliest of the instants that are set: null when none is, NaN when none can be read. */
function earliest(instants: readonly (string | null)[]): number | null {
  const set = instants.filter((instant) => instant !== null).map((instant) => Date.parse(instant));
  if (set.length === 0) return null;
  const readable = set.filter((instant) => !Number.isNaN(instant));
  return readable.length === 0 ? Number.NaN : Math.min(...readable);
}

function secondsBetween(from: number, to: number, skipped: { clockAnomalies: number }): number | null {
  const difference = to - from;
  if (Number.isNaN(difference)) return null;
  if (difference < 0) {
    skipped.clockAnomalies += 1;
    return null;
  }
  return Math.floor(difference / 1000);
}

function pushKnown(durations: number[], duration: number | null): void {
  if (duration !== null) durations.push(duration);
}

interface DurationStatistics {
  n: number;
  /** Seconds. */
  median: number | null;
  p90: number | null;
}

export interface KitchenStationRow extends Counters, Record<DurationName, DurationStatistics> {
  station: string;
  bands: Bands | null;
  fallbacksByReason: { reason: string; tickets: number }[];
}

/** The kitchen section of a report: one row for each station that had a card. */
export function finishCafeKitchen(acc: CafeKitchenAcc): KitchenStationRow[] {
  return sortStationIds(acc.keys())
    .map((station) => stationRow(station, acc.get(station)!))
    .filter((row) => row.cards > 0);
}

function stationRow(station: string, record: StationAcc): KitchenStationRow {
  const { sentToReady, sentToAck, ackToReady, bands, reasons, ...counters } = record;
  return {
    station,
    ...counters,
    sentToReady: statisticsOf(sentToReady),
    sentToAck: statisticsOf(sentToAck),
    ackToReady: statisticsOf(ackToReady),
    bands: record.measured > 0 ? { ...bands } : null,
    fallbacksByReason: [...reasons]
      .map(([reason, tickets]) => ({ reason, tickets }))
      .sort((a, b) => reasonRank(a.reason) - reasonRank(b.reason) || (a.reason < b.reason ? -1 : 1)),
  };
}

function reasonRank(reason: string): number {
  const rank = (KDS_FALLBACK_REASONS as readonly string[]).indexOf(reason);
  return rank === -1 ? KDS_FALLBACK_REASONS.length : rank;
}

/** The slowest tenth means little below this many cards. */
const MIN_DURATIONS_FOR_P90 = 10;

function statisticsOf(durations: readonly number[]): DurationStatistics {
  const sorted = durations.toSorted((a, b) => a - b);
  return {
    n: sorted.length,
    median: percentile(sorted, 50),
    p90: sorted.length >= MIN_DURATIONS_FOR_P90 ? percentile(sorted, 90) : null,
  };
}

/** Nearest rank: always a duration that occurred. */
function percentile(sorted: readonly number[], k: number): number | null {
  return sorted[Math.max(1, Math.ceil((k * sorted.length) / 100)) - 1] ?? null;
}
