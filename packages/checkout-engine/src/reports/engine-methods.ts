import type { CheckoutEngine } from '../checkout-engine.ts';
import {
  type MobileMoneyMovement,
  type MobileMoneyRange,
  mobileMoneyPayments,
} from './mobile-money-payments.ts';

export const reportMethods = {
  mobileMoneyPayments(
    this: CheckoutEngine,
    tenantId: string,
    range: MobileMoneyRange,
  ): MobileMoneyMovement[] {
    const { timeZone } = this.getLocaleSettings(tenantId);
    return mobileMoneyPayments(this.db, tenantId, { ...range, timeZone, scale: this.moneyScaleOf(tenantId) });
  },
};
