import type { EngineContext } from '../context-types.ts';
import { instantAt } from '../kitchen/till-action.ts';
import { isId } from './replica-format.ts';
import { recordTakeOver } from './replica-merge.ts';
import { storedOrder, updateOrder } from './replica-rows.ts';

// An order travels from holder to holder through the hub. What the hub last knew to be a till's when it let the till go
// can never reach another: it has forgotten the order in that same commit, and listens to that till no more. So the till
// may take such an order, whether it had let go of it unheard or has never heard that it was given it.

const OWN_ORDERS_MAX = 1000;

/** Before the link and the copies go. */
export function keepOwnOrdersInTx(
  ctx: EngineContext,
  { tenantId, deviceId }: { tenantId: string; deviceId: string },
  orderIds: unknown,
): void {
  const now = Date.now();
  for (const orderId of Array.isArray(orderIds) ? orderIds.slice(0, OWN_ORDERS_MAX) : []) {
    const order = isId(orderId) && storedOrder(ctx.db, orderId);
    if (!order || order.tenantId !== tenantId || order.replicaOf === null || order.status !== 'open')
      continue;
    const holderSeq = order.holderSeq + 1;
    updateOrder(ctx.db, { ...order, replicaOf: null, holderSeq, takenOverAt: instantAt(now) });
    recordTakeOver(ctx, { tenantId, deviceId, now }, order, order.replicaOf);
  }
}
