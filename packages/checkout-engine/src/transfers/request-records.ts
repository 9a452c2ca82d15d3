/*
 * Reads and writes stock requests and their lines, and builds the view of a request that callers
 * outside the tables get. Rows are read as RequestRecord, with the tenant; requestView drops the
 * tenant and adds the lines, the totals, the open draft and what this till may do next. Lookups by
 * id come in two kinds: findRequest ignores the tenant and leaves that check to its caller, while
 * loadRequest enforces it. The write helpers open no transaction, so head and lines stay together
 * only if the caller wraps them in one.
 */
import { atLeastZero, quantityOf } from '../amounts.ts';
import { quantitySum } from '../purchasing/amounts.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { TransferRequestNotFoundError } from './errors.ts';
import { type Direction, findTransfer, MAX_LISTED } from './transfer-records.ts';

/** All but the first are final. The owner rejects in the back office; the outlet that was asked declines. */
export const REQUEST_STATUSES = ['pending', 'fulfilled', 'declined', 'cancelled', 'rejected'] as const;
export type RequestStatus = (typeof REQUEST_STATUSES)[number];

interface RequestHead {
  requestId: string;
  direction: Direction;
  number: string;
  status: RequestStatus;
  requesterOutletId: string;
  requesterRegisterId: string;
  requesterDeviceId: string;
  /** The outlet that is asked to send. */
  sourceOutletId: string;
  note: string | null;
  requestedAt: string;
  requestedByStaffId: string | null;
  /**
   * May still name a transfer that is no longer a draft; openDraftOf decides whether the link
   * counts.
   */
  draftTransferId: string | null;
  fulfilledTransferId: string | null;
  fulfilledTransferNumber: string | null;
  fulfilledAt: string | null;
  declinedAt: string | null;
  declineReason: string | null;
  cancelledAt: string | null;
  cancelReason: string | null;
  approvedAt: string | null;
  rejectedAt: string | null;
  rejectReason: string | null;
  /** The one till that may answer it. */
  claimedByDeviceId: string | null;
  claimedAt: string | null;
}

/**
 * The row as stored. The tenant is kept out of RequestHead so that the view, which extends the
 * same head, does not carry it.
 */
export interface RequestRecord extends RequestHead {
  tenantId: string;
}

export interface RequestLineRecord {
  lineId: string;
  lineNo: number;
  productId: string;
  sku: string | null;
  nameFr: string | null;
  /**
   * Quantities are decimal text and go through quantityOf before any arithmetic.
   */
  quantity: string;
  quantityFulfilled: string;
}

/**
 * The request as callers see it. All fields added here are computed at reading time and are not
 * columns of the request.
 */
export interface TransferRequest extends RequestHead {
  draftTransferNumber: string | null;
  /** This outlet is asked and has not answered. */
  actionable: boolean;
  /**
   * True while the request is actionable and its holder is not the asking device. If the caller
   * gives no device, it is true for each actionable request, held or not.
   */
  claimNeeded: boolean;
  quantityTotal: string;
  quantityFulfilled: string;
  quantityRemaining: string;
  lines: (RequestLineRecord & { quantityRemaining: string })[];
}

const REQUESTS = `SELECT request_id AS requestId, tenant_id AS tenantId, direction, number, status,
    requester_outlet_id AS requesterOutletId, requester_register_id AS requesterRegisterId,
    requester_device_id AS requesterDeviceId, source_outlet_id AS sourceOutletId, note,
    requested_at AS requestedAt, requested_by_staff_id AS requestedByStaffId, draft_transfer_id AS draftTransferId,
    fulfilled_transfer_id AS fulfilledTransferId, fulfilled_transfer_number AS fulfilledTransferNumber,
    fulfilled_at AS fulfilledAt, declined_at AS declinedAt, decline_reason AS declineReason,
    cancelled_at AS cancelledAt, cancel_reason AS cancelReason, approved_at AS approvedAt,
    rejected_at AS rejectedAt, reject_reason AS rejectReason, claimed_by_device_id AS claimedByDeviceId,
    claimed_at AS claimedAt
  FROM stock_transfer_request`;
const REQUEST = `${REQUESTS} WHERE request_id = ?`;

/** Of whichever tenant. */
export function findRequest(db: Db, requestId: string): RequestRecord | undefined {
  // Callers use the row of a foreign tenant to notice that an id is already taken, which a filter
  // on the tenant would hide from them.
  return db.get<RequestRecord>(REQUEST, requestId);
}

export function loadRequest(db: Db, tenantId: string, requestId: string): RequestRecord {
  const request = findRequest(db, requestId);
  // Another tenant's request gives the same error as one that does not exist.
  if (request?.tenantId === tenantId) return request;
  throw new TransferRequestNotFoundError(
    `transfer request ${requestId} not found (not pulled from the cloud yet?)`,
  );
}

const LINES = `SELECT line_id AS lineId, line_no AS lineNo, product_id AS productId, sku, name_fr AS nameFr,
    quantity, quantity_fulfilled AS quantityFulfilled
  FROM stock_transfer_request_line WHERE request_id = ? ORDER BY line_no`;

