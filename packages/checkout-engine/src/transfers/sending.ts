/*
 * Turns a draft transfer into goods that have left the outlet. Everything is stamped from one
 * TransferPosting, so stock movements, unit history, the transfer row and the messages agree on
 * time, business date and document. Within one transaction the draft lines are replaced by the
 * pieces that really leave, at most one lot each, and every piece gets a stock movement. The list
 * of pieces built on the way then feeds the message to the cloud and the request that the transfer
 * answers.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { storedAmount } from '@kavru/domain/money';
import { COST_SCALE } from '@kavru/domain/scales';
import { quantityOf } from '../amounts.ts';
import { getProduct, type Product } from '../catalogue/product-record.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { businessDateNow } from '../locale/settings.ts';
import { serialsIn, serialsJson } from '../purchasing/stored-serials.ts';
import { enqueueSerialEvents, type SentSerialEvent } from '../serials/events.ts';
import { serialsForLine } from '../serials/line-check.ts';
import { stockOut } from '../serials/units.ts';
import { averageCost } from '../stock/average-cost.ts';
import { writeMovementInTx } from '../stock/movements.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import type { TransferAction } from './drafts.ts';
import { TransferStateError } from './errors.ts';
import { allocate } from './lot-split.ts';
import { markRequestFulfilled } from './request-fulfilment.ts';
import {
  aboutTransfer,
  deleteDraftLines,
  insertTransferLine,
  isUnsent,
  loadTransfer,
  type TransferHead,
  type TransferLineRecord,
  transferLines,
} from './transfer-records.ts';
import { getTransfer, type Transfer } from './transfer-view.ts';

/** A transfer while its goods leave or arrive: what stock movements and the history of units say about it. */
export interface TransferPosting extends Author {
  outletId: string;
  registerId: string;
  documentId: string;
  documentNumber: string;
  businessDate: string;
  at: string;
}

/**
 * Business date and timestamp come from a single reading of the clock, so they cannot fall on two
 * sides of midnight. Outlet and register are those of the acting device, not of the transfer.
 */
export function transferPosting(db: Db, author: Author, transfer: TransferHead): TransferPosting {
  const { outletId, registerId } = getDevice(db, author.deviceId, author.tenantId);
  const now = new Date();
  return {
    ...author,
    outletId,
    registerId,
    documentId: transfer.transferId,
    documentNumber: transfer.number,
    businessDate: businessDateNow(db, author.tenantId, now.getTime()),
    at: now.toISOString(),
  };
}

/** A line as the other outlet gets it: one lot of one product. */
type SentLine = Omit<TransferLineRecord, 'lotId' | 'quantityReceived' | 'quantityDamaged' | 'serialsJson'> & {
  /**
   * Set only for lines with serial numbers, as a plain list; the table keeps the same list as JSON
   * text.
   */
  serials?: string[];
};

const MARK_SENT =
  "UPDATE stock_transfer SET status = 'sent', sent_at = ?, sent_by_staff_id = ? WHERE transfer_id = ?";

/** The stock leaves at once, also beyond what the books hold. No connection is needed, and there is no way back. */
export function sendTransfer(ctx: EngineContext, params: TransferAction): Transfer {
  const { db } = ctx;
  const { tenantId, deviceId, transferId } = params;
  const author = permittedAuthor(ctx, params, 'stock.transfer', 'send a stock transfer');
  const transfer = loadTransfer(db, tenantId, transferId);
  const { status, number, toOutletId, toRegisterId, note, requestId } = transfer;
  // Sending an outgoing transfer twice returns it as it stands and moves no stock again. An
  // incoming transfer does not take this way out and is refused by its status below.
  if (transfer.direction === 'out' && !isUnsent(status))
    return getTransfer(db, tenantId, transferId, deviceId);
  if (status !== 'draft') throw new TransferStateError(`a ${status} transfer cannot be sent`);
  const posting = transferPosting(db, author, transfer);
  if (transfer.fromDeviceId !== deviceId)
    throw new TransferStateError('this transfer was prepared on another till');

  return withTransaction(db, () => {
    const { at, staffId, businessDate, outletId: fromOutletId, registerId: fromRegisterId } = posting;
    // The drafted lines must be in memory before they are deleted, because the pieces written next
    // take their place under new line ids.
    const drafted = transferLines(db, transferId);
    if (drafted.length === 0) throw new RangeError('a transfer needs at least one line');
    deleteDraftLines(db, transferId);
    // Filled by takeLineOut as a side effect, so `sent`, the request and the audit count may use
    // it only after the flatMap has run.
    const lines: SentLine[] = [];
    const events = drafted.flatMap((line) => takeLineOut(db, posting, line, lines));
    db.run(MARK_SENT, at, staffId, transferId);

    const message = { tenantId, deviceId, aggregateId: transferId, occurredAt: at };
    // The requestId key is left out altogether for a transfer that answers no request, and is not
    // sent as null.
    const sent = {
      transferId,
      number,
      fromOutletId,
      fromRegisterId,
      toOutletId,
      toRegisterId,
      note,
      sentAt: at,
      staffId,
      businessDate,
      lines,
      ...(requestId !== null && { requestId }),
    };
    ctx.enqueue({ ...message, eventType: 'transfer.sent', payload: { transfer: sent } });
    // Gets the pieces and not the drafted lines; their quantities are summed by product there, so
    // a split over lots does not matter.
    if (requestId !== null) markRequestFulfilled(db, requestId, { transferId, number, at, lines });
    enqueueSerialEvents(ctx.enqueue, { ...message, events });
    const detail = { number, toOutletId, toRegisterId, lines: lines.length };
    ctx.audit({ ...author, ...aboutTransfer(transferId), action: 'stock_transfer.sent', detail });
    return getTransfer(db, tenantId, transferId, deviceId);
  });
}

