import type { EngineContext } from '../context-types.ts';

export interface PricingContext extends EngineContext {
  moneyScale(tenantId: string): number;
}
