/*
 * Decides whether a till may record what arrived of a transfer, and posts nothing itself.
 * prepareReceipt settles device, author and transfer, looks for a repeat, then checks the right to
 * receive, and last compares the goods with what was sent. It throws on a refusal and gives null
 * for a repeat; otherwise its result carries the checked lines on to the posting.
 * validateTransferReceipt runs the same path to tell the caller whether a claim is needed first.
 */
import { isUuid, newId } from '@kavru/domain/ids-and-hashes';
import type { Author, EngineContext } from '../context-types.ts';
import { type Device, getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { nonBlank, type OptionalText } from '../purchasing/request-rules.ts';
import type { Db } from '../store/db.ts';
import type { TransferAction } from './drafts.ts';
import {
  TransferDestinationError,
  TransferDiscrepancyReasonRequiredError,
  TransferIdConflictError,
  TransferStateError,
} from './errors.ts';
import { type ArrivedGoods, type CheckedLine, checkArrivedLines } from './receipt-lines.ts';
import { findReceipt, receiptsOf } from './receipt-records.ts';
import { isFinal, isUnderWay, loadTransfer, type TransferRecord } from './transfer-records.ts';

export interface ReceiveTransfer extends TransferAction {
  /** One for each receipt, the same at a retry. */
  receiptId?: OptionalText;
  /** False keeps the rest in transit; otherwise what has not come is missing. */
  final?: boolean | undefined;
  lines: readonly ArrivedGoods[];
  /** For whatever differs from what was sent. */
  reason?: OptionalText;
  note?: OptionalText;
}

export interface PreparedReceipt {
  transfer: TransferRecord;
  author: Author;
  receiptId: string;
  /**
   * True also when the caller asked for a partial receipt but nothing is left to come.
   */
  completes: boolean;
  reason: string | null;
  note: string | null;
  lines: CheckedLine[];
}

/** Every check of a receipt but the cloud's claim. Null for one that is recorded already. */
export function prepareReceipt(ctx: EngineContext, params: ReceiveTransfer): PreparedReceipt | null {
  const { db } = ctx;
  const { tenantId, deviceId, transferId, final = true } = params;
  const me = getDevice(db, deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'stock.receive', 'receive a stock transfer');
  const transfer = loadTransfer(db, tenantId, transferId);
  if (transfer.direction !== 'in') {
    throw new TransferStateError('only a transfer sent by another till can be received here');
  }
  const receiptId = nonBlank(params.receiptId);
  // Must precede assertReceivableBy: the first attempt may have completed the transfer, and its
  // retry should end quietly instead of failing on the new status.
  if (isRepeated(db, transfer, deviceId, receiptId)) return null;
  assertReceivableBy(transfer, me);

  const { lines, staysOpen } = checkArrivedLines(db, { ...params, final });
  const isEmpty = lines.every((line) => line.good.isZero() && line.damaged.isZero());
  // A final receipt of zeros is valid and declares everything still expected as missing. A partial
  // one of zeros says nothing, and a receipt without lines is refused either way.
  if (lines.length === 0 || (isEmpty && !final)) {
    throw new RangeError('nothing to receive: enter the quantities that arrived');
  }
  const reason = nonBlank(params.reason);
  // With 10 sent and 6 arrived, a final receipt needs a reason for the missing 4; a partial one
  // does not, as they stay expected. Damage or excess needs a reason in both cases.
  if (reason === null && ((final && staysOpen) || lines.some((line) => line.discrepancy))) {
    throw new TransferDiscrepancyReasonRequiredError(
      'what arrived differs from what was sent (missing, extra or damaged): a reason is required',
    );
  }
  // If 6 of 10 came earlier and 4 come now, the transfer completes even with final false.
  const completes = final || !staysOpen;
  return {
    transfer,
    author,
    receiptId: receiptId ?? newId(),
    completes,
    reason,
    note: nonBlank(params.note),
    lines,
  };
}

/** Without an id, a receipt repeats an earlier one only where this till alone has received everything. */
function isRepeated(db: Db, transfer: TransferRecord, deviceId: string, receiptId: string | null): boolean {
  const { transferId, receivedDeviceId } = transfer;
  if (receiptId !== null) {
    if (!isUuid(receiptId)) throw new RangeError('receiptId must be a UUID');
    const known = findReceipt(db, receiptId);
    // The id alone is not enough: the same id on another transfer or from another till is a
    // conflict, not a retry.
    if (known?.transferId === transferId && known.deviceId === deviceId) return true;
    if (known) throw new TransferIdConflictError('receipt id already used');
  }
  if (!isFinal(transfer.status)) return false;
  const receipts = receiptsOf(db, transferId);
  // A receipt without a device id counts neither as this till's nor as another's.
  const isOther = (id: string | null) => id !== null && id !== deviceId;
  const byOthers = receipts.some((receipt) => isOther(receipt.deviceId));
  const byMe =
    receivedDeviceId === deviceId || receipts.some((one) => one.local && one.deviceId === deviceId);
  if (receiptId === null && byMe && !byOthers) return true;
  if (byOthers || isOther(receivedDeviceId)) {
    throw new TransferStateError('this transfer was already received by another till');
  }
  return false;
}

function assertReceivableBy(transfer: TransferRecord, me: Device): void {
  const { status, claimedByDeviceId, toOutletId, toRegisterId } = transfer;
  if (!isUnderWay(status)) throw new TransferStateError(`a ${status} transfer cannot be received`);
  // An unclaimed transfer passes here; assertGranted decides later whether it can be posted
  // without a claim.
  if (claimedByDeviceId !== null && claimedByDeviceId !== me.deviceId) {
    throw new TransferStateError('another till of the outlet holds the receipt of this transfer');
  }
  // A null toRegisterId addresses the whole outlet, so any of its registers matches.
  if (toOutletId !== me.outletId || (toRegisterId !== null && toRegisterId !== me.registerId)) {
    throw new TransferDestinationError('this transfer is addressed to another till or outlet');
  }
}

/** A dry run, so that the cloud is asked for its claim only for a receipt that will go through. */
export function validateTransferReceipt(
  ctx: EngineContext,
  params: ReceiveTransfer,
): { alreadyReceived: boolean; needsClaim: boolean; claimReleased: boolean } {
  // Refusals throw from here just as in the real receipt, so only a repeat leaves the transfer
  // undefined.
  const transfer = prepareReceipt(ctx, params)?.transfer;
  if (!transfer) return { alreadyReceived: true, needsClaim: false, claimReleased: false };
  const needsClaim = transfer.claimedAt === null;
  return {
    alreadyReceived: false,
    needsClaim,
    claimReleased: needsClaim && transfer.claimReleasedAt !== null,
  };
}
