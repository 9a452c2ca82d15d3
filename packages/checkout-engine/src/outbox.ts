import { newJournalId, payloadHash } from '@kavru/domain/ids-and-hashes';
import type { OutboxEntry } from './context-types.ts';
import type { Db } from './store/db.ts';
import { insertRecord } from './store/insert-record.ts';

const NEXT_SEQUENCE = 'SELECT next_sequence FROM device_sequence WHERE device_id = ?';

const SET_NEXT_SEQUENCE = `INSERT INTO device_sequence (device_id, next_sequence) VALUES (?, ?)
  ON CONFLICT (device_id) DO UPDATE SET next_sequence = excluded.next_sequence`;

/**
 * Queues an event for the cloud. Only inside the transaction of the change that it reports: then no change is
 * without its event, and a change that fails gives its sequence number back.
 */
export function enqueueOutboxEvent(db: Db, entry: OutboxEntry): void {
  const localSequence = db.get<{ next_sequence: number }>(NEXT_SEQUENCE, entry.deviceId)?.next_sequence ?? 1;
  db.run(SET_NEXT_SEQUENCE, entry.deviceId, localSequence + 1);
  insertRecord(db, 'outbox', {
    eventId: newJournalId(),
    tenantId: entry.tenantId,
    aggregateId: entry.aggregateId,
    aggregateVersion: entry.aggregateVersion ?? 1,
    eventType: entry.eventType,
    localSequence,
    payloadJson: JSON.stringify(entry.payload),
    payloadHash: payloadHash(entry.payload),
    createdAt: entry.occurredAt,
    status: 'pending',
  });
}

/** Queues a posted sale. `link` is given when it is the new sale of an exchange. */
export function enqueueSale(
  db: Db,
  request: { scope: { tenantId: string }; deviceId: string },
  sale: { saleId: string; postedAt: string },
  link?: { exchangeId: string } | null,
): void {
  enqueueOutboxEvent(db, {
    tenantId: request.scope.tenantId,
    deviceId: request.deviceId,
    aggregateId: sale.saleId,
    eventType: 'sale.posted',
    payload: link ? { sale, exchangeId: link.exchangeId } : { sale },
    occurredAt: sale.postedAt,
  });
}

export interface PendingEvent {
  eventId: string;
  tenantId: string;
  aggregateId: string;
  aggregateVersion: number;
  eventType: string;
  localSequence: number;
  payload: unknown;
  payloadHash: string;
  /** Device and epoch are empty: the sender fills its envelope from its own configuration. */
  deviceId: '';
  deviceEpoch: '';
  createdAt: string;
}

/** What a café tells the cloud beside its sales: kitchen times and recipe costs, and the names of its stations. */
export const CAFE_FACT_EVENTS = {
  ticket: 'cafe_kitchen.ticket',
  sale: 'cafe_sale.costed',
  return: 'cafe_return.costed',
} as const;
export const STATION_EVENT = 'cafe_station.defined';

const CAFE_FACTS = `'${Object.values(CAFE_FACT_EVENTS).join("', '")}'`;
const STATION_LABELS = `'${STATION_EVENT}'`;

/**
 * Sales and everything else that money depends on go first, café facts after them, station labels last,
 * whatever their ages. One query for each class reads the index in order instead of sorting the backlog.
 */
const PENDING_BY_CLASS = [
  pendingWhere(`event_type NOT IN (${CAFE_FACTS}, ${STATION_LABELS})`),
  pendingWhere(`event_type IN (${CAFE_FACTS})`),
  pendingWhere(`event_type IN (${STATION_LABELS})`),
];

function pendingWhere(condition: string): string {
  return `SELECT event_id AS eventId, tenant_id AS tenantId, aggregate_id AS aggregateId,
      aggregate_version AS aggregateVersion, event_type AS eventType, local_sequence AS localSequence,
      payload_json AS payloadJson, payload_hash AS payloadHash, created_at AS createdAt
    FROM outbox WHERE status = 'pending' AND ${condition} ORDER BY local_sequence LIMIT ?`;
}

type PendingRow = Omit<PendingEvent, 'payload' | 'deviceId' | 'deviceEpoch'> & { payloadJson: string };

/** The next events to send, in push order, of every tenant in this database. */
export function listPendingOutbox(db: Db, limit = 100): PendingEvent[] {
  const rows: PendingRow[] = [];
  for (const sql of PENDING_BY_CLASS) {
    if (rows.length < limit) rows.push(...db.all<PendingRow>(sql, limit - rows.length));
  }
  return rows.map(({ payloadJson, ...row }) => ({
    ...row,
    payload: JSON.parse(payloadJson),
    deviceId: '',
    deviceEpoch: '',
  }));
}

export type OutboxOutcome = 'accepted' | 'already_accepted' | 'quarantined';

const SET_OUTCOME = 'UPDATE outbox SET status = ?, acknowledged_at = ? WHERE event_id = ?';

export function markOutboxOutcome(db: Db, eventId: string, outcome: OutboxOutcome): void {
  db.run(SET_OUTCOME, outcome, new Date().toISOString(), eventId);
}

const COUNT_PENDING = "SELECT COUNT(*) AS pending FROM outbox WHERE status = 'pending'";

export function countPendingOutbox(db: Db): number {
  return db.get<{ pending: number }>(COUNT_PENDING)!.pending;
}

// In the order of the index: the smallest of all times would have to be searched for, and screens ask every 10 s.
const OLDEST_PENDING =
  "SELECT created_at AS createdAt FROM outbox WHERE status = 'pending' ORDER BY local_sequence LIMIT 1";

/** When the event was made that has waited longest; null when none waits. */
export function oldestPendingAt(db: Db): string | null {
  return db.get<{ createdAt: string }>(OLDEST_PENDING)?.createdAt ?? null;
}

const LAST_EVENT = 'SELECT coalesce(max(rowid), 0) AS last FROM outbox';

/** Rises with every event that is queued. Unlike a count, it costs no more after weeks without the cloud. */
export function outboxEnd(db: Db): number {
  return db.get<{ last: number }>(LAST_EVENT)!.last;
}
