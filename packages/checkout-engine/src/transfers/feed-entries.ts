import { Fixed } from '@kavru/decimal/fixed';
import { isUuid } from '@kavru/domain/ids-and-hashes';
import {
  asText,
  isRecord,
  isTextList,
  isWholeNumber,
  type JsonRecord,
  recordsIn,
} from '@kavru/domain/json-values';
import { COST_SCALE } from '@kavru/domain/scales';
import { quantityOf } from '../amounts.ts';
import { serialsJson } from '../purchasing/stored-serials.ts';
import { MAX_SERIAL_LENGTH } from '../serials/serial-text.ts';
import { isCloudQuantity } from '../shared-tills/cloud-values.ts';
import { REQUEST_STATUSES } from './request-records.ts';
import type { TransferStatus } from './transfer-records.ts';

// The entries of the cloud's feed, as the till stores them. What is no transfer or request at all is left out. One
// that is, but cannot be stored, fails its whole page: the cursor must not move past goods that are on their way.

const LOCAL_STATUS = new Map<unknown, TransferStatus>([
  ['in_transit', 'sent'],
  ['partially_received', 'partially_received'],
  ['received', 'received'],
  ['closed', 'closed'],
]);

const COST = /^\d{1,12}(?:\.\d{1,4})?$/;
const MAX_SERIALS = 1000;

export type TransferEntry = ReturnType<typeof transferEntry>;
export type RequestEntry = ReturnType<typeof requestEntry>;

export function transferEntries(listed: unknown): TransferEntry[] {
  return recordsIn(listed).filter(isTransfer).map(transferEntry);
}

export function requestEntries(listed: unknown): RequestEntry[] {
  return recordsIn(listed).filter(isRequest).map(requestEntry);
}

function isTransfer(entry: JsonRecord): boolean {
  return (
    isUuid(entry.transferId) &&
    LOCAL_STATUS.has(entry.status) &&
    [entry.number, entry.fromDeviceId, entry.toOutletId].every(isText) &&
    isWholeNumber(entry.claimEpoch ?? 0, 0, Number.MAX_SAFE_INTEGER) &&
    isListOf(entry.receipts ?? [], isReceipt) &&
    isListOf(entry.lines, isTransferLine)
  );
}

function isTransferLine(line: JsonRecord): boolean {
  const serials = line.serials ?? [];
  return (
    isGoods(line) &&
    COST.test(asText(line.unitCost ?? '0')) &&
    [line.quantityReceived ?? '0', line.quantityDamaged ?? '0'].every(readsAsQuantity) &&
    isSerialList(serials) &&
    serials.length <= MAX_SERIALS
  );
}

function isReceipt(receipt: JsonRecord): boolean {
  const isLine = (line: JsonRecord) =>
    isUuid(line.lineId) && [line.quantityReceived, line.quantityDamaged].every(readsAsQuantity);
  return (
    isUuid(receipt.receiptId) &&
    isText(receipt.receivedAt) &&
    typeof receipt.final === 'boolean' &&
    isListOf(receipt.lines, isLine)
  );
}

function isRequest(entry: JsonRecord): boolean {
  const isLine = (line: JsonRecord) =>
    isGoods(line) && Number.isInteger(line.lineNo) && readsAsQuantity(line.quantityFulfilled ?? '0');
  return (
    isUuid(entry.requestId) &&
    REQUEST_STATUSES.some((status) => status === entry.status) &&
    [
      entry.number,
      entry.requesterOutletId,
      entry.requesterDeviceId,
      entry.sourceOutletId,
      entry.requestedAt,
    ].every(isText) &&
    isListOf(entry.lines, isLine)
  );
}

