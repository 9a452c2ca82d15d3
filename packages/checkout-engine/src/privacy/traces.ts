import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { isRecord } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';
import { ANONYMIZED_NOTE, customerPseudonym } from './pseudonym.ts';

// Where a customer's name is kept beside the customer: parked baskets, and the events for the cloud. Neither is found
// by the customer, so one search serves all customers of a review.

const RENAME_BASKETS = `UPDATE sale_draft
  SET label = (SELECT c.display_name FROM customer c WHERE c.customer_id = sale_draft.customer_id)
  WHERE tenant_id = @tenantId AND label IS NOT NULL AND customer_id IN (SELECT value FROM json_each(@ids))`;

const EVENTS = `SELECT event_id AS eventId, status, payload_json AS payloadJson, payload_hash AS payloadHash
  FROM outbox
  WHERE tenant_id = @tenantId AND (
    (event_type = 'customer.upserted' AND aggregate_id IN (SELECT value FROM json_each(@ids)))
    OR (event_type = 'customer.ledger_entry' AND aggregate_id IN (
      SELECT entry_id FROM customer_ledger_entry
      WHERE tenant_id = @tenantId AND customer_id IN (SELECT value FROM json_each(@ids)))))`;

const REWRITE_EVENT = 'UPDATE outbox SET payload_json = ?, payload_hash = ? WHERE event_id = ?';

interface StoredEvent {
  eventId: string;
  status: string;
  payloadJson: string;
  payloadHash: string;
}

/** Takes customers who just got their pseudonym out of everything that still names them. */
export function eraseTracesInTx(db: Db, tenantId: string, customerIds: readonly string[]): void {
  const ids = JSON.stringify(customerIds);
  db.run(RENAME_BASKETS, { tenantId, ids });
  for (const event of db.all<StoredEvent>(EVENTS, { tenantId, ids })) {
    const payload: unknown = JSON.parse(event.payloadJson);
    if (!anonymise(payload)) continue;
    // An event that was sent keeps the hash it was sent with.
    const hash = event.status === 'pending' ? payloadHash(payload) : event.payloadHash;
    db.run(REWRITE_EVENT, JSON.stringify(payload), hash, event.eventId);
  }
}

/** Changes the payload in place, which keeps the order of its members, and says whether there was anything to change. */
function anonymise(payload: unknown): boolean {
  if (!isRecord(payload)) return false;
  const { customer, entry } = payload;
  if (isRecord(customer) && typeof customer.customerId === 'string') {
    customer.displayName = customerPseudonym(customer.customerId);
    customer.phone = null;
    return true;
  }
  if (isRecord(entry) && typeof entry.note === 'string' && entry.note !== '') {
    entry.note = ANONYMIZED_NOTE;
    return true;
  }
  return false;
}
