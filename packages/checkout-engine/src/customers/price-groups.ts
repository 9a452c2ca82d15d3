import { getCafeSetting } from '../cafe/pack-switch.ts';
import { instantOfChange } from '../change-instants.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { PermissionDeniedError } from '../errors.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { enqueueCustomerProfile } from './cloud-events.ts';
import { getActiveCustomerRow, getCustomerRow } from './customer-records.ts';
import { CustomerAnonymizedError } from './errors.ts';

/** The group is not on this till, or archived. */
export class UnknownCustomerGroupError extends Error {}
/** Group prices are for retail tickets, and for one person: who pays, owes and earns points is the same customer. */
export class CustomerGroupPricingError extends Error {}

export interface GroupPrices {
  /** Unit prices of the group's own, by product id. */
  prices: ReadonlyMap<string, string>;
  percentOff: string | null;
}

export interface GroupPrice {
  productId: string;
  unitPrice: string;
}

/** A price tier that the owner manages on the dashboard; the till only reads it. */
export interface CustomerGroup {
  groupId: string;
  name: string;
  /** Off the till's price, for products without a price of their own in the group. */
  percentOff: string | null;
  prices: GroupPrice[];
  active: boolean;
  version: number;
  updatedBy: string;
  updatedAt: string;
}

/** What prices a ticket of one customer. */
export interface PriceGroup extends GroupPrices {
  groupId: string;
  name: string;
  customerId: string;
}

export type GroupRow = Omit<CustomerGroup, 'active' | 'prices'> & { active: number };

export const GROUP_COLUMNS = `group_id AS groupId, name, percent_off AS percentOff, active, version,
  updated_by AS updatedBy, updated_at AS updatedAt`;
const GROUPS_BY_NAME = `SELECT ${GROUP_COLUMNS} FROM customer_group
  WHERE tenant_id = ? AND (active = 1 OR ?) ORDER BY name COLLATE NOCASE, group_id`;
const PRICES_OF_GROUP = `SELECT product_id AS productId, unit_price AS unitPrice FROM customer_group_price
  WHERE group_id = ? ORDER BY product_id`;
const ACTIVE_GROUP =
  'SELECT group_id, name, percent_off FROM customer_group WHERE group_id = ? AND tenant_id = ? AND active = 1';

function pricesOf(db: Db, groupId: string): GroupPrice[] {
  return db.all<GroupPrice>(PRICES_OF_GROUP, groupId);
}

export function listCustomerGroups(
  db: Db,
  tenantId: string,
  opts: { includeArchived?: boolean } = {},
): CustomerGroup[] {
  return db
    .all<GroupRow>(GROUPS_BY_NAME, tenantId, opts.includeArchived === true ? 1 : 0)
    .map((row) => ({ ...row, prices: pricesOf(db, row.groupId), active: row.active === 1 }));
}

interface ActiveGroupRow {
  group_id: string;
  name: string;
  percent_off: string | null;
}

function activeGroupRow(db: Db, tenantId: string, groupId: string): ActiveGroupRow | null {
  return db.get<ActiveGroupRow>(ACTIVE_GROUP, groupId.toLowerCase(), tenantId) ?? null;
}

/** Null for a customer without a group, and for one whose group is archived: the till's prices count. */
function priceGroupForCustomer(db: Db, tenantId: string, customerId: string): PriceGroup | null {
  const { group_id: groupId } = getCustomerRow(db, customerId, tenantId);
  const group = groupId === null ? null : activeGroupRow(db, tenantId, groupId);
  if (!group) return null;
  return {
    groupId: group.group_id,
    name: group.name,
    percentOff: group.percent_off,
    prices: new Map(pricesOf(db, group.group_id).map((price) => [price.productId, price.unitPrice])),
    customerId,
  };
}

/** The group that prices a ticket now. Refuses a customer who is unknown or not active. */
export function priceGroupOf(
  db: Db,
  tenantId: string,
  customerId: string | null | undefined,
): PriceGroup | null {
  if (!customerId) return null;
  getActiveCustomerRow(db, customerId, tenantId);
  return priceGroupForCustomer(db, tenantId, customerId);
}

/** The customer's group with its prices, which not everybody may give. Only a quote can come without a person. */
export function ticketPriceGroup(
  ctx: Pick<EngineContext, 'db' | 'requirePermission'>,
  tenantId: string,
  customerId: string | null | undefined,
  staffId: string | null | undefined,
): PriceGroup | null {
  const group = priceGroupOf(ctx.db, tenantId, customerId);
  if (!group) return null;
  if (!staffId) {
    throw new PermissionDeniedError(
      "a quote at a customer group's prices needs the asking staff member (staffId)",
    );
  }
  ctx.requirePermission(staffId, 'customer.group_pricing', "apply a customer group's prices");
  return group;
}

const ACTIVE_CUSTOMER = 'SELECT 1 FROM customer WHERE customer_id = ? AND tenant_id = ? AND active = 1';

/**
 * Whose group prices a quote document or a parked basket. Café sales never have group prices. It refuses nobody:
 * an archived or unknown customer simply pays the ordinary prices.
 */
export function groupPricingCustomer(
  db: Db,
  tenantId: string,
  customerId: string | null | undefined,
): string | null {
  if (!customerId || getCafeSetting(db, tenantId).enabled) return null;
  return db.get(ACTIVE_CUSTOMER, customerId, tenantId) ? customerId : null;
}

// Membership

export interface SetCustomerGroup extends StaffRequest {
  customerId: string;
  /** Null takes the customer out of their group. */
  groupId: string | null;
}

export const SET_GROUP = 'UPDATE customer SET group_id = ?, group_set_at = ? WHERE customer_id = ?';

export function setCustomerGroup(
  ctx: EngineContext,
  params: SetCustomerGroup,
): { customerId: string; groupId: string | null } {
  const { tenantId, deviceId, customerId } = params;
  const author = permittedAuthor(ctx, params, 'customer.group', 'put a customer in a customer group');
  const customer = getCustomerRow(ctx.db, customerId, tenantId);
  if (customer.anonymized_at !== null) {
    throw new CustomerAnonymizedError(`customer ${customerId} was anonymized`);
  }
  const groupId = params.groupId ? params.groupId.toLowerCase() : null;
  if (groupId !== null && !activeGroupRow(ctx.db, tenantId, groupId)) {
    throw new UnknownCustomerGroupError(`customer group ${params.groupId} is not on this till (or archived)`);
  }
  if (groupId === customer.group_id) return { customerId, groupId };

  withTransaction(ctx.db, () => {
    ctx.db.run(SET_GROUP, groupId, instantOfChange(customer.group_set_at), customerId);
    ctx.audit({
      ...author,
      action: 'customer.group_set',
      subjectType: 'customer',
      subjectId: customerId,
      detail: { from: customer.group_id, to: groupId },
    });
    enqueueCustomerProfile(ctx.db, tenantId, deviceId, customerId);
  });
  return { customerId, groupId };
}
