import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import { adjustCustomerBalance, setCreditCeiling } from './ceiling-and-corrections.ts';
import { backfillCustomerSync } from './cloud-events.ts';
import { listConsents } from './consent.ts';
import { getCustomerBalanceInternal, listCustomerLedger } from './credit-ledger.ts';
import { createCustomer, listCustomers } from './customer-records.ts';
import { listCustomerGroups, setCustomerGroup } from './price-groups.ts';
import { recordRepayment } from './repayments.ts';
import { customerAging, customerStatement } from './statements.ts';
import { createSupplier, listSuppliers } from './supplier-records.ts';

export const customerMethods = {
  createCustomer: writes(createCustomer),
  listCustomers: reads(listCustomers),

  createSupplier: writes(createSupplier),
  listSuppliers: reads(listSuppliers),

  getCustomerBalance(this: CheckoutEngine, tenantId: string, customerId: string): string {
    return getCustomerBalanceInternal(this.db, tenantId, customerId).toString();
  },
  listCustomerLedger: reads(listCustomerLedger),

  setCreditCeiling: writes(setCreditCeiling),
  recordRepayment: writes(recordRepayment),
  adjustCustomerBalance: writes(adjustCustomerBalance),
  customerAging: reads(customerAging),
  customerStatement: reads(customerStatement),

  backfillCustomerSync: reads(backfillCustomerSync),

  listCustomerGroups: reads(listCustomerGroups),
  setCustomerGroup: writes(setCustomerGroup),

  listCustomerConsents: reads(listConsents),
};
