import type { EngineContext } from '../context-types.ts';
import type { Device } from '../devices/identity.ts';
import type { PeriodMargin } from '../reports/period-margin.ts';

/** What the operations on expenses and money accounts are handed. */
export interface ExpensesContext extends EngineContext {
  /** Refuses an unknown, foreign or revoked device. */
  device(deviceId: string, tenantId: string): Device;
  openShiftId(tenantId: string, registerId: string): string | null;
  /** Today, where the shop is. */
  businessDate(tenantId: string): string;
  /** What the business dates `from` to `to`, both included, earned before expenses. */
  periodMargin(tenantId: string, from: string, to: string): PeriodMargin;
}
