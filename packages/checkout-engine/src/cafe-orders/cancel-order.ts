/*
 * Cancels an open order by appending a last revision without lines. The request is admitted first,
 * and one that was already carried out gets its earlier result back. Otherwise the checks, the new
 * revision, the notices to kitchen and counter, the waste and the audit share one transaction, so
 * a throw at any step leaves the order as it was.
 */
import type { EngineContext } from '../context-types.ts';
import { dropNotify } from '../kitchen/counter/notices.ts';
import { CafeOrderGuestsPayingError } from '../order-book/order-errors.ts';
import { recordRevision } from '../order-book/order-events.ts';
import { currentRevisionOf, loadOrder } from '../order-book/order-records.ts';
import { areGuestsPaying, assertHeldHere, assertOpenAt, requireReason } from '../order-book/order-rules.ts';
import { appendRevision, type NewRevision } from '../order-book/order-writes.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { assertOwnCheck } from '../tables/own-tables.ts';
import { voidedLines } from '../tables/void-reasons.ts';
import { admitOrderRequest, type OrderRequest } from './order-request.ts';
import { type OrderWrite, resultFor } from './order-write.ts';
import { auditVoidedLines, writeKitchenCancelWaste } from './removed-lines.ts';
import { totalOf } from './revision-lines.ts';
import { tellKitchen } from './tell-kitchen.ts';

export interface CancelOrder extends OrderRequest {
  orderId: string;
  reason: string;
  baseRevision: number;
}

/** Ends an open order for good. It needs no open shift: yesterday's order is cancelled before the drawer is counted. */
export function cancelOrder(ctx: EngineContext, p: CancelOrder): OrderWrite {
  const { db } = ctx;
  const { tenantId, deviceId, orderId, baseRevision } = p;
  // A missing reason goes in as null and is refused further down, after a repeat has been
  // answered.
  const body = { reason: p.reason ?? null, baseRevision };
  const { device, stamp, earlier } = admitOrderRequest(ctx, p, { operation: 'cancel', orderId, body });
  // A repeat stops here: none of the checks below run again, and nothing is written twice.
  if (earlier) return resultFor(db, tenantId, orderId, earlier.revision);
  const reason = requireReason(p.reason);

  return withTransaction(db, () => {
    const order = loadOrder(db, tenantId, orderId);
    assertHeldHere(db, tenantId, order);
    assertOwnCheck(db, tenantId, order, stamp.staffId);
    assertOpenAt(order, baseRevision);
    if (areGuestsPaying(db, orderId)) throw new CafeOrderGuestsPayingError(orderId);

    // Kept from before the cancelling revision, whose own lines are empty: the waste and the
    // voided lines are worked out from these.
    const before = currentRevisionOf(db, order).lines;
    // The number follows from the revision the caller saw: a cancel based on 3 writes 4.
    const written: NewRevision = {
      ...stamp,
      orderId,
      revision: baseRevision + 1,
      kind: 'cancelled',
      lines: [],
      pricedBasket: { promotion: null },
      mode: order.mode,
      label: order.label,
      total: totalOf([], moneyScaleIn(db, tenantId)),
      reason,
    };
    appendRevision(db, written);
    dropNotify(db, orderId, 'cancelled', stamp.createdAt);
    tellKitchen(db, order, written);
    const removal = { order, device, written };
    writeKitchenCancelWaste(ctx, removal, before);
    // Only an order on a table has its voided lines audited, with nothing left over to set against
    // them.
    if (order.tableId) {
      auditVoidedLines(ctx, removal, {
        reason: { text: reason },
        lines: voidedLines(before, []),
        cancelled: true,
      });
    }

    const result = resultFor(db, tenantId, orderId, written.revision);
    recordRevision(ctx, { deviceId, result, action: 'cafe_order.cancelled', detail: { reason } });
    return result;
  });
}
