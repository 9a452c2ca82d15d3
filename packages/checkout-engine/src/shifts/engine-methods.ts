import type { CheckoutEngine } from '../checkout-engine.ts';
import { type RecordCashMovement, recordCashMovement } from './cash-movements.ts';
import { getOpenShiftId } from './open-shift.ts';
import { getOpenShift, type Shift } from './shift-record.ts';
import { type CloseShift, closeShift, type OpenShift, openShift } from './shifts.ts';

export const shiftMethods = {
  getOpenShiftId(this: CheckoutEngine, tenantId: string, registerId: string): string | null {
    return getOpenShiftId(this.db, tenantId, registerId);
  },
  getOpenShift(this: CheckoutEngine, tenantId: string, registerId: string): Shift | null {
    return getOpenShift(this.db, tenantId, registerId);
  },

  openShift(this: CheckoutEngine, params: OpenShift): Shift {
    return openShift(this.localeCtx(), params);
  },
  recordCashMovement(this: CheckoutEngine, params: RecordCashMovement): void {
    recordCashMovement(this.localeCtx(), params);
  },
  closeShift(this: CheckoutEngine, params: CloseShift): Shift {
    return closeShift(this.localeCtx(), params);
  },
};
