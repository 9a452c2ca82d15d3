import { newJournalId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext } from '../context-types.ts';
import { cutText } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';

/** What can happen to a unit. */
export type SerialEventKind =
  | 'received'
  | 'sold'
  | 'returned'
  | 'transfer_out'
  | 'transfer_in'
  | 'count_added'
  | 'count_removed'
  | 'written_off'
  | 'supplier_return';

/** What a change of units records about the document behind it. */
export interface SerialChange {
  tenantId: string;
  outletId: string;
  productId: string;
  /** Null when the cloud's catalogue caused the change. */
  staffId: string | null;
  at: string;
  kind: SerialEventKind;
  businessDate?: string | null | undefined;
  documentId?: string | null | undefined;
  documentNumber?: string | null | undefined;
  supplierId?: string | null | undefined;
  supplierName?: string | null | undefined;
  /** The sale, or the original sale of a return. */
  saleId?: string | null | undefined;
  saleLineId?: string | null | undefined;
  returnId?: string | null | undefined;
  customerId?: string | null | undefined;
  warrantyEndsOn?: string | null | undefined;
  note?: string | null | undefined;
}

/** An event as the cloud gets it: every member is there, null when it does not apply. */
export interface SentSerialEvent {
  eventId: string;
  serial: string;
  productId: string;
  kind: SerialEventKind;
  outletId: string;
  occurredAt: string;
  businessDate: string | null;
  documentId: string | null;
  documentNumber: string | null;
  supplierId: string | null;
  supplierName: string | null;
  saleId: string | null;
  returnId: string | null;
  customerId: string | null;
  warrantyEndsOn: string | null;
  note: string | null;
}

/** Adds one change to the history of one unit, inside the transaction of the change. */
export function writeEvent(
  db: Db,
  change: SerialChange & { serialId: string; serial: string },
): SentSerialEvent {
  const event: SentSerialEvent = {
    eventId: newJournalId(),
    serial: change.serial,
    productId: change.productId,
    kind: change.kind,
    outletId: change.outletId,
    occurredAt: change.at,
    businessDate: change.businessDate ?? null,
    documentId: change.documentId ?? null,
    documentNumber: shortText(change.documentNumber, 40),
    supplierId: change.supplierId ?? null,
    supplierName: shortText(change.supplierName, 120),
    saleId: change.saleId ?? null,
    returnId: change.returnId ?? null,
    customerId: change.customerId ?? null,
    warrantyEndsOn: change.warrantyEndsOn ?? null,
    note: shortText(change.note, 200),
  };
  insertRecord(db, 'serial_event', {
    ...event,
    tenantId: change.tenantId,
    serialId: change.serialId,
    staffId: change.staffId,
    saleLineId: change.kind === 'sold' ? (change.saleLineId ?? null) : null,
  });
  return event;
}

function shortText(text: string | null | undefined, limit: number): string | null {
  return text ? cutText(text, limit) : null;
}

const SERIAL_EVENTS_PER_OUTBOX = 200;

/**
 * Queues all events of one operation for the cloud, in the order in which they were written. Called once, inside
 * the operation's transaction. A large receipt or count travels as several messages of bounded size.
 */
export function enqueueSerialEvents(
  enqueue: EngineContext['enqueue'],
  operation: {
    tenantId: string;
    deviceId: string;
    aggregateId: string;
    events: readonly SentSerialEvent[];
    occurredAt: string;
  },
): void {
  const { events, ...message } = operation;
  for (let offset = 0; offset < events.length; offset += SERIAL_EVENTS_PER_OUTBOX) {
    const serialEvents = events.slice(offset, offset + SERIAL_EVENTS_PER_OUTBOX);
    const payload = offset === 0 ? { serialEvents } : { serialEvents, offset };
    enqueue({ ...message, eventType: 'serial.recorded', payload });
  }
}
