/*
 * Answers a till's requests to list, read, quote, send, revise, cancel and refund café orders.
 * Handlers pass their declared fields to the engine along with the tenant or the actor. What a
 * write returns goes through one helper, which tells the kitchen about the order's tickets and
 * merges its answer into the response. Revise, cancel and refund first await the kitchen's
 * stations. Approving a refund is a request of its own that writes no refund.
 */
import type { CafeOrderInList } from '@kavru/checkout-engine/cafe-orders/order-detail';
import type { OrderWrite } from '@kavru/checkout-engine/cafe-orders/order-write';
import { CafeOrderNotFoundError } from '@kavru/checkout-engine/order-book/order-errors';
import type { OrderStatus } from '@kavru/checkout-engine/order-book/order-records';
import type { VoidReason } from '@kavru/domain/cafe/table-service';
import { membersOf } from '@kavru/domain/json-values';
import { withApproverName } from '../approvals/approval-routes.ts';
import { needsCafePack } from '../cafe/pack-check.ts';
import { readFields, type Sent, type SentFields } from '../http/declared-fields.ts';
import {
  judgedByEngine,
  numberOr,
  optional,
  queryFlag,
  textAsSent,
  textIfSet,
  textOf,
} from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { defaultStationOf } from '../kitchen/kitchen-till.ts';
import { revisionOf } from '../order-book/revision-field.ts';
import { creditNoteFor } from '../printing/documents/shop-documents.ts';
import { parseLines } from '../sales/basket-lines.ts';
import { staffNames } from '../staff/staff-names.ts';
import {
  orderModeOf,
  queriedDiscountOf,
  REFUND_FIELDS,
  reasonOf,
  requestIdOf,
  tableOpeningOf,
} from './order-fields.ts';

/**
 * Sending and revising spread the same readers, so an order's content is read alike both times.
 * The label is left for the engine to judge.
 */
const ORDER_CONTENT = {
  requestId: requestIdOf,
  lines: parseLines,
  mode: orderModeOf,
  label: judgedByEngine<string | null | undefined>(),
};

/**
 * The life of a café order, but for its payments. What takes something off an order first waits for the kitchen's
 * printers: whether a ticket came out decides what the cook is told and what is written off.
 */
