import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { TEST_PIN, type TestStaff } from './shop.ts';

/** What a manager types at a cashier's till. A code works once, so every request takes a new one. */
export interface ManagerAtTill {
  staffId: string;
  pin: string;
  totpCode: string;
}

/** Gives the account a second factor, as every manager has one, and a function that signs for them. */
export function enrolledManager(engine: CheckoutEngine, manager: TestStaff): () => ManagerAtTill {
  const { backupCodes } = engine.enrollMfa(manager);
  return () => {
    const totpCode = backupCodes.pop();
    if (totpCode === undefined) throw new Error('all backup codes of the test manager are used');
    return { staffId: manager.staffId, pin: TEST_PIN, totpCode };
  };
}
