/*
 * Turns a stored transfer into the answer that a till reads: the head, its lines and receipts with
 * their values, totals over the lines, and what the asking till may do with it. A single transfer
 * and each one in a list pass through `transferView`, which works out the lines first and then
 * sums those finished lines, so totals and lines rest on the same figures. Nothing is written
 * here.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { quantityOf } from '../amounts.ts';
import { getDevice } from '../devices/identity.ts';
import { moneySum, quantitySum, valueIfCosted } from '../purchasing/amounts.ts';
import { serialsIn } from '../purchasing/stored-serials.ts';
import type { Sliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { lineState } from './line-state.ts';
import {
  type ReceiptHead,
  type ReceiptLineRecord,
  receiptLinesOf,
  receiptsOf,
  serialsArrived,
} from './receipt-records.ts';
import { findRequest } from './request-records.ts';
import {
  type Direction,
  isFinal,
  isUnderWay,
  isUnsent,
  loadTransfer,
  MAX_LISTED,
  TRANSFERS,
  type TransferHead,
  type TransferLineRecord,
  type TransferRecord,
  type TransferStatus,
  transferLines,
} from './transfer-records.ts';

/** Every value is null on a line without a cost. */
interface TransferLine extends Omit<TransferLineRecord, 'serialsJson'> {
  value: string | null;
  /** Null on a draft. */
  quantityRemaining: string | null;
  quantityShort: string | null;
  quantityOver: string | null;
  damagedValue: string | null;
  discrepancy: boolean;
  /** Only on a line of units: those sent, and those that have not arrived. */
  serials?: string[];
  serialsRemaining?: string[];
}

interface TransferReceipt extends ReceiptHead {
  damagedValue: string;
  lines: Pick<ReceiptLineRecord, 'lineId' | 'quantityReceived' | 'quantityDamaged'>[];
}

export interface Transfer extends TransferHead {
  /** These three are about the till that asks. */
  receivable: boolean;
  receivableOffline: boolean;
  receivedHere: boolean;
  quantityTotal: string;
  valueTotal: string;
  quantityRemaining: string;
  valueRemaining: string;
  damagedValue: string;
  /** What is missing and what came damaged. */
  discrepancyValue: string;
  hasDiscrepancy: boolean;
  /**
   * Null without a request, and also when the request is not found in this database.
   */
  requestNumber: string | null;
  lines: TransferLine[];
  receipts: TransferReceipt[];
}

interface CallingTill {
  deviceId: string;
  registerId: string;
}

function transferMe(db: Db, tenantId: string, deviceId: string | undefined): CallingTill | null {
  return deviceId ? getDevice(db, deviceId, tenantId) : null;
}

export function getTransfer(db: Db, tenantId: string, transferId: string, deviceId?: string): Transfer {
  const me = transferMe(db, tenantId, deviceId);
  return transferView(db, loadTransfer(db, tenantId, transferId), me);
}

/**
 * A filter bound as null is switched off. A transfer without a sending time takes its place by its
 * creation, and `rowid` puts the later row first when the times are equal.
 */
const NEWEST_FIRST = `${TRANSFERS} WHERE tenant_id = @tenantId
    AND (@direction IS NULL OR direction = @direction) AND (@status IS NULL OR status = @status)
  ORDER BY coalesce(sent_at, created_at) DESC, rowid DESC LIMIT ${MAX_LISTED}`;

/**
 * Hands control back after each transfer; the finished list is the generator's return value, not
 * something that it yields.
 */
export function* listTransfers(
  db: Db,
  tenantId: string,
  { deviceId, direction, status }: { deviceId?: string; direction?: Direction; status?: TransferStatus } = {},
): Sliced<Transfer[]> {
  const me = transferMe(db, tenantId, deviceId);
  const filter = { tenantId, direction: direction ?? null, status: status ?? null };
  const listed: Transfer[] = [];
  for (const { transferId } of db.all<TransferRecord>(NEWEST_FIRST, filter)) {
    // Read again with its lines: it may have been sent or received during a pause.
    listed.push(transferView(db, loadTransfer(db, tenantId, transferId), me));
    yield;
  }
  return listed;
}

