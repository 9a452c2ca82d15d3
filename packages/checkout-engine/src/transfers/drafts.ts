import { isUuid, newId } from '@kavru/domain/ids-and-hashes';
import { TRANSFER_LINES_MAX } from '@kavru/domain/input-limits';
import { getProduct } from '../catalogue/product-record.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { type Device, getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { positiveQuantity } from '../purchasing/amounts.ts';
import { nonBlank, type OptionalText, serialReader } from '../purchasing/request-rules.ts';
import { serialsJson } from '../purchasing/stored-serials.ts';
import { assertInStock } from '../serials/units.ts';
import { LotNotFoundError } from '../stock/errors.ts';
import type { Lot } from '../stock/lots.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { TransferDestinationError, TransferIdConflictError, TransferStateError } from './errors.ts';
import { assertMayLeave } from './lot-split.ts';
import {
  GOES_TO_REQUESTER,
  linkDraftToRequest,
  requestForDraft,
  unlinkDraftFromRequest,
} from './request-fulfilment.ts';
import { loadRequest } from './request-records.ts';
import {
  aboutTransfer,
  deleteDraftLines,
  findTransfer,
  insertTransferLine,
  loadTransfer,
  MAX_PLACE_ID,
  type NewTransferLine,
  nextTransferNumber,
} from './transfer-records.ts';
import { getTransfer, type Transfer } from './transfer-view.ts';

// A draft moves no stock, and nobody but its till knows of it.

export interface TransferAction extends StaffRequest {
  transferId: string;
}

export interface TransferDraft extends TransferAction {
  toOutletId: string;
  toRegisterId?: OptionalText;
  lines: readonly {
    productId: string;
    quantity: string;
    lotId?: OptionalText;
    serials?: readonly string[] | undefined;
  }[];
  note?: OptionalText;
}

const INSERT_DRAFT = `INSERT INTO stock_transfer
  (transfer_id, tenant_id, direction, number, status, from_outlet_id, from_register_id, from_device_id,
   to_outlet_id, to_register_id, note, created_by_staff_id, created_at, request_id)
  VALUES (@transferId, @tenantId, 'out', @number, 'draft', @outletId, @registerId, @deviceId,
   @toOutletId, @toRegisterId, @note, @staffId, @at, @requestId)`;

/** For a draft that answers a request, the caller has got the cloud's claim of it before. */
export function createTransfer(
  ctx: EngineContext,
  params: TransferDraft & { requestId?: OptionalText },
): Transfer {
  const { db } = ctx;
  const { tenantId, deviceId, transferId } = params;
  const author = permittedAuthor(ctx, params, 'stock.transfer', 'prepare a stock transfer');
  if (!isUuid(transferId)) throw new RangeError('transferId must be a UUID');
  const known = findTransfer(db, transferId);
  if (known) {
    if (known.tenantId !== tenantId || known.direction === 'in') {
      throw new TransferIdConflictError('transfer id already used');
    }
    return getTransfer(db, tenantId, transferId, deviceId);
  }
  const me = getDevice(db, deviceId, tenantId);
  const destination = validateDestination(me, params);
  const requestId = nonBlank(params.requestId);
  if (requestId !== null) requestForDraft(db, tenantId, requestId, me, destination.toOutletId);
  const lines = validateLines(db, me, params.lines);

  return withTransaction(db, () => {
    const number = nextTransferNumber(db, tenantId);
    db.run(INSERT_DRAFT, {
      ...author,
      ...destination,
      transferId,
      number,
      requestId,
      outletId: me.outletId,
      registerId: me.registerId,
      note: nonBlank(params.note),
      at: new Date().toISOString(),
    });
    for (const line of lines) insertTransferLine(db, transferId, line);
    if (requestId !== null) linkDraftToRequest(db, requestId, transferId);
    const detail = { number, ...destination, lines: lines.length, ...(requestId !== null && { requestId }) };
    ctx.audit({ ...author, ...aboutTransfer(transferId), action: 'stock_transfer.created', detail });
    return getTransfer(db, tenantId, transferId, deviceId);
  });
}

const UPDATE_DRAFT = `UPDATE stock_transfer
  SET to_outlet_id = @toOutletId, to_register_id = @toRegisterId, note = @note WHERE transfer_id = @transferId`;

