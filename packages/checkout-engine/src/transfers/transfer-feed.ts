/*
 * Brings a page of the cloud's transfer feed into the local tables. Each transfer takes one of two
 * paths: one sent by this device has its standing, receipts and travelling units updated, and one
 * from elsewhere is inserted or followed as incoming. Requests on the page go through
 * applyRequestEntryInTx, and the cursors are stored last, in the same transaction. Receipts made
 * here may be ahead of the cloud, so the status of an incoming transfer is worked out from the
 * receipts held locally and not simply copied. Pages may overlap: known receipts are skipped.
 */
import { asText, type JsonRecord } from '@kavru/domain/json-values';
import { type Device, getDevice } from '../devices/identity.ts';
import { serialsIn } from '../purchasing/stored-serials.ts';
import { isFeedPosition } from '../shared-tills/cloud-values.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { requestEntries, type TransferEntry, transferEntries } from './feed-entries.ts';
import {
  findReceipt,
  insertReceipt,
  insertReceiptLine,
  receiptLinesOf,
  receiptsOf,
  recomputeLineTotals,
  serialsArrived,
  setLineTotals,
} from './receipt-records.ts';
import { applyRequestEntryInTx } from './request-feed.ts';
import {
  findTransfer,
  insertTransferLine,
  isFinal,
  isUnsent,
  type TransferRecord,
  type TransferStatus,
  transferLines,
} from './transfer-records.ts';

/** What the feed of transfers changed on this till. */
export interface TransferFeedCounts {
  inserted: number;
  updated: number;
  /** Transfers that this till may not receive any more without asking again. */
  released: number;
  requestsInserted: number;
  requestsUpdated: number;
}

/**
 * The keys double as the names of changes that applyEntry and applyRequestEntryInTx return, so a
 * new kind of change needs a field here.
 */
export function noFeedCounts(): TransferFeedCounts {
  return { inserted: 0, updated: 0, released: 0, requestsInserted: 0, requestsUpdated: 0 };
}

/**
 * A null parameter leaves the stored value alone through coalesce. On the very first page a
 * missing cursor starts at '0'.
 */
const STORE_STATE = `INSERT INTO transfer_sync_state (tenant_id, cursor, request_cursor, destinations_json, updated_at)
  VALUES (@tenantId, coalesce(@cursor, '0'), coalesce(@requestCursor, '0'), @destinations, @now)
  ON CONFLICT (tenant_id) DO UPDATE SET cursor = coalesce(@cursor, cursor),
    request_cursor = coalesce(@requestCursor, request_cursor),
    destinations_json = coalesce(@destinations, destinations_json), updated_at = @now`;

/** One page with its cursors, whole or not at all. The cloud's copy holds, except for what this till did itself. */
export function applyTransferFeed(
  db: Db,
  tenantId: string,
  deviceId: string,
  page: JsonRecord,
): TransferFeedCounts {
  const me = getDevice(db, deviceId, tenantId);
  return withTransaction(db, () => {
    const now = new Date().toISOString();
    // Counting happens per change and not per entry: one transfer that is updated and lost to this
    // till raises both `updated` and `released`.
    const counts = noFeedCounts();
    for (const entry of transferEntries(page.transfers)) {
      for (const change of applyEntry(db, me, entry, now)) counts[change] += 1;
    }
    for (const entry of requestEntries(page.requests)) {
      const change = applyRequestEntryInTx(db, me, entry, now);
      if (change) counts[change] += 1;
    }
    const cursor = asText(page.cursor);
    // A cursor that is not a valid feed position becomes null, so the old one stays and the next
    // pull starts from there again. Stored together with the entries, a cursor cannot move past a
    // page that failed.
    db.run(STORE_STATE, {
      tenantId,
      cursor: isFeedPosition(cursor) ? cursor : null,
      requestCursor: isFeedPosition(page.requestCursor) ? page.requestCursor : null,
      destinations: page.destinations ? JSON.stringify(page.destinations) : null,
      now,
    });
    return counts;
  });
}

function applyEntry(db: Db, me: Device, entry: TransferEntry, now: string): (keyof TransferFeedCounts)[] {
  const known = findTransfer(db, entry.head.transferId);
  // The later updates match on transfer_id alone, so a transfer of another tenant is left out
  // here.
  if (known && known.tenantId !== me.tenantId) return [];
  if (entry.head.fromDeviceId === me.deviceId) {
    // The till's own transfer is never created from the feed, and one that is still unsent here is
    // not touched.
    if (known?.direction !== 'out' || isUnsent(known.status)) return [];
    followOwnTransfer(db, known, entry, now);
    return ['updated'];
  }
  if (!known) {
    insertInbound(db, me.tenantId, entry);
    return ['inserted'];
  }
  if (known.direction === 'out') return [];
  const { released, ...claim } = claimAfter(known, entry, me, now);
  followInbound(db, known, entry, me);
  // The computed claim is spread last so that it replaces the holder and release time in the head;
  // the other order would let the cloud's values win over a claim still held here.
  db.run(SET_CLAIM, { ...entry.head, ...claim });
  return released ? ['updated', 'released'] : ['updated'];
}

