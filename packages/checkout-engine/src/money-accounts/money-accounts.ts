import type { Fixed } from '@kavru/decimal/fixed';
import type { EngineContext } from '../context-types.ts';

export class MoneyAccountNotFoundError extends Error {}

/** Cash that went from an account of the back office into the drawer, or back. */
export interface DrawerLink {
  tenantId: string;
  accountId: string;
  kind: 'paid_in' | 'cash_drop';
  amount: Fixed;
  note: string | null;
  staffId: string;
  cashMovementId: string;
  at: string;
}

/** The shop keeps no money accounts yet, so none can be named. */
export function linkDrawerMovement(_ctx: Pick<EngineContext, 'db'>, { accountId }: DrawerLink): void {
  throw new MoneyAccountNotFoundError(`money account ${accountId} not found`);
}