/** Writes a line of the draft as its pieces, and adds them to `sent`. */
function takeLineOut(
  db: Db,
  posting: TransferPosting,
  drafted: TransferLineRecord,
  sent: SentLine[],
): SentSerialEvent[] {
  // The product is read again at sending, so the pieces carry the SKU and name of now and not
  // those of the draft.
  const product = getProduct(db, drafted.productId, posting.tenantId);
  const { productId, sku, nameFr } = product;
  // Read once, before the line's movements are written, so all pieces of one drafted line have the
  // same cost.
  const unitCost = senderUnitCost(db, product);
  const whole = { productId, quantity: quantityOf(drafted.quantity) };
  const serials = serialsForLine(db, {
    ...whole,
    serials: serialsIn(drafted.serialsJson),
    what: 'a transfer line',
  })?.serials;
  // A line with serials records its units as gone out and is then not split as a lot-tracked one,
  // even if the product tracks lots.
  const events = serials ? stockOut(db, { ...posting, productId, serials, kind: 'transfer_out' }) : [];
  const tracked = product.trackLots && !serials;

  for (const piece of allocate(db, {
    ...posting,
    ...whole,
    tracked,
    lotId: drafted.lotId,
    today: posting.businessDate,
  })) {
    // A piece without a lot gets null in all three fields, which the movement and the line then
    // store.
    const { lotId = null, lotNumber = null, expiryDate = null } = piece.lot ?? {};
    // The movement comes first because the transfer line stores its id. The quantity is negated: a
    // piece of 6 is booked as -6.
    const outMovementId = writeMovementInTx(db, {
      ...posting,
      productId,
      unitCost,
      lotId,
      quantityDelta: piece.quantity.neg(),
      reason: 'transfer_out',
      note: `Transfert ${posting.documentNumber}`,
      occurredAt: posting.at,
    });
    const quantity = piece.quantity.toString();
    const line = {
      lineId: newId(),
      lineNo: sent.length + 1,
      productId,
      sku,
      nameFr,
      quantity,
      unitCost,
      lotNumber,
      expiryDate,
    };
    insertTransferLine(db, posting.documentId, {
      ...line,
      lotId,
      outMovementId,
      serialsJson: serialsJson(serials ?? null),
    });
    // The other outlet gets lot number and expiry date, but neither the local lot id nor the
    // movement id, which mean nothing outside this till's tables.
    sent.push({ ...line, ...(serials && { serials }) });
  }
  return events;
}

/** As many digits as the cloud carries in a cost. */
const PLAIN_COST = /^\d{1,12}(?:\.\d+)?$/;

/** The average cost, or else the cost that the catalogue declares. */
function senderUnitCost(db: Db, { tenantId, productId, costBasis }: Product): string | null {
  // A declared cost counts only if it is a plain unsigned decimal: '12.50' passes, while '-3',
  // '1e5' or 13 digits before the point are treated as no cost. The result is null if the average
  // is missing as well.
  const declared =
    costBasis !== null && PLAIN_COST.test(costBasis) ? storedAmount(costBasis, COST_SCALE) : null;
  return averageCost(db, tenantId, productId) ?? declared?.toString() ?? null;
}