function transferView(db: Db, record: TransferRecord, me: CallingTill | null): Transfer {
  // What is left in `head` goes out whole in the answer, so a column added to the record is shown
  // too unless it is taken out here.
  const { tenantId: _tenantId, claimEpoch: _claimEpoch, ...head } = record;
  const heads = receiptsOf(db, head.transferId);
  const receiptLines = receiptLinesOf(db, head.transferId);
  const lines = transferLines(db, head.transferId).map((line) =>
    lineView(line, head.status, heads.length > 0 ? receiptLines : null),
  );
  // A line whose quantity is null counts as zero here. With 2 short at a cost of 3 and damage
  // worth 3, `discrepancyValue` is 6 + 3 = 9.
  const worth = (quantityOfLine: (line: TransferLine) => string | null) =>
    moneySum(lines.map((line) => valueIfCosted(quantityOf(quantityOfLine(line) ?? '0'), line.unitCost)));
  const damagedValue = moneySum(lines.map((line) => line.damagedValue));
  const costs = new Map(lines.map((line) => [line.lineId, line.unitCost]));
  return {
    ...head,
    ...standingOf(head, heads, me),
    quantityTotal: quantitySum(lines.map((line) => line.quantity)).toString(),
    valueTotal: moneySum(lines.map((line) => line.value)).toString(),
    quantityRemaining: quantitySum(lines.map((line) => line.quantityRemaining)).toString(),
    valueRemaining: worth((line) => line.quantityRemaining).toString(),
    damagedValue: damagedValue.toString(),
    discrepancyValue: worth((line) => line.quantityShort)
      .add(damagedValue)
      .toString(),
    hasDiscrepancy: lines.some((line) => line.discrepancy),
    requestNumber: (head.requestId && findRequest(db, head.requestId)?.number) ?? null,
    lines,
    receipts: heads.map((receipt) => receiptView(receipt, receiptLines, costs)),
  };
}

function standingOf(transfer: TransferHead, receipts: readonly ReceiptHead[], me: CallingTill | null) {
  const isInbound = transfer.direction === 'in';
  const holder = transfer.claimedByDeviceId;
  // Without a holder the caller's device is not looked at; once there is one, only that device may
  // receive.
  const receivable = isInbound && isUnderWay(transfer.status) && (holder === null || holder === me?.deviceId);
  // To receive offline, the till must already know that the goods are its own: it has got the
  // claim, or the transfer names its register.
  const isMine = transfer.claimedAt !== null || transfer.toRegisterId === me?.registerId;
  // The head keeps only the latest receipt, so an earlier one made by this till is looked for
  // among the receipts.
  const tookGoods =
    transfer.receivedDeviceId === me?.deviceId ||
    receipts.some((receipt) => receipt.local && receipt.deviceId === me?.deviceId);
  return { receivable, receivableOffline: receivable && isMine, receivedHere: isInbound && tookGoods };
}

/** `receiptLines` is null for a transfer without receipts, of which the cloud may still have reported totals. */
function lineView(
  { serialsJson, ...line }: TransferLineRecord,
  status: TransferStatus,
  receiptLines: readonly ReceiptLineRecord[] | null,
): TransferLine {
  const state = lineState(line, isFinal(status));
  const isCounted = line.quantityReceived !== null;
  // With receipts, the damage of each is valued by itself and then added up, as `receiptView`
  // does, so any rounding falls alike in both. The line's own total serves only when the transfer
  // has no receipts at all: a line absent from existing receipts gets an empty list, not that
  // total. A damage of zero at a known cost stays in and gives a zero amount instead of null.
  const damages = (receiptLines?.filter((part) => part.lineId === line.lineId) ?? [line]).flatMap(
    ({ quantityDamaged }) =>
      (quantityDamaged && valueIfCosted(quantityOf(quantityDamaged), line.unitCost)) || [],
  );
  // Goods still on their way are no discrepancy: that waits for a first count or a final status.
  // The remaining quantity is null on a cancelled transfer too, not only on a draft.
  const view = {
    ...line,
    value: shown(valueIfCosted(quantityOf(line.quantity), line.unitCost)),
    quantityRemaining: isUnsent(status) ? null : shown(state.remaining),
    quantityShort: shown(state.short),
    quantityOver: isCounted ? shown(state.over) : null,
    damagedValue: damages.length > 0 ? shown(moneySum(damages)) : null,
    discrepancy: (isCounted || isFinal(status)) && state.discrepancy,
  };
  if (serialsJson === null) return view;
  const serials = serialsIn(serialsJson);
  const arrived = serialsArrived(receiptLines ?? [], line.lineId);
  return { ...view, serials, serialsRemaining: serials.filter((serial) => !arrived.has(serial)) };
}

function receiptView(
  receipt: ReceiptHead,
  receiptLines: readonly ReceiptLineRecord[],
  costs: ReadonlyMap<string, string | null>,
): TransferReceipt {
  const lines = receiptLines
    .filter((line) => line.receiptId === receipt.receiptId)
    .map(({ lineId, quantityReceived, quantityDamaged }) => ({ lineId, quantityReceived, quantityDamaged }));
  // Damage is valued at the cost on the transfer line; a line id not found there counts as having
  // no cost.
  const damages = lines.map((line) =>
    valueIfCosted(quantityOf(line.quantityDamaged), costs.get(line.lineId) ?? null),
  );
  return { ...receipt, damagedValue: moneySum(damages).toString(), lines };
}

function shown(value: Fixed | null): string | null {
  // A zero is an object and still becomes text; only a missing value gives null.
  return value?.toString() ?? null;
}
