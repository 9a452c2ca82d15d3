import { consumeApproval, resolveReturnAuthority } from '../approvals/approvals.ts';
import type { EngineContext } from '../context-types.ts';
import { assertDeviceEpoch, deviceInScope } from '../devices/identity.ts';
import { isRefTenant } from '../shared-tills/reference-tenant.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { requireCrossTillReservation } from './cross-till-returns.ts';
import { postReturnInTx } from './post-return.ts';
import { type Return, repeatReturn } from './return-record.ts';
import {
  assertNotPreparedLineIds,
  getSaleRowForReturn,
  type ReturnedSaleRow,
  type ReturnRequest,
  refuseCafeSale,
  validateReturnReason,
} from './return-request.ts';

/**
 * Takes goods of a posted sale back and pays for them. A till that lost the answer sends the request again: it gets
 * the return that the first attempt posted, once whoever sends it has proved the same right.
 */
export function returnSale(ctx: EngineContext, request: ReturnRequest): Return {
  const { db } = ctx;
  const { scope, deviceId, returnId, originalSaleId } = request;
  const { tenantId } = scope;
  assertDeviceEpoch(deviceInScope(db, deviceId, scope), request.deviceEpoch);
  const actor = ctx.auth(request.sessionId, tenantId, deviceId);
  refuseCafeSale(db, tenantId, originalSaleId);
  const authority = resolveReturnAuthority(db, { kind: 'return', request, documentId: returnId, ...actor });
  const posted = repeatReturn(db, tenantId, returnId);
  if (posted) return posted;

  if (request.lines.length === 0) throw new RangeError('a return needs at least one line');
  validateReturnReason(request);
  assertNotPreparedLineIds(request.notPreparedLineIds);
  const sale = getSaleRowForReturn(db, originalSaleId, tenantId, { allowReference: true });
  const reservationId = reservationOf(db, request, sale);
  return withTransaction(db, () => {
    const staffId = authority.postingStaffId;
    const record = postReturnInTx(ctx, {
      request,
      staffId,
      sale,
      authority,
      ...(reservationId !== null && { reservationId }),
    });
    if (authority.approvalId !== null) consumeApproval(db, authority.approvalId, returnId);
    return record;
  });
}

/** Another till's sale comes back here only with the cloud's consent; a sale of this till needs none. */
function reservationOf(db: Db, request: ReturnRequest, sale: ReturnedSaleRow): string | null {
  const { tenantId } = request.scope;
  if (!isRefTenant(tenantId, sale.tenant_id)) return null;
  return requireCrossTillReservation(db, {
    tenantId,
    returnId: request.returnId,
    originalSaleId: request.originalSaleId,
    lines: request.lines,
    receivableAmount: sale.receivable_amount,
    refundMobileMoney: Boolean(request.refundMobileMoney),
  });
}
