import type { CheckoutEngine } from '../checkout-engine.ts';
import { type CafeSetting, getCafeSetting } from './pack-switch.ts';

export const cafeMethods = {
  getCafeSetting(this: CheckoutEngine, tenantId: string): CafeSetting {
    return getCafeSetting(this.db, tenantId);
  },
};
