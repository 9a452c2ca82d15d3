import type { LocaleContext } from '../locale/context.ts';

/** A time zone that arrived during a shift takes effect between shifts, so opening and closing one reach it. */
export interface ShiftContext extends LocaleContext {
  moneyScale(tenantId: string): number;
}