export function updateTransferDraft(ctx: EngineContext, params: TransferDraft): Transfer {
  const { db } = ctx;
  const { tenantId, deviceId, transferId } = params;
  const author = permittedAuthor(ctx, params, 'stock.transfer', 'change a stock transfer');
  const { status, number, requestId } = loadTransfer(db, tenantId, transferId);
  if (status !== 'draft') throw new TransferStateError(`a ${status} transfer cannot be changed`);
  const me = getDevice(db, deviceId, tenantId);
  const destination = validateDestination(me, params);
  if (
    requestId !== null &&
    loadRequest(db, tenantId, requestId).requesterOutletId !== destination.toOutletId
  ) {
    throw new TransferDestinationError(GOES_TO_REQUESTER);
  }
  const lines = validateLines(db, me, params.lines);

  return withTransaction(db, () => {
    db.run(UPDATE_DRAFT, { ...destination, transferId, note: nonBlank(params.note) });
    deleteDraftLines(db, transferId);
    for (const line of lines) insertTransferLine(db, transferId, line);
    const detail = { number, ...destination, lines: lines.length };
    ctx.audit({ ...author, ...aboutTransfer(transferId), action: 'stock_transfer.updated', detail });
    return getTransfer(db, tenantId, transferId, deviceId);
  });
}

const CANCEL = `UPDATE stock_transfer SET status = 'cancelled', cancelled_at = ?, cancel_reason = ?
  WHERE transfer_id = ?`;

export function cancelTransfer(ctx: EngineContext, params: TransferAction & { reason: string }): Transfer {
  const { db } = ctx;
  const { tenantId, deviceId, transferId } = params;
  const author = permittedAuthor(ctx, params, 'stock.transfer', 'cancel a stock transfer');
  const { status, number, requestId } = loadTransfer(db, tenantId, transferId);
  if (status === 'cancelled') return getTransfer(db, tenantId, transferId, deviceId);
  if (status !== 'draft') {
    throw new TransferStateError(
      `a ${status} transfer cannot be cancelled (only a draft can; once sent, the receiving till records what arrived)`,
    );
  }
  const reason = nonBlank(params.reason);
  if (reason === null) throw new RangeError('a reason is required to cancel a transfer');

  return withTransaction(db, () => {
    db.run(CANCEL, new Date().toISOString(), reason, transferId);
    if (requestId !== null) unlinkDraftFromRequest(db, requestId, transferId);
    const detail = { number, reason };
    ctx.audit({ ...author, ...aboutTransfer(transferId), action: 'stock_transfer.cancelled', detail });
    return getTransfer(db, tenantId, transferId, deviceId);
  });
}

/** The till's own outlet will do too: each of its tills keeps a stock of its own. */
function validateDestination(me: Device, draft: TransferDraft) {
  const toOutletId = nonBlank(draft.toOutletId);
  const toRegisterId = nonBlank(draft.toRegisterId);
  if (toOutletId === null || toOutletId.length > MAX_PLACE_ID) {
    throw new TransferDestinationError('a destination outlet is required');
  }
  if (toRegisterId !== null && toRegisterId.length > MAX_PLACE_ID) {
    throw new TransferDestinationError('invalid destination till');
  }
  if (toRegisterId === me.registerId)
    throw new TransferDestinationError('a till cannot transfer stock to itself');
  return { toOutletId, toRegisterId };
}

const LOT_HERE = `SELECT lot_number AS lotNumber, recalled_at AS recalledAt FROM stock_lot
  WHERE lot_id = ? AND tenant_id = ? AND outlet_id = ? AND product_id = ?`;

function validateLines(
  db: Db,
  { tenantId, outletId }: Device,
  lines: TransferDraft['lines'],
): NewTransferLine[] {
  if (lines.length === 0) throw new RangeError('a transfer needs at least one line');
  if (lines.length > TRANSFER_LINES_MAX)
    throw new RangeError(`a transfer has at most ${TRANSFER_LINES_MAX} lines`);
  const readSerials = serialReader(db, 'a transfer line');

  return lines.map((line, index) => {
    const { productId, sku, nameFr } = getProduct(db, line.productId, tenantId);
    const quantity = positiveQuantity(line.quantity, 'transferred quantity');
    const lotId = nonBlank(line.lotId);
    if (lotId !== null) {
      const lot = db.get<Pick<Lot, 'lotNumber' | 'recalledAt'>>(
        LOT_HERE,
        lotId,
        tenantId,
        outletId,
        productId,
      );
      if (!lot) throw new LotNotFoundError(`lot ${lotId} is not a lot of this product here`);
      assertMayLeave(lot);
    }
    const serials = readSerials(productId, quantity, line.serials);
    if (serials) assertInStock(db, { tenantId, outletId, productId, serials });
    return {
      lineId: newId(),
      lineNo: index + 1,
      productId,
      sku,
      nameFr,
      lotId,
      quantity: quantity.toString(),
      serialsJson: serialsJson(serials),
    };
  });
}
