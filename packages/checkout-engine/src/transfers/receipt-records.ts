/*
 * Reads and writes the receipts of a transfer and their lines, and derives the totals of the sent
 * lines from them. The receipt lines are the source: recomputeLineTotals adds them up and
 * overwrites the totals, so it has to run after the lines are inserted. The head must be stored
 * too, since the lines of a transfer are found through it.
 */
import { quantitySum } from '../purchasing/amounts.ts';
import { serialsIn } from '../purchasing/stored-serials.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { transferLines } from './transfer-records.ts';

// A transfer may arrive in several parts. Each is one receipt, made here or copied from the cloud.

export interface ReceiptHead {
  receiptId: string;
  deviceId: string | null;
  registerId: string | null;
  staffId: string | null;
  receivedAt: string;
  businessDate: string | null;
  reason: string | null;
  note: string | null;
  /** It completed the transfer. */
  final: boolean;
  /** It was posted on this till, and moved this till's stock. */
  local: boolean;
}

export interface ReceiptLineRecord {
  receiptId: string;
  lineId: string;
  quantityReceived: string;
  quantityDamaged: string;
  serialsJson: string | null;
  damagedSerialsJson: string | null;
}

/**
 * The rowid settles equal times, so receipts of the same moment keep a stable order.
 */
const RECEIPTS = `SELECT receipt_id AS receiptId, device_id AS deviceId, register_id AS registerId,
    staff_id AS staffId, received_at AS receivedAt, business_date AS businessDate, reason, note, final, local
  FROM stock_transfer_receipt WHERE transfer_id = ? ORDER BY received_at, rowid`;

export function receiptsOf(db: Db, transferId: string): ReceiptHead[] {
  // The database holds both flags as numbers; insertReceipt does the reverse conversion.
  return db
    .all<Omit<ReceiptHead, 'final' | 'local'> & { final: number; local: number }>(RECEIPTS, transferId)
    .map((row) => ({ ...row, final: row.final === 1, local: row.local === 1 }));
}

const KNOWN_RECEIPT = `SELECT transfer_id AS transferId, device_id AS deviceId
  FROM stock_transfer_receipt WHERE receipt_id = ?`;

/**
 * Searches by receipt id across all transfers, so that the caller can tell a retry from an id
 * already used elsewhere.
 */
export function findReceipt(db: Db, receiptId: string) {
  return db.get<{ transferId: string; deviceId: string | null }>(KNOWN_RECEIPT, receiptId);
}

const RECEIPT_LINES = `SELECT l.receipt_id AS receiptId, l.line_id AS lineId,
    l.quantity_received AS quantityReceived, l.quantity_damaged AS quantityDamaged,
    l.serials_json AS serialsJson, l.damaged_serials_json AS damagedSerialsJson
  FROM stock_transfer_receipt r JOIN stock_transfer_receipt_line l ON l.receipt_id = r.receipt_id
  WHERE r.transfer_id = ? ORDER BY l.rowid`;

/** The lines of all receipts of a transfer. */
export function receiptLinesOf(db: Db, transferId: string): ReceiptLineRecord[] {
  return db.all<ReceiptLineRecord>(RECEIPT_LINES, transferId);
}

/** The units of a sent line that have arrived, whole or damaged. */
export function serialsArrived(receiptLines: readonly ReceiptLineRecord[], lineId: string): Set<string> {
  // Damaged units count as arrived: they were accounted for once and must not be received again.
  return new Set(
    receiptLines
      .filter((line) => line.lineId === lineId)
      .flatMap((line) => [...serialsIn(line.serialsJson), ...serialsIn(line.damagedSerialsJson)]),
  );
}

export function insertReceipt(
  db: Db,
  receipt: ReceiptHead & { transferId: string; damagedValue: string | null },
): void {
  insertRecord(db, 'stock_transfer_receipt', {
    ...receipt,
    final: Number(receipt.final),
    local: Number(receipt.local),
  });
}

/**
 * A line already stored for the same receipt keeps its first values, so a second insert neither
 * fails nor counts the goods twice.
 */
const INSERT_RECEIPT_LINE = `INSERT INTO stock_transfer_receipt_line
  (receipt_id, line_id, quantity_received, quantity_damaged, unit_cost, damaged_value, in_movement_id,
   received_lot_id, serials_json, damaged_serials_json)
  VALUES (@receiptId, @lineId, @quantityReceived, @quantityDamaged, @unitCost, @damagedValue, @movementId,
   @lotId, @serialsJson, @damagedSerialsJson)
  ON CONFLICT (receipt_id, line_id) DO NOTHING`;

/** Only a receipt of this till has costs and stock. */
type Booked = Partial<Record<'unitCost' | 'damagedValue' | 'movementId' | 'lotId', string | null>>;

export function insertReceiptLine(db: Db, line: ReceiptLineRecord & Booked): void {
  // The nulls come first, so that values in the line replace them and every named parameter is
  // bound. A key passed explicitly as undefined would replace its null as well.
  db.run(INSERT_RECEIPT_LINE, { unitCost: null, damagedValue: null, movementId: null, lotId: null, ...line });
}

const SET_TOTALS = `UPDATE stock_transfer_line SET quantity_received = ?, quantity_damaged = ?
  WHERE line_id = ? AND transfer_id = ?`;

/**
 * Null totals mean that no receipt has been counted yet, which lineState tells apart from zero.
 */
export function setLineTotals(
  db: Db,
  transferId: string,
  line: { lineId: string; quantityReceived: string | null; quantityDamaged: string | null },
): void {
  db.run(SET_TOTALS, line.quantityReceived, line.quantityDamaged, line.lineId, transferId);
}

export function recomputeLineTotals(db: Db, transferId: string): void {
  // Without this return, a transfer that nobody has received would lose its null totals and look
  // as if it had been counted.
  if (receiptsOf(db, transferId).length === 0) return;
  const receiptLines = receiptLinesOf(db, transferId);
  // Runs over the sent lines, so a line that no receipt names also gets a total in place of null.
  // Parts of 4 good, then 3 good and 1 damaged, give 7 received and 1 damaged. Since the sums
  // start afresh, running this again changes nothing.
  for (const { lineId } of transferLines(db, transferId)) {
    const parts = receiptLines.filter((line) => line.lineId === lineId);
    setLineTotals(db, transferId, {
      lineId,
      quantityReceived: quantitySum(parts.map((part) => part.quantityReceived)).toString(),
      quantityDamaged: quantitySum(parts.map((part) => part.quantityDamaged)).toString(),
    });
  }
}
