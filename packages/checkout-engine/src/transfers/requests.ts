/*
 * Lets a till ask another outlet for stock, take such a request back, or turn down one that it was
 * asked. Each action checks permission and the state of the request before it opens a transaction,
 * and a repeated call gives back the request as it stands. Within the transaction the row changes
 * first; report then queues the event for the cloud, writes the audit entry and reads the request
 * back. Thus the change, its event and its result belong to the same step.
 */
import { isUuid, newId } from '@kavru/domain/ids-and-hashes';
import { TRANSFER_LINES_MAX } from '@kavru/domain/input-limits';
import { getProduct } from '../catalogue/product-record.ts';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { cutText, permittedAuthor } from '../input-rules.ts';
import { positiveQuantity } from '../purchasing/amounts.ts';
import { documentNumber } from '../purchasing/document-numbers.ts';
import { nonBlank, type OptionalText } from '../purchasing/request-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { TransferRequestSourceError, TransferRequestStateError } from './errors.ts';
import {
  findRequest,
  getTransferRequest,
  insertPendingRequest,
  loadRequest,
  openDraftOf,
  type TransferRequest,
} from './request-records.ts';
import { MAX_PLACE_ID } from './transfer-records.ts';

// A till asks another outlet for stock. It needs no connection for that: the request travels with the outbox.

const MAX_TEXT = 500;

/**
 * The caller chooses requestId, and that is what makes a repeated call recognisable.
 */
export interface CreateTransferRequest extends StaffRequest {
  requestId: string;
  sourceOutletId: string;
  lines: readonly { productId: string; quantity: string }[];
  note?: OptionalText;
}

/**
 * Hands out one number per tenant in a single statement: the first request inserts 1 and returns
 * it, the next raises it to 2 and returns that.
 */
const DRAW = `INSERT INTO transfer_request_counter (tenant_id, last_number) VALUES (?, 1)
  ON CONFLICT (tenant_id) DO UPDATE SET last_number = last_number + 1 RETURNING last_number AS drawn`;

export function createTransferRequest(ctx: EngineContext, params: CreateTransferRequest): TransferRequest {
  const { db } = ctx;
  const { tenantId, deviceId, requestId } = params;
  // Permission is checked before the lookup, so a staff member without it does not even get an
  // existing request back.
  const author = permittedAuthor(ctx, params, 'stock.transfer_request', 'request stock from another outlet');
  if (!isUuid(requestId)) throw new RangeError('requestId must be a UUID');
  // The same id again returns the first request without comparing lines or note and without a
  // second event. An id that belongs to another tenant or to an incoming request is refused,
  // because it names something this till did not make.
  const known = findRequest(db, requestId);
  if (known) {
    if (known.tenantId !== tenantId || known.direction === 'in') {
      throw new TransferRequestStateError('request id already used');
    }
    return getTransferRequest(db, tenantId, requestId, deviceId);
  }
  const { outletId: requesterOutletId, registerId: requesterRegisterId } = getDevice(db, deviceId, tenantId);
  const sourceOutletId = checkedSource(params.sourceOutletId, requesterOutletId);
  const lines = checkedLines(db, params);
  const note = nonBlank(params.note);
  if (note !== null && note.length > MAX_TEXT)
    throw new RangeError(`the note is at most ${MAX_TEXT} characters`);

  // Input is fully checked by now, so a bad line or note does not draw a number. Drawing inside
  // the transaction means that a failed insert also undoes the step of the counter.
  return withTransaction(db, () => {
    const at = new Date().toISOString();
    const number = documentNumber('DT', db.get<{ drawn: number }>(DRAW, tenantId)!.drawn);
    // Used twice, for the row and for the message to the cloud, so that both carry the same
    // number, outlets and time.
    const asked = {
      requestId,
      number,
      requesterOutletId,
      requesterRegisterId,
      sourceOutletId,
      note,
      requestedAt: at,
    };
    const asker = { tenantId, requesterDeviceId: deviceId, requestedByStaffId: author.staffId };
    insertPendingRequest(db, { ...asked, ...asker, direction: 'out', createdAt: at }, lines);
    // The cloud is told the complete lines, while the audit entry keeps just their count.
    return report(ctx, author, {
      requestId,
      at,
      eventType: 'transfer.requested',
      action: 'transfer_request.created',
      told: { ...asked, lines },
      detail: { number, sourceOutletId, lines: lines.length },
    });
  });
}

/**
 * The outlet is judged by its text alone: not blank, not over MAX_PLACE_ID, and not the till's own
 * outlet. The own-outlet test uses the value that nonBlank returned, which is also the one stored.
 */
function checkedSource(given: string, ownOutletId: string): string {
  const outletId = nonBlank(given);
  if (outletId === null || outletId.length > MAX_PLACE_ID) {
    throw new TransferRequestSourceError('choose the outlet to ask');
  }
  if (outletId === ownOutletId)
    throw new TransferRequestSourceError('a request asks another outlet, not this one');
  return outletId;
}

/**
 * Number, SKU and name are copied from the catalogue into the line. Lines are numbered from 1 in
 * the order given, and two lines of the same product stay separate; markRequestFulfilled later
 * serves them in that order.
 */
