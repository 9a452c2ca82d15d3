/*
 * Applies one request entry of the cloud feed to the local request tables, inside the transaction
 * that the caller has open. An unknown request is stored as an incoming one if this outlet is its
 * source and another device asked; the cloud's state is then written over the new row just as over
 * a known one. Where the request has already ended here but the cloud still says pending, the
 * local ending stands and just the sequence number and the owner's approval or rejection are
 * taken.
 */
import type { Device } from '../devices/identity.ts';
import type { Db } from '../store/db.ts';
import { type RequestEntry, textIn } from './feed-entries.ts';
import { findRequest, insertPendingRequest, setQuantityFulfilled } from './request-records.ts';

const OWNERS_WORD =
  'cloud_seq = @seq, approved_at = @approvedAt, rejected_at = @rejectedAt, reject_reason = @rejectReason';
const TAKE_OWNERS_WORD = `UPDATE stock_transfer_request SET ${OWNERS_WORD} WHERE request_id = @requestId`;
const TAKE_ALL = `UPDATE stock_transfer_request SET ${OWNERS_WORD}, status = @status,
    fulfilled_transfer_id = @fulfilledTransferId, fulfilled_transfer_number = @fulfilledTransferNumber,
    fulfilled_at = @fulfilledAt, declined_at = @declinedAt, decline_reason = @declineReason,
    cancelled_at = @cancelledAt, cancel_reason = @cancelReason, claimed_by_device_id = @claimedByDeviceId,
    claimed_at = @claimedAt, claim_epoch = @claimEpoch
  WHERE request_id = @requestId`;

/** Says how the entry is counted; null for one that is not this till's business. */
export function applyRequestEntryInTx(
  db: Db,
  me: Device,
  { head, lines }: RequestEntry,
  now: string,
): 'requestsInserted' | 'requestsUpdated' | null {
  const { tenantId } = me;
  const known = findRequest(db, head.requestId);
  if (!known) {
    // A request that this very device made is not rebuilt from the feed when its row is absent
    // here.
    if (head.requesterDeviceId === me.deviceId || head.sourceOutletId !== me.outletId) return null;
    const requesterRegisterId = textIn(head, 'requesterRegisterId');
    insertPendingRequest(
      db,
      { ...head, requesterRegisterId, tenantId, direction: 'in', createdAt: now },
      lines,
    );
  } else if (known.tenantId !== tenantId) {
    // The updates below match on request_id alone, so a row of another tenant has to be turned
    // away here.
    return null;
  } else if (head.status === 'pending' && known.status !== 'pending') {
    // The cloud has not heard yet how it ended here.
    db.run(TAKE_OWNERS_WORD, head);
    return 'requestsUpdated';
  }
  // Runs after a fresh insert too: insertPendingRequest writes 'pending' and no approval, ending
  // or claim, so an entry that is already fulfilled gets its real state here.
  db.run(TAKE_ALL, head);
  for (const line of lines) setQuantityFulfilled(db, head.requestId, line.lineId, line.quantityFulfilled);
  return known ? 'requestsUpdated' : 'requestsInserted';
}
