import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { calculationVersionFor } from '../basket/calculation-version.ts';
import type { EngineContext } from '../context-types.ts';
import type { CafeOrder, OrderRevision } from './order-records.ts';

// Every revision written on this till leaves an audit event and then an event for the cloud, in its own transaction.

type Recorder = Pick<EngineContext, 'audit' | 'enqueue'>;

interface WrittenRevision {
  order: CafeOrder;
  revision: OrderRevision;
  tickets: readonly { ticketId: string; station: string; kind: string }[];
}

/** The first revision of an order that was sent, or paid as it was made. */
export function recordSent(
  ctx: Recorder,
  { deviceId, result, extra }: { deviceId: string; result: WrittenRevision; extra?: object | undefined },
): void {
  const { order, revision, tickets } = result;
  record(ctx, deviceId, result, 'cafe_order.sent', {
    orderNumber: order.orderNumber,
    businessDate: order.businessDate,
    revision: revision.revision,
    operation: revision.operation,
    payment: order.payment,
    mode: order.mode,
    label: order.label,
    total: revision.total,
    saleId: order.saleId,
    tickets: tickets.map(({ ticketId, station }) => ({ ticketId, station })),
    ...extra,
  });
}

export function recordRevision(
  ctx: Recorder,
  p: { deviceId: string; result: WrittenRevision; action: string; detail: object },
): void {
  const { order, revision, tickets } = p.result;
  record(ctx, p.deviceId, p.result, p.action, {
    orderNumber: order.orderNumber,
    businessDate: revision.businessDate,
    revision: revision.revision,
    operation: revision.operation,
    total: revision.total,
    tickets: tickets.map(({ ticketId, station, kind }) => ({ ticketId, station, kind })),
    ...p.detail,
  });
}

function record(
  ctx: Recorder,
  deviceId: string,
  result: WrittenRevision,
  action: string,
  detail: object,
): void {
  const { tenantId, orderId: subjectId } = result.order;
  const { staffId } = result.revision;
  ctx.audit({ tenantId, deviceId, staffId, action, subjectType: 'cafe_order', subjectId, detail });
  enqueueRevised(ctx, deviceId, result.order, result.revision);
}

/** For a writer with an audit event of its own. */
export function enqueueRevised(
  ctx: Pick<EngineContext, 'enqueue'>,
  deviceId: string,
  order: CafeOrder,
  revision: OrderRevision,
): void {
  ctx.enqueue({
    tenantId: order.tenantId,
    deviceId,
    aggregateId: order.orderId,
    aggregateVersion: revision.revision,
    eventType: 'cafe_order.revised',
    payload: revisedEvent(order, revision),
    occurredAt: revision.createdAt,
  });
}

function revisedEvent(order: CafeOrder, revision: OrderRevision) {
  const { orderId, orderNumber, orderPrefix } = order;
  const { lines } = revision;
  return {
    order: {
      orderId,
      revision: revision.revision,
      kind: revision.kind,
      orderNumber,
      ...(orderPrefix && { orderRef: formatOrderNumber(orderNumber, orderPrefix) }),
      orderBusinessDate: order.businessDate,
      businessDate: revision.businessDate,
      staffId: revision.staffId,
      mode: revision.mode,
      label: revision.label,
      total: revision.total,
      reason: revision.reason,
      returnId: revision.returnId,
      lines,
      calculationVersion: calculationVersionFor(
        lines.flatMap(({ input, modifiers }) => [input, { modifiers }]),
      ),
    },
  };
}