/**
 * Comes in line_no order, which markRequestFulfilled relies on when it serves the earlier lines
 * first. A line of 10 with 4 fulfilled has 6 remaining; atLeastZero is there for a line that got
 * more than it asked for.
 */
export function requestLines(db: Db, requestId: string): TransferRequest['lines'] {
  return db.all<RequestLineRecord>(LINES, requestId).map((line) => ({
    ...line,
    quantityRemaining: atLeastZero(
      quantityOf(line.quantity).sub(quantityOf(line.quantityFulfilled)),
    ).toString(),
  }));
}

/** The transfer that is being prepared in answer, as long as it is a draft. */
export function openDraftOf(db: Db, { draftTransferId }: RequestHead) {
  // A request without a link costs no lookup. A link to a transfer that was sent, or that cannot
  // be found, counts as no open draft, so a pending request can be prepared again.
  const transfer = draftTransferId === null ? undefined : findTransfer(db, draftTransferId);
  return transfer?.status === 'draft' ? transfer : null;
}

function requestView(
  db: Db,
  { tenantId: _tenantId, ...head }: RequestRecord,
  deviceId?: string,
): TransferRequest {
  const lines = requestLines(db, head.requestId);
  const draft = openDraftOf(db, head);
  // Direction 'in' is enough to know that this side is asked, since 'out' marks the requests made
  // here.
  const actionable = head.direction === 'in' && head.status === 'pending';
  const total = quantitySum(lines.map((line) => line.quantity));
  const fulfilled = quantitySum(lines.map((line) => line.quantityFulfilled));
  // The draft fields come after the spread of the head on purpose: they replace the stored link,
  // so a link to a transfer past its draft stage shows as null.
  return {
    ...head,
    draftTransferId: draft?.transferId ?? null,
    draftTransferNumber: draft?.number ?? null,
    actionable,
    claimNeeded: actionable && head.claimedByDeviceId !== deviceId,
    quantityTotal: total.toString(),
    quantityFulfilled: fulfilled.toString(),
    quantityRemaining: total.sub(fulfilled).toString(),
    lines,
  };
}

export function getTransferRequest(
  db: Db,
  tenantId: string,
  requestId: string,
  deviceId?: string,
): TransferRequest {
  return requestView(db, loadRequest(db, tenantId, requestId), deviceId);
}

/**
 * A filter given as null is switched off by its IS NULL test. Requests with the same requested_at
 * are ordered by rowid, the later insert first, which keeps the order stable.
 */
const NEWEST_FIRST = `${REQUESTS} WHERE tenant_id = @tenantId
    AND (@direction IS NULL OR direction = @direction) AND (@status IS NULL OR status = @status)
  ORDER BY requested_at DESC, rowid DESC LIMIT ${MAX_LISTED}`;

export function listTransferRequests(
  db: Db,
  tenantId: string,
  { deviceId, direction, status }: { deviceId?: string; direction?: Direction; status?: RequestStatus } = {},
): TransferRequest[] {
  // Each request found runs its own query for the lines, and one more for the transfer if it has a
  // link; MAX_LISTED keeps that bounded.
  return db
    .all<RequestRecord>(NEWEST_FIRST, { tenantId, direction: direction ?? null, status: status ?? null })
    .map((request) => requestView(db, request, deviceId));
}

// Writing

const INSERT_REQUEST = `INSERT INTO stock_transfer_request
  (request_id, tenant_id, direction, number, status, requester_outlet_id, requester_register_id,
   requester_device_id, source_outlet_id, note, requested_at, requested_by_staff_id, created_at)
  VALUES (@requestId, @tenantId, @direction, @number, 'pending', @requesterOutletId, @requesterRegisterId,
   @requesterDeviceId, @sourceOutletId, @note, @requestedAt, @requestedByStaffId, @createdAt)`;

type Asked = 'requestId' | 'number' | 'sourceOutletId' | 'note' | 'requestedAt' | 'requestedByStaffId';
type Asker = 'tenantId' | 'direction' | 'requesterOutletId' | 'requesterRegisterId' | 'requesterDeviceId';

/**
 * Shared by a request made on this till and one that arrives with the feed; the direction given by
 * the caller tells them apart. The status is fixed to 'pending' in the SQL, so a caller with a
 * later state must write it afterwards, as the feed does.
 */
export function insertPendingRequest(
  db: Db,
  request: Pick<RequestRecord, Asked | Asker> & { createdAt: string },
  lines: readonly Omit<RequestLineRecord, 'quantityFulfilled'>[],
): void {
  db.run(INSERT_REQUEST, { ...request });
  for (const line of lines)
    insertRecord(db, 'stock_transfer_request_line', { ...line, requestId: request.requestId });
}

const SET_FULFILLED = `UPDATE stock_transfer_request_line SET quantity_fulfilled = ?
  WHERE request_id = ? AND line_id = ?`;

/**
 * Replaces the stored quantity and does not add to it. A caller that serves a line in parts has to
 * pass the new sum, and repeating a call with the same value changes nothing.
 */
export function setQuantityFulfilled(db: Db, requestId: string, lineId: string, quantity: string): void {
  db.run(SET_FULFILLED, quantity, requestId, lineId);
}
