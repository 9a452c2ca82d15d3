/*
 * Posts a checked receipt: it records what came, brings good goods into stock, updates the
 * transfer and reports the result. receiveTransfer first lets prepareReceipt refuse or recognise
 * the request, then checks the claim, and only then opens the transaction in which postReceipt
 * does its writes. Each line goes through takeLineIn, whose serial events are gathered and sent on
 * after the transfer's own message. markTransferClaimed stands apart: it stores the grant that a
 * transfer addressed to the whole outlet needs before it can be received.
 */
import type { EngineContext } from '../context-types.ts';
import { moneySum } from '../purchasing/amounts.ts';
import { serialsJson } from '../purchasing/stored-serials.ts';
import { enqueueSerialEvents, type SentSerialEvent } from '../serials/events.ts';
import { stockIn, stockOut } from '../serials/units.ts';
import { applyReceiptToAverage } from '../stock/average-cost.ts';
import { lotForReceipt } from '../stock/lots.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { TransferClaimReleasedError, TransferRequiresCloudError, TransferStateError } from './errors.ts';
import { type PreparedReceipt, prepareReceipt, type ReceiveTransfer } from './receipt-check.ts';
import type { CheckedLine } from './receipt-lines.ts';
import { insertReceipt, insertReceiptLine, recomputeLineTotals } from './receipt-records.ts';
import { type TransferPosting, transferPosting } from './sending.ts';
import { aboutTransfer, loadTransfer, type TransferRecord } from './transfer-records.ts';
import { getTransfer, type Transfer } from './transfer-view.ts';

/** Good goods enter the stock at the sender's cost. Damaged ones do not: they are this shop's loss. */
export function receiveTransfer(ctx: EngineContext, params: ReceiveTransfer): Transfer {
  const prepared = prepareReceipt(ctx, params);
  // A repeat skips every write and simply returns the transfer as it stands, so a retry gets a
  // normal answer.
  if (prepared) {
    const posting = transferPosting(ctx.db, prepared.author, prepared.transfer);
    assertGranted(prepared.transfer, posting.registerId);
    // One transaction covers stock, receipt, totals and status, so a failure on a later line also
    // undoes the lines before it.
    withTransaction(ctx.db, () => postReceipt(ctx, posting, prepared));
  }
  return getTransfer(ctx.db, params.tenantId, params.transferId, params.deviceId);
}

function assertGranted(
  { claimedAt, claimReleasedAt, toRegisterId }: TransferRecord,
  registerId: string,
): void {
  // Either a claim or an address naming this very register is enough. Only a transfer for the
  // whole outlet needs the cloud, because several tills could receive it.
  if (claimedAt !== null || toRegisterId === registerId) return;
  if (claimReleasedAt !== null) {
    throw new TransferClaimReleasedError(
      "the owner released this till's claim on this transfer: receiving it needs the cloud's confirmation again " +
        '(connect to the internet)',
    );
  }
  throw new TransferRequiresCloudError(
    "this transfer is addressed to the whole outlet: receiving it needs the cloud's confirmation " +
      '(connect to the internet)',
  );
}

/**
 * A later part without a reason or note keeps the earlier one. The till that already holds the
 * claim stays, and an unheld claim goes to the receiving till.
 */
const MARK_RECEIVED = `UPDATE stock_transfer SET status = @status, received_at = @receivedAt,
    received_by_staff_id = @staffId, received_device_id = @deviceId,
    receive_reason = coalesce(@reason, receive_reason), receive_note = coalesce(@note, receive_note),
    claimed_by_device_id = coalesce(claimed_by_device_id, @deviceId)
  WHERE transfer_id = @transferId`;

function postReceipt(ctx: EngineContext, posting: TransferPosting, prepared: PreparedReceipt): void {
  const { db } = ctx;
  const { tenantId, deviceId, staffId, outletId, registerId, businessDate, at } = posting;
  // Here final means that the transfer is complete, which can be so even if the caller asked for a
  // partial receipt.
  const { receiptId, completes: final, reason, note, lines } = prepared;
  const { transferId, number, claimEpoch } = prepared.transfer;
  const damagedValue = moneySum(lines.map((line) => line.damagedValue)).toString();
  const receipt = {
    transferId,
    receiptId,
    registerId,
    staffId,
    receivedAt: at,
    businessDate,
    reason,
    note,
    damagedValue,
  };
  const status = final ? 'received' : 'partially_received';

  insertReceipt(db, { ...receipt, deviceId, final, local: true });
  // The head goes in before its lines, and the totals are summed only when all lines are stored:
  // recomputeLineTotals reads them back from the database.
  const events = lines.flatMap((line) => takeLineIn(db, posting, receiptId, line));
  recomputeLineTotals(db, transferId);
  db.run(MARK_RECEIVED, { ...receipt, deviceId, status });

  const message = { tenantId, deviceId, occurredAt: at };
  const told = {
    ...receipt,
    number,
    final,
    claimEpoch: claimEpoch ?? 0,
    outletId,
    lines: lines.map(toldLine),
  };
  ctx.enqueue({
    ...message,
    aggregateId: transferId,
    eventType: 'transfer.received',
    payload: { transfer: told },
  });
  // These events are grouped under the receipt, not the transfer, so each part of a delivery has
  // its own group.
  enqueueSerialEvents(ctx.enqueue, { ...message, aggregateId: receiptId, events });
  const discrepancies = lines
    .filter((line) => line.discrepancy)
    .map(({ sent, good, damaged }) => ({
      productId: sent.productId,
      sent: sent.quantity,
      received: good.toString(),
      damaged: damaged.toString(),
    }));
  ctx.audit({
    ...prepared.author,
    ...aboutTransfer(transferId),
    action: 'stock_transfer.received',
    detail: { number, receiptId, status, final, reason, damagedValue, discrepancies },
  });
}

