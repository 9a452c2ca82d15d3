import type { Fixed } from '@kavru/decimal/fixed';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { recordInitialConsent } from '../privacy/consent.ts';
import {
  type AdjustCustomerBalance,
  adjustCustomerBalance,
  type SetCreditCeiling,
  setCreditCeiling,
} from './ceiling-and-corrections.ts';
import {
  backfillCustomerSync,
  type CustomerBackfill,
  type CustomerSnapshot,
  customerSyncSnapshot,
  enqueueCustomerProfile,
  enqueueLedgerEntry,
  ensureCustomerProfileQueued,
} from './cloud-events.ts';
import type { DataMigrationContext } from './context.ts';
import { getCustomerBalanceInternal, type LedgerEntry, listCustomerLedger } from './credit-ledger.ts';
import {
  type CreateCustomer,
  type Customer,
  type CustomerRow,
  createCustomer,
  getCustomerRow,
  type ListedCustomer,
  listCustomers,
} from './customer-records.ts';
import {
  type CustomerGroup,
  groupPricingCustomer,
  listCustomerGroups,
  type PriceGroup,
  priceGroupOf,
  type SetCustomerGroup,
  setCustomerGroup,
} from './price-groups.ts';
import { type RecordRepayment, recordRepayment } from './repayments.ts';
import {
  type CustomerAging,
  type CustomerStatement,
  customerAging,
  customerStatement,
  type DatedEntry,
  ledgerWithDates,
} from './statements.ts';
import {
  type CreateSupplier,
  createSupplier,
  getSupplierRow,
  listSuppliers,
  type Supplier,
  type SupplierRow,
} from './supplier-records.ts';

export const customerMethods = {
  dataMigrationCtx(this: CheckoutEngine): DataMigrationContext {
    const { db, auth, requirePermission, audit } = engineContext(this);
    return {
      db,
      auth,
      requirePermission,
      audit,
      customerCreated: (tenantId, deviceId, customerId) =>
        enqueueCustomerProfile(db, tenantId, deviceId, customerId),
      ledgerEntryCreated: (tenantId, deviceId, entryId) =>
        enqueueLedgerEntry(db, tenantId, deviceId, entryId),
      phoneConsent: (decision) => recordInitialConsent({ db }, decision),
    };
  },

  getCustomerRow(this: CheckoutEngine, customerId: string, tenantId: string): CustomerRow {
    return getCustomerRow(this.db, customerId, tenantId);
  },
  createCustomer(this: CheckoutEngine, params: CreateCustomer): Customer {
    return createCustomer(engineContext(this), params);
  },
  listCustomers(this: CheckoutEngine, tenantId: string): ListedCustomer[] {
    return listCustomers(this.db, tenantId);
  },

  getSupplierRow(this: CheckoutEngine, supplierId: string, tenantId: string): SupplierRow {
    return getSupplierRow(this.db, supplierId, tenantId);
  },
  createSupplier(this: CheckoutEngine, params: CreateSupplier): Supplier {
    return createSupplier(engineContext(this), params);
  },
  listSuppliers(this: CheckoutEngine, tenantId: string): Supplier[] {
    return listSuppliers(this.db, tenantId);
  },

  getCustomerBalanceInternal(this: CheckoutEngine, tenantId: string, customerId: string): Fixed {
    return getCustomerBalanceInternal(this.db, tenantId, customerId);
  },
  getCustomerBalance(this: CheckoutEngine, tenantId: string, customerId: string): string {
    return getCustomerBalanceInternal(this.db, tenantId, customerId).toString();
  },
  listCustomerLedger(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
    limit?: number,
  ): LedgerEntry[] {
    return listCustomerLedger(this.db, tenantId, customerId, limit);
  },

  setCreditCeiling(this: CheckoutEngine, params: SetCreditCeiling): void {
    setCreditCeiling(engineContext(this), params);
  },
  recordRepayment(this: CheckoutEngine, params: RecordRepayment): LedgerEntry {
    return recordRepayment(engineContext(this), params);
  },
  adjustCustomerBalance(this: CheckoutEngine, params: AdjustCustomerBalance): LedgerEntry {
    return adjustCustomerBalance(engineContext(this), params);
  },
  ledgerWithDates(this: CheckoutEngine, tenantId: string, customerId: string): DatedEntry[] {
    return ledgerWithDates(this.db, tenantId, customerId);
  },
  customerAging(this: CheckoutEngine, tenantId: string, customerId: string, asOf: string): CustomerAging {
    return customerAging(this.db, tenantId, customerId, asOf);
  },
  customerStatement(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string,
    period: { from: string; to: string },
  ): CustomerStatement {
    return customerStatement(this.db, tenantId, customerId, period);
  },

  customerSyncSnapshot(this: CheckoutEngine, customerId: string): CustomerSnapshot {
    return customerSyncSnapshot(this.db, customerId);
  },
  enqueueCustomerProfile(this: CheckoutEngine, tenantId: string, deviceId: string, customerId: string): void {
    enqueueCustomerProfile(this.db, tenantId, deviceId, customerId);
  },
  ensureCustomerProfileQueued(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    customerId: string,
  ): void {
    ensureCustomerProfileQueued(this.db, tenantId, deviceId, customerId);
  },
  enqueueLedgerEntry(this: CheckoutEngine, tenantId: string, deviceId: string, entryId: string): void {
    enqueueLedgerEntry(this.db, tenantId, deviceId, entryId);
  },
  backfillCustomerSync(this: CheckoutEngine, tenantId: string, deviceId: string): CustomerBackfill {
    return backfillCustomerSync(this.db, tenantId, deviceId);
  },

  listCustomerGroups(
    this: CheckoutEngine,
    tenantId: string,
    opts?: { includeArchived?: boolean },
  ): CustomerGroup[] {
    return listCustomerGroups(this.db, tenantId, opts);
  },
  setCustomerGroup(
    this: CheckoutEngine,
    params: SetCustomerGroup,
  ): { customerId: string; groupId: string | null } {
    return setCustomerGroup(engineContext(this), params);
  },
  priceGroupOf(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string | null | undefined,
  ): PriceGroup | null {
    return priceGroupOf(this.db, tenantId, customerId);
  },
  groupPricingCustomer(
    this: CheckoutEngine,
    tenantId: string,
    customerId: string | null | undefined,
  ): string | null {
    return groupPricingCustomer(this.db, tenantId, customerId);
  },
};