const SET_STANDING = `UPDATE stock_transfer
  SET status = @status, closed_at = @closedAt, close_note = @closeNote, cloud_seq = @seq WHERE transfer_id = @transferId`;

const SET_RECEIVER = `UPDATE stock_transfer SET received_at = @receivedAt, received_by_staff_id = @receivedByStaffId,
    received_device_id = @receivedByDeviceId, receive_reason = @receiveReason, receive_note = @receiveNote
  WHERE transfer_id = @transferId`;

// What this till sent

const SET_HOLDER =
  'UPDATE stock_transfer SET claimed_by_device_id = @claimedByDeviceId WHERE transfer_id = @transferId';

/**
 * Receipts have to be stored before the units are settled, because settleSentUnits reads from them
 * which serials arrived. The status is taken straight from the cloud, as the receiving is done
 * elsewhere.
 */
function followOwnTransfer(db: Db, transfer: TransferRecord, entry: TransferEntry, now: string): void {
  db.run(SET_STANDING, entry.head);
  db.run(SET_HOLDER, entry.head);
  takeReceiver(db, entry);
  addReceipts(db, entry);
  settleSentUnits(db, transfer, isFinal(entry.head.status), now);
}

// A unit that came back meanwhile, and left again with another transfer, is that transfer's.
const SETTLE_UNIT = `UPDATE product_serial SET status = 'gone', updated_at = @now
  WHERE tenant_id = @tenantId AND product_id = @productId AND serial = @serial
    AND status = 'in_transit' AND outlet_id = @fromOutletId
    AND @transferId = (SELECT e.document_id FROM serial_event e WHERE e.serial_id = product_serial.serial_id
      ORDER BY e.rowid DESC LIMIT 1)`;

/** Units that arrived, or never will, are no longer on their way. The receiver has written their history. */
function settleSentUnits(db: Db, transfer: TransferRecord, isOver: boolean, now: string): void {
  // While the transfer is open, just the serials named in receipts are settled; once it is over,
  // all that were sent are, including those that never arrived. A unit must still be 'in_transit'
  // to be changed, so a repeated page does nothing to it.
  const { tenantId, transferId, fromOutletId } = transfer;
  const receiptLines = receiptLinesOf(db, transferId);
  for (const { lineId, productId, serialsJson } of transferLines(db, transferId)) {
    if (serialsJson === null) continue;
    for (const serial of isOver ? serialsIn(serialsJson) : serialsArrived(receiptLines, lineId)) {
      db.run(SETTLE_UNIT, { tenantId, productId, serial, fromOutletId, transferId, now });
    }
  }
}

// What other tills sent

const INSERT_INBOUND = `INSERT INTO stock_transfer
  (transfer_id, tenant_id, direction, number, status, from_outlet_id, from_register_id, from_device_id,
   to_outlet_id, to_register_id, note, created_at, sent_at, sent_by_staff_id, claimed_by_device_id, request_id)
  VALUES (@transferId, @tenantId, 'in', @number, @status, @fromOutletId, @fromRegisterId, @fromDeviceId,
   @toOutletId, @toRegisterId, @note, @sentAt, @sentAt, @sentByStaffId, @claimedByDeviceId, @requestId)`;

/**
 * Lines go in before the receipts, since addReceipts drops receipt lines whose transfer line it
 * cannot find. The status is written again at the end because derivedStatus needs the receipts in
 * place. For want of another time, created_at takes the time of sending.
 */
function insertInbound(db: Db, tenantId: string, entry: TransferEntry): void {
  const { head } = entry;
  db.run(INSERT_INBOUND, { ...head, tenantId });
  db.run(SET_RECEIVER, head);
  for (const line of entry.lines) insertTransferLine(db, head.transferId, line);
  addReceipts(db, entry);
  db.run(SET_STANDING, { ...head, status: derivedStatus(db, entry) });
}

