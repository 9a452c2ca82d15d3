/*
 * Guards and records the life of an answer to a stock request, from the claim through the draft to
 * the goods that are sent. A grant is noted first, requestForDraft then checks that this till
 * holds it, and the draft is linked to the request. Sending ends in markRequestFulfilled, which
 * spreads the quantities over the request's lines and gives up both link and claim. None of these
 * functions opens a transaction of its own, so a caller that needs several writes to hold together
 * must supply one.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY, quantityOf, smallerOf } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { TransferRequestNotClaimedError, TransferRequestStateError } from './errors.ts';
import {
  findRequest,
  loadRequest,
  openDraftOf,
  type RequestRecord,
  requestLines,
  setQuantityFulfilled,
} from './request-records.ts';

// What ties a transfer to the request that it answers.

export const GOES_TO_REQUESTER = 'a transfer answering a request goes to the outlet that asked';

const CLAIM = `UPDATE stock_transfer_request SET claimed_by_device_id = ?, claimed_at = ?, claim_epoch = ?
  WHERE request_id = ? AND tenant_id = ?`;

/** Notes the cloud's grant. A request that this till does not hold is left alone. */
export function markTransferRequestClaimed(
  db: Db,
  tenantId: string,
  requestId: string,
  claim: { deviceId: string; claimedAt: string | null; claimEpoch?: number | undefined },
): void {
  // The tenant is part of the match, so an unknown id or another tenant's request changes no row.
  // A grant without an epoch is stored as epoch 0.
  db.run(CLAIM, claim.deviceId, claim.claimedAt, claim.claimEpoch ?? 0, requestId, tenantId);
}

/** Refuses unless this till may prepare a transfer in answer now. */
export function requestForDraft(
  db: Db,
  tenantId: string,
  requestId: string,
  me: { outletId: string; deviceId: string },
  toOutletId: string,
): RequestRecord {
  // The claim is tested last, so that the till is told to claim a request only when nothing else
  // stands in the way. A claim could not cure any of the earlier refusals.
  const request = loadRequest(db, tenantId, requestId);
  const { status, claimedByDeviceId: holder } = request;
  if (request.direction !== 'in' || request.sourceOutletId !== me.outletId) {
    throw new TransferRequestStateError("this request is not addressed to this till's outlet");
  }
  if (status !== 'pending') throw new TransferRequestStateError(`a ${status} request cannot be fulfilled`);
  if (openDraftOf(db, request)) {
    throw new TransferRequestStateError('a draft transfer was already prepared from this request');
  }
  if (toOutletId !== request.requesterOutletId) throw new TransferRequestStateError(GOES_TO_REQUESTER);
  if (holder === me.deviceId) return request;
  throw new TransferRequestNotClaimedError(
    holder === null
      ? 'claim this request (online) before preparing a transfer from it'
      : 'another till of this outlet is already preparing a transfer for this request',
  );
}

const LINK = 'UPDATE stock_transfer_request SET draft_transfer_id = ? WHERE request_id = ?';
/**
 * Matching on the draft as well keeps a link that has since moved to another transfer: dropping
 * draft A does nothing once the request points at draft B.
 */
const UNLINK = `UPDATE stock_transfer_request SET draft_transfer_id = NULL
  WHERE draft_transfer_id = ? AND request_id = ?`;

export function linkDraftToRequest(db: Db, requestId: string, transferId: string): void {
  db.run(LINK, transferId, requestId);
}

export function unlinkDraftFromRequest(db: Db, requestId: string, transferId: string): void {
  db.run(UNLINK, transferId, requestId);
}

/**
 * The claim epoch stays as it is, while holder, claim time and draft link are emptied.
 */
const LET_GO = `UPDATE stock_transfer_request
  SET draft_transfer_id = NULL, claimed_by_device_id = NULL, claimed_at = NULL WHERE request_id = ?`;
const FULFIL = `UPDATE stock_transfer_request
  SET status = 'fulfilled', fulfilled_transfer_id = ?, fulfilled_transfer_number = ?, fulfilled_at = ?
  WHERE request_id = ?`;

/** Serves the request's lines in their order. What stays open may be answered again, under a new claim. */
export function markRequestFulfilled(
  db: Db,
  requestId: string,
  sent: {
    transferId: string;
    number: string;
    at: string;
    lines: readonly { productId: string; quantity: string }[];
  },
): void {
  // An unknown request, or one that has ended in the meantime, is skipped without an error, so the
  // transfer itself can still be sent.
  if (findRequest(db, requestId)?.status !== 'pending') return;
  // Quantities are pooled by product, because one product may come in several sent lines, for
  // example one for each lot.
  const left = new Map<string, Fixed>();
  for (const { productId, quantity } of sent.lines) {
    left.set(productId, quantityOf(quantity).add(left.get(productId) ?? NO_QUANTITY));
  }
  let isCovered = true;
  // Earlier lines are served first. If two lines of one product want 4 and 3 and 5 were sent, the
  // first gets 4, the second gets the 1 that is left, and isCovered turns false. Goods beyond what
  // was asked, or of a product nobody asked for, stay in the pool and are recorded nowhere on the
  // request.
  for (const { lineId, productId, quantityFulfilled, quantityRemaining } of requestLines(db, requestId)) {
    const wanted = quantityOf(quantityRemaining);
    const available = left.get(productId) ?? NO_QUANTITY;
    const applied = smallerOf(available, wanted);
    setQuantityFulfilled(db, requestId, lineId, quantityOf(quantityFulfilled).add(applied).toString());
    left.set(productId, available.sub(applied));
    isCovered &&= applied.eq(wanted);
  }
  // Letting go happens even when lines stay open: the request is then still pending, without
  // holder or draft, and can be claimed again.
  db.run(LET_GO, requestId);
  if (isCovered) db.run(FULFIL, sent.transferId, sent.number, sent.at, requestId);
}
