/*
 * Keeps the transfers and the stock requests on two shelves, one record for each id. Events from
 * the tills create and advance the records, and a transfer that names a request also fills that
 * request's lines. The routes hand changed records to the tills concerned and let a till take a
 * claim or, for requests, give it up. Claims on stored records move through heldBy, which raises
 * the epoch when the holder changes.
 */
import { smallerOf, sumOfStored } from '@kavru/checkout-engine/amounts';
import type { Db } from '@kavru/checkout-engine/store/db';
import { Fixed } from '@kavru/decimal/fixed';
import { isFilledText, type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { type Call, type EventReaders, Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { shelf } from './memory.ts';
import { outletsWithTills } from './outlets.ts';

// Transfers and requests for stock, built from what the tills tell. Of an outlet's tills, the first to claim one
// receives or answers it. The tills' own fields pass through unread.

interface Claimable extends JsonRecord {
  status: string;
  claimedByDeviceId: string | null;
  claimedAt: string | null;
  /** Grows whenever the claim changes hands. */
  claimEpoch: number;
}

/**
 * Spread after a till's own fields, so that a payload cannot bring a claim with it.
 */
const UNCLAIMED = { claimedByDeviceId: null, claimedAt: null, claimEpoch: 0 };

const transfers = shelf<Claimable>('transfers');
const requests = shelf<Claimable>('transfer-requests');

function getTransfer(db: Db, transferId: string): Claimable {
  const transfer = transfers.get(db, transferId);
  if (!transfer) throw new Refusal(404, 'transfer_not_found');
  return transfer;
}

function getRequest(db: Db, requestId: string): Claimable {
  const request = requests.get(db, requestId);
  if (!request) throw new Refusal(404, 'transfer_request_not_found');
  return request;
}

/**
 * The same holder gets the record back untouched, so a repeated claim keeps its time and epoch.
 * Releasing counts as a change too: from epoch 0, a claim gives 1, its release 2 and the next
 * claim 3. A null deviceId also clears claimedAt.
 */
function heldBy(record: Claimable, deviceId: string | null): Claimable {
  if (record.claimedByDeviceId === deviceId) return record;
  const claimedAt = deviceId && new Date().toISOString();
  return { ...record, claimedByDeviceId: deviceId, claimedAt, claimEpoch: record.claimEpoch + 1 };
}

// What the tills tell

export const transferEvents: EventReaders = {
  'transfer.sent': (db, payload, { deviceId }) => {
    const sent = recordIn(payload, 'transfer');
    const transfer = { ...sent, ...UNCLAIMED, fromDeviceId: deviceId, sentByStaffId: sent.staffId };
    transfers.put(db, textIn(sent, 'transferId'), { ...transfer, status: 'in_transit', receipts: [] });
    if (isFilledText(sent.requestId)) serveRequest(db, sent.requestId, sent);
  },

  'transfer.received': (db, payload, { deviceId }) => {
    const receipt = recordIn(payload, 'transfer');
    const transferId = textIn(receipt, 'transferId');
    const transfer = getTransfer(db, transferId);
    // The till that reports the receipt becomes the holder, whether or not it had claimed first.
    // The fields at the top show the latest receipt, while the list keeps the earlier partial ones
    // as well.
    transfers.put(db, transferId, {
      ...heldBy(transfer, deviceId),
      status: receipt.final ? 'received' : 'partially_received',
      receivedAt: receipt.receivedAt,
      receivedByStaffId: receipt.staffId,
      receivedByDeviceId: deviceId,
      receiveReason: receipt.reason,
      receiveNote: receipt.note,
      receipts: [...recordsIn(transfer.receipts), { ...receipt, deviceId }],
    });
  },

  'transfer.requested': (db, payload, { deviceId }) => {
    const asked = recordIn(payload, 'request');
    const asker = { requesterDeviceId: deviceId, requestedByStaffId: asked.staffId };
    requests.put(db, textIn(asked, 'requestId'), { ...asked, ...asker, ...UNCLAIMED, status: 'pending' });
  },

  'transfer.request_cancelled': (db, payload) => {
    const told = recordIn(payload, 'request');
    endRequest(db, told, { status: 'cancelled', cancelledAt: told.cancelledAt, cancelReason: told.reason });
  },

  'transfer.request_declined': (db, payload) => {
    const told = recordIn(payload, 'request');
    endRequest(db, told, { status: 'declined', declinedAt: told.declinedAt, declineReason: told.reason });
  },
};

/** The first end to arrive holds. */
function endRequest(db: Db, told: JsonRecord, end: JsonRecord): void {
  const requestId = textIn(told, 'requestId');
  const request = getRequest(db, requestId);
  // An end that comes after the request was fulfilled, cancelled or declined is dropped without an
  // error. An unknown request is refused by getRequest.
  if (request.status === 'pending') requests.put(db, requestId, { ...heldBy(request, null), ...end });
}

/** Serves the request's lines in their order. What stays open may be answered again, under a new claim. */
function serveRequest(db: Db, requestId: string, sent: JsonRecord): void {
  const request = requests.get(db, requestId);
  // Unlike getRequest, this lets an unknown or ended request pass quietly: the transfer is already
  // stored and stands without it.
  if (request?.status !== 'pending') return;
  const quantityOf = (text: unknown = '0') => Fixed.fromString(String(text), QUANTITY_SCALE);
  const goods = recordsIn(sent.lines).map((line) => ({
    productId: line.productId,
    quantity: textIn(line, 'quantity'),
  }));
  const sentOf = (productId: unknown) =>
    sumOfStored(
      goods.filter((line) => line.productId === productId),
      'quantity',
      QUANTITY_SCALE,
    );

  // What the transfer still has of each product, shared by the lines that ask for it, so no goods
  // count twice. With lines of 5 and 4 and 7 sent, the first gets 5 and the second 2; the request
  // stays pending until 2 more arrive.
  const left = new Map<unknown, Fixed>();
  let isCovered = true;
  const lines = recordsIn(request.lines).map((line) => {
    const before = quantityOf(line.quantityFulfilled);
    const wanted = quantityOf(line.quantity).sub(before);
    const available = left.get(line.productId) ?? sentOf(line.productId);
    const served = smallerOf(wanted, available);
    left.set(line.productId, available.sub(served));
    // Stays false after one short line, yet later lines are still served. A line filled earlier
    // wants 0 and counts as covered.
    isCovered &&= served.eq(wanted);
    return { ...line, quantityFulfilled: before.add(served).toString() };
  });
  const fulfilled = {
    status: 'fulfilled',
    fulfilledTransferId: sent.transferId,
    fulfilledTransferNumber: sent.number,
    fulfilledAt: sent.sentAt,
  };
  // Freeing the claim lets another till of the source outlet answer the rest. When lines are still
  // short, nothing is spread here and the status remains pending.
  requests.put(db, requestId, { ...heldBy(request, null), lines, ...(isCovered && fulfilled) });
}

// What the tills ask

function feed({ db, till: { deviceId, outletId }, query }: Call): object {
  // Each shelf has its own cursor. The records are filtered after paging, so a page may come out
  // empty for this till while more is true, and the cursors still move on.
  const sent = transfers.page(db, query.get('since'));
  const asked = requests.page(db, query.get('requestsSince'));
  return {
    transfers: sent.records.filter((one) => one.fromDeviceId === deviceId || one.toOutletId === outletId),
    requests: asked.records.filter(
      (one) => one.requesterDeviceId === deviceId || one.sourceOutletId === outletId,
    ),
    destinations: { outlets: outletsWithTills(db) },
    cursor: String(sent.cursor),
    requestCursor: String(asked.cursor),
    more: sent.more || asked.more,
  };
}

/**
 * With no holder, the asking till's own id stands in, so the comparison holds.
 */
const isFreeFor = ({ claimedByDeviceId: holder }: Claimable, deviceId: string) =>
  (holder ?? deviceId) === deviceId;

export const transferRoutes: Routes = {
  'GET /v1/transfers/sync': feed,

  'POST /v1/transfers/:id/claim': ({ db, till: { deviceId, outletId, registerId }, id }) => {
    const transfer = getTransfer(db, id);
    // A transfer that names no register is open to every till of its destination outlet.
    const isAddressed =
      transfer.toOutletId === outletId && (transfer.toRegisterId ?? registerId) === registerId;
    if (!isAddressed) throw new Refusal(409, 'transfer_wrong_destination');
    // Since a receipt makes its till the holder, other tills are refused after a partial one too,
    // while the holder may claim again.
    if (!isFreeFor(transfer, deviceId)) throw new Refusal(409, 'transfer_already_received');
    const { claimEpoch } = transfers.put(db, id, heldBy(transfer, deviceId));
    return { claimEpoch };
  },

  'POST /v1/transfer-requests/:id/claim': ({ db, till: { deviceId, outletId }, id }) => {
    const request = getRequest(db, id);
    if (request.sourceOutletId !== outletId || request.status !== 'pending') {
      throw new Refusal(409, 'transfer_request_state');
    }
    if (!isFreeFor(request, deviceId)) throw new Refusal(409, 'transfer_request_already_claimed');
    const { claimedAt, claimEpoch } = requests.put(db, id, heldBy(request, deviceId));
    return { claimedAt, claimEpoch };
  },

  'POST /v1/transfer-requests/:id/release-claim': ({ db, till, id }) => {
    const request = getRequest(db, id);
    // A till that is not the holder changes nothing and gets the same empty answer, so a repeated
    // release does not raise the epoch.
    if (request.claimedByDeviceId === till.deviceId) requests.put(db, id, heldBy(request, null));
    return {};
  },
};
