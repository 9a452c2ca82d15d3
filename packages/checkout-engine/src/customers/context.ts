import type { EngineContext } from '../context-types.ts';
import type { ContactDecision } from '../privacy/consent.ts';

/**
 * What the take-over of a shop's earlier data is handed. It writes customers and opening balances itself and calls
 * the last three inside its transaction.
 */
export interface DataMigrationContext extends Omit<EngineContext, 'enqueue'> {
  customerCreated(tenantId: string, deviceId: string, customerId: string): void;
  ledgerEntryCreated(tenantId: string, deviceId: string, entryId: string): void;
  phoneConsent(decision: ContactDecision): void;
}
