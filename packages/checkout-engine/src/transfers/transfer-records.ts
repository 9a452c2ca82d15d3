import { documentNumber } from '../purchasing/document-numbers.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { TransferNotFoundError } from './errors.ts';

/** "out" was made on this till; "in" is the copy of another till's record, as the cloud brought it. */
export type Direction = 'out' | 'in';

export type TransferStatus = 'draft' | 'sent' | 'partially_received' | 'received' | 'closed' | 'cancelled';

/** Of the id of an outlet or a till. */
export const MAX_PLACE_ID = 64;
export const MAX_LISTED = 500;

export interface TransferHead {
  transferId: string;
  direction: Direction;
  number: string;
  status: TransferStatus;
  fromOutletId: string;
  fromRegisterId: string;
  fromDeviceId: string;
  toOutletId: string;
  /** Null when any till of the outlet may receive it: the first to get the cloud's claim. */
  toRegisterId: string | null;
  note: string | null;
  createdAt: string;
  createdByStaffId: string | null;
  sentAt: string | null;
  sentByStaffId: string | null;
  /** When this till got the claim. */
  claimedAt: string | null;
  claimedByDeviceId: string | null;
  claimReleasedAt: string | null;
  /** These five are of the latest receipt. */
  receivedAt: string | null;
  receivedByStaffId: string | null;
  receivedDeviceId: string | null;
  receiveReason: string | null;
  receiveNote: string | null;
  closedAt: string | null;
  closeNote: string | null;
  cancelledAt: string | null;
  cancelReason: string | null;
  /** The request that it answers. */
  requestId: string | null;
}

export interface TransferRecord extends TransferHead {
  tenantId: string;
  /** Tells the cloud under which of its grants a receipt was made. */
  claimEpoch: number | null;
}

export const TRANSFERS = `SELECT transfer_id AS transferId, tenant_id AS tenantId, direction, number, status,
    from_outlet_id AS fromOutletId, from_register_id AS fromRegisterId, from_device_id AS fromDeviceId,
    to_outlet_id AS toOutletId, to_register_id AS toRegisterId, note, created_at AS createdAt,
    created_by_staff_id AS createdByStaffId, sent_at AS sentAt, sent_by_staff_id AS sentByStaffId,
    claimed_at AS claimedAt, claim_epoch AS claimEpoch, claimed_by_device_id AS claimedByDeviceId,
    claim_released_at AS claimReleasedAt, received_at AS receivedAt, received_by_staff_id AS receivedByStaffId,
    received_device_id AS receivedDeviceId, receive_reason AS receiveReason, receive_note AS receiveNote,
    closed_at AS closedAt, close_note AS closeNote, cancelled_at AS cancelledAt, cancel_reason AS cancelReason,
    request_id AS requestId
  FROM stock_transfer`;
const TRANSFER = `${TRANSFERS} WHERE transfer_id = ?`;

/** Of whichever tenant. */
export function findTransfer(db: Db, transferId: string): TransferRecord | undefined {
  return db.get<TransferRecord>(TRANSFER, transferId);
}

export function loadTransfer(db: Db, tenantId: string, transferId: string): TransferRecord {
  const transfer = findTransfer(db, transferId);
  if (transfer?.tenantId !== tenantId) throw new TransferNotFoundError(`transfer ${transferId} not found`);
  return transfer;
}

/** Nothing has left the shop. */
export function isUnsent(status: TransferStatus): boolean {
  return status === 'draft' || status === 'cancelled';
}

export function isUnderWay(status: TransferStatus): boolean {
  return status === 'sent' || status === 'partially_received';
}

/** Nothing more will arrive. */
export function isFinal(status: TransferStatus): boolean {
  return status === 'received' || status === 'closed';
}

export function aboutTransfer(transferId: string) {
  return { subjectType: 'stock_transfer', subjectId: transferId };
}

const DRAW = `INSERT INTO transfer_counter (tenant_id, last_number) VALUES (?, 1)
  ON CONFLICT (tenant_id) DO UPDATE SET last_number = last_number + 1 RETURNING last_number AS drawn`;

export function nextTransferNumber(db: Db, tenantId: string): string {
  return documentNumber('TR', db.get<{ drawn: number }>(DRAW, tenantId)!.drawn);
}

// Lines

export interface TransferLineRecord {
  lineId: string;
  lineNo: number;
  /** The receiving till may not have this product yet. */
  productId: string;
  sku: string | null;
  nameFr: string | null;
  quantity: string;
  /** The sender's lot and cost. */
  lotId: string | null;
  lotNumber: string | null;
  expiryDate: string | null;
  unitCost: string | null;
  /** Over all receipts; null before the first. */
  quantityReceived: string | null;
  quantityDamaged: string | null;
  serialsJson: string | null;
}

const LINES = `SELECT line_id AS lineId, line_no AS lineNo, product_id AS productId, sku, name_fr AS nameFr,
    quantity, lot_id AS lotId, lot_number AS lotNumber, expiry_date AS expiryDate, unit_cost AS unitCost,
    quantity_received AS quantityReceived, quantity_damaged AS quantityDamaged, serials_json AS serialsJson
  FROM stock_transfer_line WHERE transfer_id = ? ORDER BY line_no`;

export function transferLines(db: Db, transferId: string): TransferLineRecord[] {
  return db.all<TransferLineRecord>(LINES, transferId);
}

export type NewTransferLine = Partial<TransferLineRecord> &
  Pick<
    TransferLineRecord,
    'lineId' | 'lineNo' | 'productId' | 'sku' | 'nameFr' | 'quantity' | 'serialsJson'
  > & {
    outMovementId?: string;
  };

export function insertTransferLine(db: Db, transferId: string, line: NewTransferLine): void {
  insertRecord(db, 'stock_transfer_line', { ...line, transferId });
}

const DELETE_LINES = 'DELETE FROM stock_transfer_line WHERE transfer_id = ?';

export function deleteDraftLines(db: Db, transferId: string): void {
  db.run(DELETE_LINES, transferId);
}
