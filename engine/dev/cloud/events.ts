/*
 * Takes the batch of events that a till pushes and answers with one outcome for each, in the order
 * sent. An event goes by its type to the reader that changes the shelves, inside a savepoint of
 * its own, so a bad one is undone without its neighbours. Types without a reader are accepted and
 * leave no trace.
 */
import type { Db } from '@kavru/checkout-engine/store/db';
import { isDatabaseFailure } from '@kavru/checkout-engine/store/transaction';
import { type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { type Routes, recordIn, type Till, textIn } from './calls.ts';
import { customerEvents } from './customers.ts';
import { shelf } from './memory.ts';
import { localeEvents } from './outlets.ts';
import { saleEvents } from './sales.ts';
import { ledgerEvents } from './shares.ts';
import { transferEvents } from './transfers.ts';

// The tills' outboxes. What other tills depend on is read, once; the rest is for a back office, and is dropped.

const NEWEST_EVENT_SCHEMA = 3;

const READERS = new Map(
  Object.entries({ ...customerEvents, ...ledgerEvents, ...localeEvents, ...saleEvents, ...transferEvents }),
);

const readEvents = shelf<object>('events');

/** An event that cannot be read changes nothing, and does not hold up those behind it. */
function takeEvent(db: Db, event: JsonRecord, sender: Till): { status: string; reason?: string } {
  const eventId = textIn(event, 'eventId');
  if (event.deviceId !== sender.deviceId) return { status: 'quarantined', reason: 'device_mismatch' };
  const read = READERS.get(textIn(event, 'eventType'));
  if (!read) return { status: 'accepted' };
  if (readEvents.get(db, eventId)) return { status: 'already_accepted' };

  db.run('SAVEPOINT event');
  try {
    read(db, recordIn(event, 'payload'), sender);
    // Marked inside the savepoint, so the mark and the changes stand or fall together. A
    // quarantined event is not marked and is read afresh if sent again.
    readEvents.put(db, eventId, {});
    db.run('RELEASE event');
    return { status: 'accepted' };
  } catch (error) {
    // A failure of the database is not the event's fault, so it ends the whole push.
    if (isDatabaseFailure(error)) throw error;
    // ROLLBACK TO leaves the savepoint open; RELEASE then removes it.
    db.run('ROLLBACK TO event');
    db.run('RELEASE event');
    return { status: 'quarantined', reason: error instanceof Error ? error.message : 'unreadable' };
  }
}

export const eventRoutes: Routes = {
  'POST /v1/sync/push': ({ db, till, body }) => ({
    outcomes: recordsIn(body.events).map((event) => ({
      eventId: event.eventId,
      ...takeEvent(db, event, till),
    })),
    eventSchemaMax: NEWEST_EVENT_SCHEMA,
  }),
};
