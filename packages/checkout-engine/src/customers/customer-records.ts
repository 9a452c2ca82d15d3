import { newId } from '@kavru/domain/ids-and-hashes';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { assertSameTenant } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { enqueueCustomerProfile } from './cloud-events.ts';
import { recordInitialConsent, requireConsentFor } from './consent.ts';
import { balanceOfMilli } from './credit-ledger.ts';
import { CustomerInactiveError, UnknownCustomerError } from './errors.ts';

export interface CustomerRow {
  customer_id: string;
  tenant_id: string;
  display_name: string;
  phone: string | null;
  /** Null: the customer may not buy on credit. */
  credit_ceiling: string | null;
  active: number;
  created_at: string;
  anonymized_at: string | null;
  /** When the cloud took the profile that was last applied here. */
  dir_snapshot_at: string | null;
  group_id: string | null;
  group_set_at: string | null;
}

const CUSTOMER = 'SELECT * FROM customer WHERE customer_id = ?';

/** The stored row of that id, whatever its tenant. */
export function findCustomerRow(db: Db, customerId: string): CustomerRow | undefined {
  return db.get<CustomerRow>(CUSTOMER, customerId);
}

/** The tenant's customer, also one who is inactive or anonymised. */
export function getCustomerRow(db: Db, customerId: string, tenantId: string): CustomerRow {
  const row = findCustomerRow(db, customerId);
  if (!row) throw new UnknownCustomerError(`customer ${customerId} not found`);
  assertSameTenant(row.tenant_id, tenantId, `customer ${customerId}`);
  return row;
}

/** A customer who may still buy. */
export function getActiveCustomerRow(db: Db, customerId: string, tenantId: string): CustomerRow {
  const row = getCustomerRow(db, customerId, tenantId);
  if (row.active !== 1) throw new CustomerInactiveError(`customer ${customerId} is not active`);
  return row;
}

export interface Customer {
  customerId: string;
  tenantId: string;
  displayName: string;
  phone: string | null;
  creditCeiling: string | null;
  active: boolean;
  createdAt: string;
  anonymizedAt: string | null;
}

export interface ListedCustomer extends Customer {
  groupId?: string;
  /** What the customer owes; negative is money held for them. */
  balance: string;
}

function toCustomer(row: CustomerRow): Customer {
  return {
    customerId: row.customer_id,
    tenantId: row.tenant_id,
    displayName: row.display_name,
    phone: row.phone,
    creditCeiling: row.credit_ceiling,
    active: row.active === 1,
    createdAt: row.created_at,
    anonymizedAt: row.anonymized_at,
  };
}

const CUSTOMERS_BY_NAME = `SELECT c.*, coalesce((SELECT b.owed_milli FROM customer_balance b
    WHERE b.tenant_id = c.tenant_id AND b.customer_id = c.customer_id), 0) AS owed_milli
  FROM customer c WHERE tenant_id = ? ORDER BY display_name`;

export function listCustomers(db: Db, tenantId: string): ListedCustomer[] {
  const scale = moneyScaleIn(db, tenantId);
  return db.all<CustomerRow & { owed_milli: number }>(CUSTOMERS_BY_NAME, tenantId).map((row) => ({
    balance: balanceOfMilli(row.owed_milli, scale).toString(),
    ...(row.group_id !== null && { groupId: row.group_id }),
    ...toCustomer(row),
  }));
}

interface NewCustomer extends Omit<Customer, 'active' | 'anonymizedAt'> {
  active: 0 | 1;
  /** This and the next two are known of customers whom the cloud's directory brings. */
  snapshotAt: string | null;
  groupId: string | null;
  groupSetAt: string | null;
}

const INSERT_CUSTOMER = `INSERT INTO customer
  (customer_id, tenant_id, display_name, phone, credit_ceiling, active, created_at, dir_snapshot_at,
   group_id, group_set_at)
  VALUES
  (@customerId, @tenantId, @displayName, @phone, @creditCeiling, @active, @createdAt, @snapshotAt,
   @groupId, @groupSetAt)`;

export function insertCustomer(db: Db, customer: NewCustomer): void {
  db.run(INSERT_CUSTOMER, { ...customer });
}

/** Makes a customer of this till and gives their id. Who has a phone number has agreed that it is kept. */
export function addCustomerInTx(
  db: Db,
  { tenantId, deviceId, staffId, at }: Author & { at: string },
  profile: Pick<Customer, 'displayName' | 'phone' | 'creditCeiling'>,
): string {
  const customerId = newId();
  insertCustomer(db, {
    customerId,
    tenantId,
    ...profile,
    active: 1,
    createdAt: at,
    snapshotAt: null,
    groupId: null,
    groupSetAt: null,
  });
  if (profile.phone !== null) recordInitialConsent(db, { tenantId, customerId, staffId, at });
  enqueueCustomerProfile(db, tenantId, deviceId, customerId);
  return customerId;
}

export interface CreateCustomer extends StaffRequest {
  displayName: string;
  phone?: string | null | undefined;
  /** The customer agrees to be called; without it no phone number is kept. */
  contactConsent?: boolean | undefined;
}

/** Anybody who is signed in may do it: a new customer has no credit yet. */
export function createCustomer(ctx: EngineContext, params: CreateCustomer): Customer {
  const { tenantId, deviceId, displayName } = params;
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  const phone = params.phone?.trim() || null;
  requireConsentFor(phone, params.contactConsent);
  const author = { tenantId, deviceId, staffId, at: new Date().toISOString() };

  return withTransaction(ctx.db, () => {
    const customerId = addCustomerInTx(ctx.db, author, { displayName, phone, creditCeiling: null });
    return toCustomer(getCustomerRow(ctx.db, customerId, tenantId));
  });
}
