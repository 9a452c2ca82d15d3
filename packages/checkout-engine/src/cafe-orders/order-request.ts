import type { SaleLineRequest } from '../basket/requests.ts';
import { assertDefaultStationShape } from '../cafe-menu/stations.ts';
import type { Actor, EngineContext, TillRequest } from '../context-types.ts';
import { type Device, deviceAtEpoch } from '../devices/identity.ts';
import { businessDateNow } from '../locale/settings.ts';
import type { RevisionOperation } from '../order-book/order-records.ts';
import { assertNoOpenOrderMoneyFields } from '../order-book/order-rules.ts';
import { assertRequestId, findIdempotentRevision, requestHash } from '../order-book/request-hash.ts';
import { assertLineQuantity } from '../sales/sale-request.ts';
import { requireOpenShift } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';

/** What every request brings that writes a revision outside a checkout. */
export interface OrderRequest extends TillRequest {
  /** Made once for each request and repeated with every retry of it. */
  requestId: string;
  /** That of `at` unless given. */
  businessDate?: string | undefined;
  /** In milliseconds; now unless given. */
  at?: number | undefined;
}

/** What a revision says about the request that wrote it. */
export interface RevisionStamp {
  tenantId: string;
  operation: RevisionOperation;
  requestId: string;
  requestHash: string;
  staffId: string;
  businessDate: string;
  createdAt: string;
}

export interface AdmittedRequest {
  device: Device;
  actor: Actor;
  at: number;
  stamp: RevisionStamp;
  /** What an earlier attempt of this very request wrote. It is answered again before anything else is looked at. */
  earlier: { orderId: string; revision: number } | null;
}

/** `body` is what makes two requests the same one, as it was received. */
export function admitOrderRequest(
  ctx: EngineContext,
  p: OrderRequest,
  { operation, orderId, body }: { operation: RevisionOperation; orderId: string | null; body: object },
): AdmittedRequest {
  const { db } = ctx;
  const { tenantId, deviceId, requestId, at = Date.now() } = p;
  const device = deviceAtEpoch(db, deviceId, tenantId, p.deviceEpoch);
  const actor = ctx.auth(p.sessionId, tenantId, deviceId);
  assertRequestId(requestId);
  const hash = requestHash(orderId, operation, body);
  return {
    device,
    actor,
    at,
    stamp: {
      tenantId,
      operation,
      requestId,
      requestHash: hash,
      staffId: actor.staffId,
      businessDate: p.businessDate || businessDateNow(db, tenantId, at),
      createdAt: new Date(at).toISOString(),
    },
    earlier: findIdempotentRevision(db, { tenantId, requestId, operation, orderId, hash }),
  };
}

/** Lines that go to the kitchen without a sale. `whenEmpty` is the refusal of none. */
export function assertOrderLines(lines: readonly SaleLineRequest[], whenEmpty: string): void {
  if (!Array.isArray(lines) || lines.length === 0) throw new RangeError(whenEmpty);
  assertNoOpenOrderMoneyFields(lines);
  // Else the kitchen would be told of a quantity that can never be paid.
  for (const { quantity } of lines) assertLineQuantity(quantity);
}

/** Where the sending till has those products prepared that name no station. */
export function defaultStationOf(given: string | null | undefined): string {
  const station = given ?? 'cuisine';
  assertDefaultStationShape(station);
  return station;
}

export function requireShiftToSend(db: Db, { tenantId, registerId }: Device): string {
  return requireOpenShift(db, tenantId, registerId, 'sending an order');
}