function isGoods(line: JsonRecord): boolean {
  return isUuid(line.lineId) && isText(line.productId) && readsAsQuantity(line.quantity);
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

/** Also a number, which is then refused with its page. */
function readsAsQuantity(value: unknown): boolean {
  return isCloudQuantity(asText(value));
}

function isSerialList(value: unknown): value is string[] {
  return isTextList(value) && value.every(({ length }) => length > 0 && length <= MAX_SERIAL_LENGTH);
}

function isListOf(value: unknown, fits: (entry: JsonRecord) => boolean): boolean {
  return Array.isArray(value) && value.every((entry) => isRecord(entry) && fits(entry));
}

// Reading

function transferEntry(entry: JsonRecord) {
  return {
    head: {
      ...requiredTexts(entry, 'transferId', 'number', 'fromDeviceId', 'toOutletId'),
      ...texts(entry, 'fromOutletId', 'fromRegisterId', 'toRegisterId', 'note', 'sentAt', 'sentByStaffId'),
      ...texts(
        entry,
        'receivedAt',
        'receivedByStaffId',
        'receivedByDeviceId',
        'receiveReason',
        'receiveNote',
      ),
      ...texts(entry, 'closedAt', 'closeNote', 'claimedByDeviceId', 'claimReleasedAt'),
      ...feedPlace(entry),
      status: LOCAL_STATUS.get(entry.status)!,
      requestId: isUuid(entry.requestId) ? entry.requestId : null,
    },
    /** A null says that nobody holds the claim; a missing field says nothing. */
    namesHolder: entry.claimedByDeviceId !== undefined,
    lines: recordsIn(entry.lines).map((line) => ({
      ...goodsOf(line),
      ...texts(line, 'lotNumber', 'expiryDate'),
      unitCost: isAbsent(line.unitCost)
        ? null
        : Fixed.fromString(textIn(line, 'unitCost'), COST_SCALE).toString(),
      quantityReceived: quantityOrNull(line, 'quantityReceived'),
      quantityDamaged: quantityOrNull(line, 'quantityDamaged'),
      serialsJson: keptSerials(line.serials),
    })),
    receipts: recordsIn(entry.receipts).map(receiptOf),
  };
}

function receiptOf(receipt: JsonRecord) {
  return {
    ...requiredTexts(receipt, 'receiptId', 'receivedAt'),
    ...texts(receipt, 'deviceId', 'registerId', 'staffId', 'businessDate', 'reason', 'note'),
    final: receipt.final === true,
    lines: recordsIn(receipt.lines).map((line) => ({
      lineId: textIn(line, 'lineId'),
      quantityReceived: quantityIn(line, 'quantityReceived'),
      quantityDamaged: quantityIn(line, 'quantityDamaged'),
      serialsJson: keptSerials(line.serials),
      damagedSerialsJson: keptSerials(line.damagedSerials),
    })),
  };
}

function requestEntry(entry: JsonRecord) {
  return {
    head: {
      ...requiredTexts(entry, 'requestId', 'number', 'status', 'requestedAt'),
      ...requiredTexts(entry, 'requesterOutletId', 'requesterDeviceId', 'sourceOutletId'),
      ...texts(entry, 'requesterRegisterId', 'note', 'requestedByStaffId', 'claimedByDeviceId', 'claimedAt'),
      ...texts(
        entry,
        'fulfilledTransferId',
        'fulfilledTransferNumber',
        'fulfilledAt',
        'declinedAt',
        'declineReason',
      ),
      ...texts(entry, 'cancelledAt', 'cancelReason', 'approvedAt', 'rejectedAt', 'rejectReason'),
      ...feedPlace(entry),
    },
    lines: recordsIn(entry.lines).map((line) => ({
      ...goodsOf(line),
      quantityFulfilled: quantityOrNull(line, 'quantityFulfilled') ?? '0.000',
    })),
  };
}

/** The sequence is kept as text, where a bound number would become "12.0". */
function feedPlace({ seq, claimEpoch }: JsonRecord) {
  return {
    seq: isAbsent(seq) ? null : asText(seq),
    claimEpoch: Number.isSafeInteger(claimEpoch) ? Number(claimEpoch) : 0,
  };
}

function goodsOf(line: JsonRecord) {
  return {
    ...requiredTexts(line, 'lineId', 'productId'),
    ...texts(line, 'sku', 'nameFr'),
    lineNo: Number(asText(line.lineNo)),
    quantity: quantityIn(line, 'quantity'),
  };
}

function keptSerials(value: unknown): string | null {
  return isSerialList(value) ? serialsJson(value) : null;
}

function isAbsent(value: unknown): boolean {
  return value === undefined || value === null;
}

export function textIn(record: JsonRecord, name: string): string {
  const value = record[name];
  if (isText(value)) return value;
  throw new TypeError(`malformed answer of the cloud: ${name} is no text`);
}

function quantityIn(record: JsonRecord, name: string): string {
  return quantityOf(textIn(record, name)).toString();
}

function quantityOrNull(record: JsonRecord, name: string): string | null {
  return isAbsent(record[name]) ? null : quantityIn(record, name);
}

function requiredTexts<Name extends string>(record: JsonRecord, ...names: Name[]): Record<Name, string> {
  return Object.fromEntries(names.map((name) => [name, textIn(record, name)])) as Record<Name, string>;
}

function texts<Name extends string>(record: JsonRecord, ...names: Name[]): Record<Name, string | null> {
  const read = names.map((name) => [name, isAbsent(record[name]) ? null : asText(record[name])]);
  return Object.fromEntries(read);
}