function checkedLines(db: Db, { tenantId, lines }: CreateTransferRequest) {
  if (lines.length === 0) throw new RangeError('a request needs at least one line');
  if (lines.length > TRANSFER_LINES_MAX)
    throw new RangeError(`a request has at most ${TRANSFER_LINES_MAX} lines`);
  return lines.map((line, index) => {
    const { productId, sku, nameFr } = getProduct(db, line.productId, tenantId);
    const quantity = positiveQuantity(line.quantity, 'requested quantity').toString();
    return { lineId: newId(), lineNo: index + 1, productId, sku, nameFr, quantity };
  });
}

/**
 * Serves both cancelling and declining. The reason is needed for a pending request, but is not
 * looked at when the request has already ended that way.
 */
export interface EndTransferRequest extends StaffRequest {
  requestId: string;
  reason: string;
}

const CANCEL = `UPDATE stock_transfer_request SET status = 'cancelled', cancelled_at = ?, cancel_reason = ?
  WHERE request_id = ?`;

export function cancelTransferRequest(ctx: EngineContext, params: EndTransferRequest): TransferRequest {
  const { db } = ctx;
  const { tenantId, deviceId, requestId } = params;
  const author = permittedAuthor(ctx, params, 'stock.transfer_request', 'cancel a transfer request');
  const { direction, status, number } = loadRequest(db, tenantId, requestId);
  // An incoming row is a copy of another till's request; this side can decline it but not cancel
  // it.
  if (direction === 'in')
    throw new TransferRequestStateError('only the till that made a request can cancel it');
  // A second cancel keeps the first time and reason, and queues no further event.
  if (status === 'cancelled') return getTransferRequest(db, tenantId, requestId, deviceId);
  // A request that was served in part is still pending, so what remains open can be cancelled.
  if (status !== 'pending') throw new TransferRequestStateError(`a ${status} request cannot be cancelled`);
  const reason = nonBlank(params.reason);
  if (reason === null) throw new RangeError('a reason is required to cancel a request');

  return withTransaction(db, () => {
    const at = new Date().toISOString();
    // A long reason is cut to MAX_TEXT for the row and the cloud and does not raise an error,
    // unlike an overlong note at creation. The audit detail gets the uncut text.
    const kept = cutText(reason, MAX_TEXT);
    db.run(CANCEL, at, kept, requestId);
    return report(ctx, author, {
      requestId,
      at,
      eventType: 'transfer.request_cancelled',
      action: 'transfer_request.cancelled',
      told: { number, reason: kept, cancelledAt: at },
      detail: { number, reason },
    });
  });
}

const DECLINE = `UPDATE stock_transfer_request
  SET status = 'declined', declined_at = ?, declined_by_staff_id = ?, decline_reason = ? WHERE request_id = ?`;

/** Any till of the outlet that was asked may do it, without a claim. */
export function declineTransferRequest(ctx: EngineContext, params: EndTransferRequest): TransferRequest {
  const { db } = ctx;
  const { tenantId, deviceId, requestId } = params;
  const author = permittedAuthor(ctx, params, 'stock.transfer_request', 'decline a transfer request');
  const request = loadRequest(db, tenantId, requestId);
  const { status, number } = request;
  // The outlet comes from the device record and not from the caller, so a till cannot decline on
  // behalf of another outlet.
  const { outletId, registerId } = getDevice(db, deviceId, tenantId);
  if (request.direction !== 'in' || request.sourceOutletId !== outletId) {
    throw new TransferRequestStateError('only the outlet asked for stock can decline a request');
  }
  if (status === 'declined') return getTransferRequest(db, tenantId, requestId, deviceId);
  if (status !== 'pending') throw new TransferRequestStateError(`a ${status} request cannot be declined`);
  // An open draft would otherwise go on answering a request that has ended. A link to a transfer
  // that is no longer a draft does not block.
  if (openDraftOf(db, request)) {
    throw new TransferRequestStateError(
      'a draft transfer was prepared from this request: cancel the draft first',
    );
  }
  const reason = nonBlank(params.reason);
  if (reason === null) throw new RangeError('a reason is required to decline a request');

  return withTransaction(db, () => {
    const at = new Date().toISOString();
    const kept = cutText(reason, MAX_TEXT);
    db.run(DECLINE, at, author.staffId, kept, requestId);
    return report(ctx, author, {
      requestId,
      at,
      eventType: 'transfer.request_declined',
      action: 'transfer_request.declined',
      told: { number, outletId, registerId, reason: kept, declinedAt: at },
      detail: { number, reason },
    });
  });
}

/** Tells the cloud and the audit trail of a change, and gives the request as it is now. */
function report(
  ctx: EngineContext,
  author: Author,
  change: { requestId: string; at: string; eventType: string; told: object; action: string; detail: object },
): TransferRequest {
  // The staff member is added to each message here, so callers leave staffId out of `told`. It
  // must run after the row was written and inside the same transaction, since its return value is
  // read back from the tables.
  const { tenantId, deviceId, staffId } = author;
  const { requestId, eventType, action, detail } = change;
  const payload = { request: { requestId, ...change.told, staffId } };
  ctx.enqueue({ tenantId, deviceId, aggregateId: requestId, eventType, payload, occurredAt: change.at });
  ctx.audit({ ...author, action, subjectType: 'stock_transfer_request', subjectId: requestId, detail });
  return getTransferRequest(ctx.db, tenantId, requestId, deviceId);
}
