import type { EngineContext } from '../context-types.ts';
import type { Sale, SaleLineRequest, SaleRequest } from '../sales/sale-types.ts';
import type { OrderMode } from './order-modes.ts';
import type { CafeOrder, OrderRevision } from './order-records.ts';
import { CafePackDisabledError } from './pack-switch.ts';

// The three ways in which checkout is paid for a café order. `prepare…` decides before the sale's transaction, the
// functions that end in `InTx` check again inside it and keep the order's own books. Tills take no café orders yet,
// so each way is refused where it begins.

// An order that is paid as it is made

export interface PayNowPlan {
  mode: OrderMode;
  /** The requested lines, each with its own café line id. */
  lines: SaleLineRequest[];
  /** What an earlier attempt with the same request id posted. */
  existingSaleId: string | null;
}

export function preparePayNow(_ctx: EngineContext, _request: SaleRequest): PayNowPlan {
  throw new CafePackDisabledError();
}

export function allocatePayNowInTx(
  _ctx: EngineContext,
  _order: { tenantId: string; registerId: string; businessDate: string; now: number },
): { orderId: string; orderNumber: number } {
  throw new CafePackDisabledError();
}

export function finishPayNowInTx(
  _ctx: EngineContext,
  _paid: {
    plan: PayNowPlan;
    orderId: string;
    orderNumber: number;
    sale: Sale;
    staffId: string;
    shiftId: string | null;
  },
): void {
  throw new CafePackDisabledError();
}

// An open order that is paid when the guest leaves

export interface PickupPlan {
  order: CafeOrder;
  /** The revision that the guest was told the price of. */
  revision: OrderRevision;
  lines: SaleLineRequest[];
}

export function preparePickup(_ctx: EngineContext, _request: SaleRequest): PickupPlan {
  throw new CafePackDisabledError();
}

export function assertPickupOpenInTx(_ctx: EngineContext, _plan: PickupPlan): void {
  throw new CafePackDisabledError();
}

export function finishPickupInTx(
  _ctx: EngineContext,
  _paid: { plan: PickupPlan; sale: Sale; staffId: string },
): void {
  throw new CafePackDisabledError();
}

// More for an order that is paid already

export interface AdditionPlan {
  order: CafeOrder;
  lines: SaleLineRequest[];
  /** That of the order's first sale. */
  orderMode: OrderMode;
}

export function prepareAddition(_ctx: EngineContext, _request: SaleRequest): AdditionPlan {
  throw new CafePackDisabledError();
}

export function assertAdditionOpenInTx(_ctx: EngineContext, _plan: AdditionPlan): void {
  throw new CafePackDisabledError();
}

export function finishAdditionInTx(
  _ctx: EngineContext,
  _paid: { plan: AdditionPlan; sale: Sale; staffId: string },
): void {
  throw new CafePackDisabledError();
}
