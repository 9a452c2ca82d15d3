import type { CheckoutEngine } from '../checkout-engine.ts';
import { type RecordCashMovement, recordCashMovement } from './cash-movements.ts';
import type { ShiftContext } from './context.ts';
import { getOpenShiftId } from './open-shift.ts';
import { getOpenShift, type Shift } from './shift-record.ts';
import { type CloseShift, closeShift, type OpenShift, openShift } from './shifts.ts';

export const shiftMethods = {
  shiftCtx(this: CheckoutEngine): ShiftContext {
    return { ...this.localeCtx(), moneyScale: (tenantId) => this.moneyScaleOf(tenantId) };
  },

  getOpenShiftId(this: CheckoutEngine, tenantId: string, registerId: string): string | null {
    return getOpenShiftId(this.db, tenantId, registerId);
  },
  getOpenShift(this: CheckoutEngine, tenantId: string, registerId: string): Shift | null {
    return getOpenShift(this.db, tenantId, registerId);
  },

  openShift(this: CheckoutEngine, params: OpenShift): Shift {
    return openShift(this.shiftCtx(), params);
  },
  recordCashMovement(this: CheckoutEngine, params: RecordCashMovement): void {
    recordCashMovement(this.shiftCtx(), params);
  },
  closeShift(this: CheckoutEngine, params: CloseShift): Shift {
    return closeShift(this.shiftCtx(), params);
  },
};