export const cafeOrderRoutes = (till: Till) => {
  const { engine, config, kitchen } = till;
  const { tenantId } = config;
  const first = needsCafePack(till);

  /** A table's guests need no slip to be called by. */
  const dispatched = <Written extends OrderWrite>(
    written: Written,
    staffId: string,
    { withSlip = false } = {},
  ) => {
    const { orderId, tableId } = written.order;
    // Both conditions must hold: a send asks for a slip, but with a tableId on the order the
    // kitchen still gets slip: false.
    const slip = withSlip && tableId === undefined;
    // The kitchen's answer is spread last, so its fields win over those of the same name in the
    // written order.
    return { ...written, ...kitchen.afterOrderWrite(orderId, written.tickets, staffId, { slip }) };
  };

  return [
    route(
      'GET /api/cafe/orders',
      'auth',
      { query: { status: statusOf, limit: optional(numberOr(0)), replicas: queryFlag } },
      ({ query }) => ({ orders: withNamesAndAge(till, engine.listCafeOrders(tenantId, query)) }),
    ),

    route('GET /api/cafe/orders/:orderId', 'auth', ({ params }) => {
      const detail = engine.getCafeOrder(tenantId, params.orderId);
      // The engine answers an unknown id with an empty value, so the error has to be raised here.
      if (!detail) throw new CafeOrderNotFoundError(params.orderId);
      return detail;
    }),

    route(
      'GET /api/cafe/orders/:orderId/quote',
      'auth',
      { query: { basketDiscount: queriedDiscountOf } },
      ({ params, query }) => engine.quoteCafeOrder(tenantId, params.orderId, query),
    ),

    route(
      'POST /api/cafe/orders',
      'auth',
      { first, body: { ...ORDER_CONTENT, restaurant: tableOpeningOf, draftId: textIfSet } },
      ({ actor, session, body }) => {
        const sent = engine.sendCafeOrder({
          ...actor,
          ...body,
          defaultStation: defaultStationOf(till),
        });
        return dispatched(sent, session.staffId, { withSlip: true });
      },
    ),

    route(
      'POST /api/cafe/orders/:orderId/revise',
      'auth',
      {
        first,
        body: {
          ...ORDER_CONTENT,
          baseRevision: revisionOf,
          reason: textAsSent,
          voidReason: judgedByEngine<VoidReason | null | undefined>(),
        },
      },
      async ({ actor, session, params, body }) => {
        // Has to finish before the engine call, which then runs without a further await, so the
        // revision is written with the stations settled.
        await kitchen.settleStations();
        // The order's id comes from the path. The body is spread after it but holds declared
        // fields only, and none of them is called orderId.
        const request = { ...actor, ...params, ...body, defaultStation: defaultStationOf(till) };
        return dispatched(engine.reviseCafeOrder(request), session.staffId, { withSlip: true });
      },
    ),

    route(
      'POST /api/cafe/orders/:orderId/cancel',
      'auth',
      { first, body: { baseRevision: revisionOf, requestId: requestIdOf, reason: reasonOf } },
      async ({ actor, session, params, body }) => {
        await kitchen.settleStations();
        // No slip is asked for, so withSlip falls back to false and the kitchen gets only the
        // cancelled order's tickets.
        return dispatched(engine.cancelCafeOrder({ ...actor, ...params, ...body }), session.staffId);
      },
    ),

    // A paid order stays refundable when the café pack is switched off.
    route(
      'POST /api/cafe/orders/:orderId/refund',
      'auth',
      { body: { ...REFUND_FIELDS, approvalId: textIfSet } },
      async ({ actor, session, params, body }) => {
        await kitchen.settleStations();
        const refunded = engine.refundCafeOrder({ ...actor, ...params, ...body });
        // The refund's own fields and the kitchen's answer come first, then the credit note, built
        // from the return that the engine just wrote.
        return {
          ...dispatched(refunded, session.staffId),
          creditNote: creditNoteFor(till, refunded.return, 'original'),
        };
      },
    ),

    route(
      'POST /api/cafe/orders/:orderId/refund-approval',
      'auth',
      { body: { request: refundToApprove, approverStaffId: textOf, pin: textOf, totpCode: textIfSet } },
      ({ actor, params, body: { request: refund, ...approver } }) => {
        // Two steps: the engine turns the order and the refund fields into an approval request,
        // then grants it on the approver's staff id, PIN and optional code. The refund route takes
        // an approvalId.
        const request = engine.cafeRefundApprovalRequest({ ...actor, ...params, ...refund });
        const grant = engine.approveReturnRequest({ ...actor, kind: 'return', request, ...approver });
        return withApproverName(till, grant);
      },
    ),
  ];
};

/**
 * A query without a status lists the open orders, because ?? steps in for null and undefined.
 */
function statusOf(value: Sent<OrderStatus | undefined>): OrderStatus {
  return (textAsSent(value) ?? 'open') as OrderStatus;
}

/**
 * The refund sits one level down in the body, so its members are unpacked and read with the same
 * REFUND_FIELDS as the refund itself.
 */
function refundToApprove(value: Sent<SentFields<typeof REFUND_FIELDS>>) {
  return readFields(REFUND_FIELDS, membersOf(value));
}

/** Who took an order is only of interest where several tills take them. */
function withNamesAndAge(till: Till, orders: readonly CafeOrderInList[]) {
  const severalTills = till.engine.cafeTillRole(till.config.tenantId) !== 'single';
  // Names are looked up only if some order will show one. With a single till and no servers this
  // stays null, and the optional calls below cope with that.
  const names = severalTills || orders.some((order) => order.serverStaffId) ? staffNames(till) : null;
  // Read once, so that all ages in a list refer to the same moment. An order stamped 5 seconds
  // ahead of this clock gets age 0, not -5000.
  const now = Date.now();
  return orders.map((order) => ({
    ...order,
    ageMs: Math.max(0, now - Date.parse(order.createdAt)),
    ...(severalTills && { createdByName: names?.get(order.createdByStaffId) ?? null }),
    ...(order.serverStaffId ? { serverName: names?.get(order.serverStaffId) ?? null } : {}),
  }));
}
