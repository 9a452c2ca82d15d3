import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import { adjustCustomerBalance, setCreditCeiling } from './ceiling-and-corrections.ts';
import {
  backfillCustomerSync,
  customerSyncSnapshot,
  enqueueCustomerProfile,
  enqueueLedgerEntry,
  ensureCustomerProfileQueued,
} from './cloud-events.ts';
import { listConsents } from './consent.ts';
import { getCustomerBalanceInternal, listCustomerLedger } from './credit-ledger.ts';
import { createCustomer, getCustomerRow, listCustomers } from './customer-records.ts';
import { groupPricingCustomer, listCustomerGroups, priceGroupOf, setCustomerGroup } from './price-groups.ts';
import { recordRepayment } from './repayments.ts';
import { customerAging, customerStatement, ledgerWithDates } from './statements.ts';
import { createSupplier, getSupplierRow, listSuppliers } from './supplier-records.ts';

export const customerMethods = {
  getCustomerRow: reads(getCustomerRow),
  createCustomer: writes(createCustomer),
  listCustomers: reads(listCustomers),

  getSupplierRow: reads(getSupplierRow),
  createSupplier: writes(createSupplier),
  listSuppliers: reads(listSuppliers),

  getCustomerBalanceInternal: reads(getCustomerBalanceInternal),
  getCustomerBalance(this: CheckoutEngine, tenantId: string, customerId: string): string {
    return getCustomerBalanceInternal(this.db, tenantId, customerId).toString();
  },
  listCustomerLedger: reads(listCustomerLedger),

  setCreditCeiling: writes(setCreditCeiling),
  recordRepayment: writes(recordRepayment),
  adjustCustomerBalance: writes(adjustCustomerBalance),
  ledgerWithDates: reads(ledgerWithDates),
  customerAging: reads(customerAging),
  customerStatement: reads(customerStatement),

  customerSyncSnapshot: reads((db, customerId: string) => customerSyncSnapshot(db, customerId)),
  enqueueCustomerProfile: reads(enqueueCustomerProfile),
  ensureCustomerProfileQueued: reads(ensureCustomerProfileQueued),
  enqueueLedgerEntry: reads(enqueueLedgerEntry),
  backfillCustomerSync: reads(backfillCustomerSync),

  listCustomerGroups: reads(listCustomerGroups),
  setCustomerGroup: writes(setCustomerGroup),
  priceGroupOf: reads(priceGroupOf),
  groupPricingCustomer: reads(groupPricingCustomer),

  listCustomerConsents: reads(listConsents),
};