/**
 * Used for the stored line and for the message, so that both give the same figures.
 */
function quantitiesOf({ sent, good, damaged }: CheckedLine) {
  return { lineId: sent.lineId, quantityReceived: good.toString(), quantityDamaged: damaged.toString() };
}

function toldLine(line: CheckedLine) {
  const { serials, damagedSerials } = line;
  return {
    ...quantitiesOf(line),
    ...(serials.length > 0 && { serials }),
    ...(damagedSerials.length > 0 && { damagedSerials }),
  };
}

function takeLineIn(
  db: Db,
  posting: TransferPosting,
  receiptId: string,
  line: CheckedLine,
): SentSerialEvent[] {
  const { sent, serials, damagedSerials } = line;
  // stockGoodGoods runs while this argument is built, so the movement and lot exist before the
  // receipt line that refers to them. With no good goods it is skipped, and insertReceiptLine
  // leaves both ids null.
  insertReceiptLine(db, {
    ...quantitiesOf(line),
    ...(!line.good.isZero() && stockGoodGoods(db, posting, line)),
    receiptId,
    unitCost: sent.unitCost,
    damagedValue: line.damagedValue?.toString() ?? null,
    serialsJson: serialsJson(serials),
    damagedSerialsJson: serialsJson(damagedSerials),
  });
  // A damaged unit comes in and goes at once, so that its history says where it ended.
  const units = { ...posting, productId: sent.productId };
  const note = `Arrivé endommagé (${posting.documentNumber})`;
  // The order matters: all units come in first, and the damaged ones are then written off. With 2
  // good and 1 damaged, three come in and one goes out.
  return [
    ...stockIn(db, {
      ...units,
      serials: [...serials, ...damagedSerials],
      kind: 'transfer_in',
      allowInTransit: true,
    }),
    ...stockOut(db, { ...units, serials: damagedSerials, kind: 'written_off', note }),
  ];
}

/**
 * The sent line keeps only the latest movement and lot; those of earlier parts remain on their own
 * receipt lines.
 */
const SET_LATEST = 'UPDATE stock_transfer_line SET in_movement_id = ?, received_lot_id = ? WHERE line_id = ?';

function stockGoodGoods(db: Db, posting: TransferPosting, { sent, good, lot }: CheckedLine) {
  const { productId, unitCost } = sent;
  const goods = { ...posting, productId };
  // Goods without a known cost leave the average untouched but still enter the stock, with a null
  // cost on the movement.
  if (unitCost !== null) applyReceiptToAverage(db, { ...goods, unitCost, quantity: good.toString() });
  const lotId = lot && lotForReceipt(db, { ...goods, ...lot });
  // Only the good quantity moves stock: of 5 arrived with 1 damaged, the delta is 4.
  const movementId = writeMovementInTx(db, {
    ...goods,
    unitCost,
    lotId,
    quantityDelta: good,
    reason: 'transfer_in',
    note: `Transfert ${posting.documentNumber}`,
    occurredAt: posting.at,
  });
  db.run(SET_LATEST, movementId, lotId, sent.lineId);
  return { movementId, lotId };
}

/**
 * The first claim time is kept while one is set. An epoch or device that is given replaces the
 * stored one, and null leaves it: with epoch 2 stored, a call with 3 stores 3, and a call without
 * one keeps 2. Clearing the release ends the state that assertGranted reports as released.
 */
const CLAIM = `UPDATE stock_transfer SET claimed_at = coalesce(claimed_at, ?), claim_epoch = coalesce(?, claim_epoch),
    claimed_by_device_id = coalesce(?, claimed_by_device_id), claim_released_at = NULL
  WHERE transfer_id = ?`;

/** Notes the cloud's grant: from now on this till may receive the transfer, offline too. */
export function markTransferClaimed(
  db: Db,
  tenantId: string,
  transferId: string,
  { deviceId, claimEpoch }: { deviceId?: string; claimEpoch?: number | undefined } = {},
): void {
  if (loadTransfer(db, tenantId, transferId).direction !== 'in') {
    throw new TransferStateError('only an inbound transfer is claimed');
  }
  db.run(CLAIM, new Date().toISOString(), claimEpoch ?? null, deviceId ?? null, transferId);
}
