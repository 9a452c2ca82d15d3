import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { isFilledText, isRecord } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';
import { TELLS_OF_CUSTOMER } from '../store/speed-indexes.ts';
import { forgetAnswersAboutInTx } from '../store/stored-answers.ts';

/** Stands where a note was: it may have named the customer. */
export const ANONYMIZED_NOTE = '[anonymisé]';

// Where a customer's name is kept beside the customer: parked baskets, the file that they were taken over from, answers
// that may be asked for again, and the events for the cloud.

const RENAME_BASKETS = `UPDATE sale_draft SET label = @pseudonym
  WHERE tenant_id = @tenantId AND customer_id = @customerId AND label IS NOT NULL`;

const RENAME_IMPORTED = `UPDATE migration_row
  SET data_json = json_set(data_json, '$.displayName', @pseudonym, '$.phone', NULL) WHERE result_id = @customerId`;

const EVENTS = `SELECT event_id AS eventId, status, payload_json AS payloadJson, payload_hash AS payloadHash
  FROM outbox
  WHERE tenant_id = @tenantId AND ${TELLS_OF_CUSTOMER}
    AND aggregate_id IN (SELECT @customerId UNION ALL
      SELECT entry_id FROM customer_ledger_entry WHERE tenant_id = @tenantId AND customer_id = @customerId)`;

const REWRITE_EVENT = 'UPDATE outbox SET payload_json = ?, payload_hash = ? WHERE event_id = ?';

interface StoredEvent {
  eventId: string;
  status: string;
  payloadJson: string;
  payloadHash: string;
}

/** Takes the customer's name, number and notes out of everything that still has them. */
export function eraseTracesInTx(
  db: Db,
  { tenantId, customerId, pseudonym }: { tenantId: string; customerId: string; pseudonym: string },
): void {
  db.run(RENAME_BASKETS, { tenantId, customerId, pseudonym });
  db.run(RENAME_IMPORTED, { customerId, pseudonym });
  forgetAnswersAboutInTx(db, customerId);
  for (const event of db.all<StoredEvent>(EVENTS, { tenantId, customerId })) {
    const payload: unknown = JSON.parse(event.payloadJson);
    if (!anonymise(payload, pseudonym)) continue;
    // An event that was sent keeps the hash it was sent with.
    const hash = event.status === 'pending' ? payloadHash(payload) : event.payloadHash;
    db.run(REWRITE_EVENT, JSON.stringify(payload), hash, event.eventId);
  }
}

/** Changes the payload in place, which keeps the order of its members, and says whether there was anything to change. */
function anonymise(payload: unknown, pseudonym: string): boolean {
  if (!isRecord(payload)) return false;
  const { customer, entry } = payload;
  if (isRecord(customer)) {
    customer.displayName = pseudonym;
    customer.phone = null;
    return true;
  }
  if (isRecord(entry) && isFilledText(entry.note)) {
    entry.note = ANONYMIZED_NOTE;
    return true;
  }
  return false;
}
