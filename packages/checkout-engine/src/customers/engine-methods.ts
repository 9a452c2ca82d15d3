/*
 * Gathers the customer and supplier operations into one object of engine methods. Functions that
 * take the engine context, such as creating a customer, are wrapped by `withContext`; those that
 * take only the database, such as the lists, by `withDb`. The rules stay in the wrapped functions.
 */
import type { CheckoutEngine } from '../checkout-engine.ts';
import { withContext, withDb } from '../contexts.ts';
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
  createCustomer: withContext(createCustomer),
  listCustomers: withDb(listCustomers),

  createSupplier: withContext(createSupplier),
  listSuppliers: withDb(listSuppliers),

  // Written out because the internal function gives a `Fixed`, while callers get text such as
  // '-1.95'. It reads `this.db`, so it has to be called on the engine and not as a detached
  // function.
  getCustomerBalance(this: CheckoutEngine, tenantId: string, customerId: string): string {
    return getCustomerBalanceInternal(this.db, tenantId, customerId).toString();
  },
  listCustomerLedger: withDb(listCustomerLedger),

  setCreditCeiling: withContext(setCreditCeiling),
  recordRepayment: withContext(recordRepayment),
  adjustCustomerBalance: withContext(adjustCustomerBalance),
  customerAging: withDb(customerAging),
  customerStatement: withDb(customerStatement),

  backfillCustomerSync: withDb(backfillCustomerSync),

  listCustomerGroups: withDb(listCustomerGroups),
  setCustomerGroup: withContext(setCustomerGroup),

  listCustomerConsents: withDb(listConsents),
};
