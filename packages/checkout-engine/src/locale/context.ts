import type { EngineContext } from '../context-types.ts';

export interface LocaleContext extends EngineContext {
  /** Before every change that may bring another currency: an old scale would misread every amount after it. */
  forgetMoneyScale(tenantId: string): void;
}
