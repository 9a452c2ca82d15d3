/*
 * Stores suppliers and hands them out either as the table row or as the camel-case object that
 * callers of the engine get. Creating one checks the session, inserts the row and reads it back,
 * so the result is what was stored. The opening balance stays on the row and is not part of the
 * object.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { assertSameTenant } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { UnknownSupplierError } from './errors.ts';

export interface SupplierRow {
  supplier_id: string;
  tenant_id: string;
  display_name: string;
  phone: string | null;
  active: number;
  created_at: string;
  /** What was owed when the shop's earlier data was taken over, and on which date. */
  opening_balance: string | null;
  opening_balance_date: string | null;
}

export interface Supplier {
  supplierId: string;
  tenantId: string;
  displayName: string;
  phone: string | null;
  active: boolean;
  createdAt: string;
}

const SUPPLIER = 'SELECT * FROM supplier WHERE supplier_id = ?';
const SUPPLIERS_BY_NAME = 'SELECT * FROM supplier WHERE tenant_id = ? ORDER BY display_name';

/**
 * Searches by id alone and compares the tenant afterwards, so a supplier of another tenant is not
 * reported as not found.
 */
export function getSupplierRow(db: Db, supplierId: string, tenantId: string): SupplierRow {
  const row = db.get<SupplierRow>(SUPPLIER, supplierId);
  if (!row) throw new UnknownSupplierError(`supplier ${supplierId} not found`);
  assertSameTenant(row.tenant_id, tenantId, `supplier ${supplierId}`);
  return row;
}

function toSupplier(row: SupplierRow): Supplier {
  return {
    supplierId: row.supplier_id,
    tenantId: row.tenant_id,
    displayName: row.display_name,
    phone: row.phone,
    active: row.active === 1,
    createdAt: row.created_at,
  };
}

/**
 * Inactive suppliers are in the list too; the flag on each tells them apart.
 */
export function listSuppliers(db: Db, tenantId: string): Supplier[] {
  return db.all<SupplierRow>(SUPPLIERS_BY_NAME, tenantId).map(toSupplier);
}

export interface CreateSupplier extends StaffRequest {
  displayName: string;
  phone?: string | null | undefined;
}

interface NewSupplier extends Pick<Supplier, 'supplierId' | 'tenantId' | 'displayName' | 'phone'> {
  /** What the shop owed them when its earlier data was taken over, and on which date. */
  opening?: { balance: string; date: string } | null;
}

const INSERT_SUPPLIER = `INSERT INTO supplier
  (supplier_id, tenant_id, display_name, phone, active, created_at, opening_balance, opening_balance_date)
  VALUES (@supplierId, @tenantId, @displayName, @phone, 1, @createdAt, @balance, @date)`;

/**
 * Checks no session, so that is up to the caller. The opening is taken apart because the statement
 * wants its balance and date as separate parameters; without an opening both are written as null,
 * never one without the other.
 */
export function insertSupplier(db: Db, supplier: NewSupplier, createdAt = new Date().toISOString()): void {
  const { opening, ...profile } = supplier;
  db.run(INSERT_SUPPLIER, { ...profile, createdAt, ...(opening ?? { balance: null, date: null }) });
}

/** Anybody who is signed in may do it. */
export function createSupplier(ctx: EngineContext, params: CreateSupplier): Supplier {
  const { tenantId, displayName, phone = null } = params;
  // Comes before the insert, so a refused session leaves no supplier behind.
  ctx.auth(params.sessionId, tenantId, params.deviceId);
  const supplierId = newId();
  insertSupplier(ctx.db, { supplierId, tenantId, displayName, phone });
  return toSupplier(getSupplierRow(ctx.db, supplierId, tenantId));
}