function followInbound(db: Db, known: TransferRecord, entry: TransferEntry, me: Device): void {
  // Either sign is enough: the transfer names this device as its receiver, or a receipt made here
  // is stored. The cloud's receiver then does not replace the local one.
  const receivedHere =
    known.receivedDeviceId === me.deviceId ||
    receiptsOf(db, known.transferId).some((receipt) => receipt.local);
  if (!receivedHere) takeReceiver(db, entry);
  addReceipts(db, entry);
  // If this till has received everything and the page still says 'sent' without receipts, the
  // local 'received' is kept; otherwise the goods would look open again. A transfer closed in the
  // cloud is taken as closed all the same.
  const cloudIsBehind = receivedHere && entry.receipts.length === 0 && entry.head.status !== 'closed';
  db.run(SET_STANDING, { ...entry.head, status: cloudIsBehind ? known.status : derivedStatus(db, entry) });
}

const SET_CLAIM = `UPDATE stock_transfer SET to_register_id = @toRegisterId, claimed_at = @claimedAt,
    claimed_by_device_id = @claimedByDeviceId, claim_released_at = @claimReleasedAt
  WHERE transfer_id = @transferId`;

/** This till loses a transfer when a later grant names another till or none, or when it is addressed anew. */
function claimAfter(known: TransferRecord, { head, namesHolder }: TransferEntry, me: Device, now: string) {
  // A set claimedAt marks a claim that this till holds, as opposed to a holder that is merely
  // known from the cloud.
  const wasHeld = known.claimedAt !== null;
  // The epoch tells a later grant from an old page. With epoch 2 held here, an entry with epoch 3
  // that names another till ends the claim, while one with epoch 2 does not. An entry that says
  // nothing about a holder cannot end it either.
  const isStale =
    wasHeld &&
    namesHolder &&
    head.claimedByDeviceId !== me.deviceId &&
    head.claimEpoch > (known.claimEpoch ?? 0);
  const isReaddressed =
    !wasHeld && known.toRegisterId === me.registerId && head.toRegisterId !== me.registerId;
  // A closed transfer is not reported as released, since there is nothing left to receive, though
  // a stale claim on it is still cleared.
  const released = (isStale || isReaddressed) && head.status !== 'closed';
  const holderInCloud = namesHolder ? head.claimedByDeviceId : known.claimedByDeviceId;
  // A claim that still stands keeps its holder, with this device filled in if none was stored. In
  // the other cases the cloud's holder is taken, or the known one when the entry names none.
  return {
    released,
    claimedAt: isStale ? null : known.claimedAt,
    claimedByDeviceId: wasHeld && !isStale ? (known.claimedByDeviceId ?? me.deviceId) : holderInCloud,
    claimReleasedAt: released ? (head.claimReleasedAt ?? now) : known.claimReleasedAt,
  };
}

// Receipts

/** Who received last; and what came, where the entry has only totals. */
function takeReceiver(db: Db, { head, lines, receipts }: TransferEntry): void {
  db.run(SET_RECEIVER, head);
  // Totals of the entry are used only in the absence of receipts. With receipts, addReceipts
  // computes the totals from what is stored, which may include receipts the cloud does not know.
  if (receipts.length === 0) for (const line of lines) setLineTotals(db, head.transferId, line);
}

function addReceipts(db: Db, { head: { transferId }, receipts }: TransferEntry): void {
  if (receipts.length === 0) return;
  const lineIds = new Set(transferLines(db, transferId).map((line) => line.lineId));
  for (const { lines, ...receipt } of receipts) {
    // A receipt already stored is left as it is, so one made here keeps its local mark when the
    // cloud sends it back, and no quantity is counted twice.
    if (findReceipt(db, receipt.receiptId)) continue;
    insertReceipt(db, { ...receipt, transferId, local: false, damagedValue: null });
    for (const line of lines) {
      // A receipt line without a matching line in this transfer is dropped, while its receipt is
      // kept.
      if (lineIds.has(line.lineId)) insertReceiptLine(db, { ...line, receiptId: receipt.receiptId });
    }
  }
  // Runs once after the loop and works from the stored receipts, so it is right even if all of the
  // page's receipts were known already.
  recomputeLineTotals(db, transferId);
}

/** This till may hold a receipt that the cloud has not seen yet. */
function derivedStatus(db: Db, { head, receipts }: TransferEntry): TransferStatus {
  // Without receipts in the entry the cloud's status is taken as it is. Otherwise one final
  // receipt is enough for 'received': if the cloud knows a single partial receipt and this till
  // also holds a final one, the result is 'received' and not 'partially_received'.
  const held = receipts.length === 0 ? [] : receiptsOf(db, head.transferId);
  if (head.status === 'closed' || held.length === 0) return head.status;
  return held.some((receipt) => receipt.final) ? 'received' : 'partially_received';
}
