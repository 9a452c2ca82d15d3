import { Fixed } from '@kavru/decimal/fixed';
import { isRecord } from '@kavru/domain/json-values';
import { getCafeSetting } from '../cafe/pack-switch.ts';
import { canonicalPrice, isCloudPrice } from '../catalogue/cloud-price.ts';
import type { EngineContext } from '../context-types.ts';
import type { GroupPrices } from '../pricing/line-calculation.ts';
import { isUuid } from '../shared-tills/cloud-ids.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { enqueueCustomerProfile } from './cloud-events.ts';
import { getActiveCustomerRow, getCustomerRow } from './customer-records.ts';
import { CustomerAnonymizedError } from './errors.ts';

/** The group is not on this till, or archived. */
export class UnknownCustomerGroupError extends Error {}
/** Group prices are for retail tickets, and for one person: who pays, owes and earns points is the same customer. */
export class CustomerGroupPricingError extends Error {}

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

type GroupRow = Omit<CustomerGroup, 'active' | 'prices'> & { active: number };

const GROUP_COLUMNS = `group_id AS groupId, name, percent_off AS percentOff, active, version,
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

export function activeGroupRow(db: Db, tenantId: string, groupId: string): ActiveGroupRow | null {
  return db.get<ActiveGroupRow>(ACTIVE_GROUP, groupId.toLowerCase(), tenantId) ?? null;
}

/** Null for a customer without a group, and for one whose group is archived: the till's prices count. */
export function priceGroupForCustomer(db: Db, tenantId: string, customerId: string): PriceGroup | null {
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

export interface SetCustomerGroup {
  tenantId: string;
  deviceId: string;
  sessionId: string;
  customerId: string;
  /** Null takes the customer out of their group. */
  groupId: string | null;
}

const SET_GROUP = 'UPDATE customer SET group_id = ?, group_set_at = ? WHERE customer_id = ?';

export function setCustomerGroup(
  ctx: EngineContext,
  params: SetCustomerGroup,
): { customerId: string; groupId: string | null } {
  const { tenantId, deviceId, customerId } = params;
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  ctx.requirePermission(staffId, 'customer.group', 'put a customer in a customer group');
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
    ctx.db.run(SET_GROUP, groupId, new Date().toISOString(), customerId);
    ctx.audit({
      tenantId,
      deviceId,
      staffId,
      action: 'customer.group_set',
      subjectType: 'customer',
      subjectId: customerId,
      detail: { from: customer.group_id, to: groupId },
    });
    enqueueCustomerProfile(ctx.db, tenantId, deviceId, customerId);
  });
  return { customerId, groupId };
}

// From the cloud, with the catalogue

const MAX_GROUP_PRICES = 5000;
const MAX_GROUP_NAME_LENGTH = 80;
const MAX_PRODUCT_ID_LENGTH = 64;
const PERCENTAGE = /^[0-9]{1,2}(?:\.[0-9]{1,2})?$/;

interface CloudGroup {
  groupId: string;
  version: number;
  status: 'active' | 'archived';
  name: string;
  percentOff: string | null;
  prices: GroupPrice[];
  updatedBy?: unknown;
  updatedAt?: unknown;
}

/** What is wrong with a group as the cloud sent it; null when nothing is. */
export function invalidCloudGroup(group: unknown): string | null {
  if (!isRecord(group)) return 'not an object';
  const { groupId, version, status, name, percentOff, prices } = group;
  if (!isUuid(groupId)) return 'groupId';
  if (!Number.isInteger(version) || Number(version) < 1) return 'version';
  if (status !== 'active' && status !== 'archived') return 'status';
  if (typeof name !== 'string' || name.trim() === '' || name.length > MAX_GROUP_NAME_LENGTH) return 'name';
  if (percentOff !== null && !isPercentage(percentOff)) return 'percentOff';
  if (!isPriceList(prices)) return 'prices';
  const products = new Set(prices.map((price) => price.productId));
  return products.size < prices.length ? 'prices (duplicate product)' : null;
}

function isPercentage(value: unknown): boolean {
  return typeof value === 'string' && PERCENTAGE.test(value) && Number(value) !== 0;
}

function isPriceList(prices: unknown): prices is GroupPrice[] {
  return Array.isArray(prices) && prices.length <= MAX_GROUP_PRICES && prices.every(isGroupPrice);
}

function isGroupPrice(price: unknown): price is GroupPrice {
  if (!isRecord(price)) return false;
  const { productId, unitPrice } = price;
  return (
    typeof productId === 'string' &&
    productId !== '' &&
    productId.length <= MAX_PRODUCT_ID_LENGTH &&
    isCloudPrice(unitPrice)
  );
}

const STORED_GROUP = `SELECT tenant_id AS tenantId, ${GROUP_COLUMNS} FROM customer_group WHERE group_id = ?`;
const SAVE_GROUP = `INSERT INTO customer_group
  (group_id, tenant_id, name, percent_off, active, version, updated_by, updated_at, received_at)
  VALUES (@groupId, @tenantId, @name, @percentOff, @active, @version, @updatedBy, @updatedAt, @now)
  ON CONFLICT (group_id) DO UPDATE SET name = excluded.name, percent_off = excluded.percent_off,
    active = excluded.active, version = excluded.version, updated_by = excluded.updated_by,
    updated_at = excluded.updated_at, received_at = excluded.received_at`;
const DELETE_PRICES = 'DELETE FROM customer_group_price WHERE group_id = ?';
const INSERT_PRICE = 'INSERT INTO customer_group_price (group_id, product_id, unit_price) VALUES (?, ?, ?)';

/**
 * Takes over the groups of a catalogue page, and gives how many were new here. A malformed one refuses the whole
 * page: half a price list must not stay.
 */
export function applyCustomerGroupsInTx(
  db: Db,
  tenantId: string,
  deviceId: string,
  groups: readonly unknown[],
  audit: EngineContext['audit'],
): number {
  let applied = 0;
  for (const received of groups) {
    const reason = invalidCloudGroup(received);
    if (reason !== null) {
      const groupId = isRecord(received) ? received.groupId : undefined;
      throw new RangeError(`malformed customer group ${JSON.stringify(groupId)} (${reason})`);
    }
    if (applyGroup(db, { tenantId, deviceId }, received as CloudGroup, audit)) applied += 1;
  }
  return applied;
}

function applyGroup(
  db: Db,
  { tenantId, deviceId }: { tenantId: string; deviceId: string },
  group: CloudGroup,
  audit: EngineContext['audit'],
): boolean {
  const groupId = group.groupId.toLowerCase();
  const stored = db.get<GroupRow & { tenantId: string }>(STORED_GROUP, groupId);
  if (stored && stored.tenantId !== tenantId) {
    throw new RangeError(`customer group ${groupId} belongs to a different tenant`);
  }
  if (stored && stored.version >= group.version) return false;

  const now = new Date().toISOString();
  const name = group.name.trim();
  const percentOff = group.percentOff === null ? null : Fixed.fromString(group.percentOff, 2).toString();
  const updatedBy = typeof group.updatedBy === 'string' ? group.updatedBy : 'cloud';
  const updatedAt = typeof group.updatedAt === 'string' ? group.updatedAt : now;
  const active = group.status === 'active' ? 1 : 0;
  const { version, status } = group;
  db.run(SAVE_GROUP, { groupId, tenantId, name, percentOff, active, version, updatedBy, updatedAt, now });
  db.run(DELETE_PRICES, groupId);
  const scale = moneyScaleIn(db, tenantId);
  for (const { productId, unitPrice } of group.prices) {
    db.run(INSERT_PRICE, groupId, productId, canonicalPrice(unitPrice, scale));
  }
  audit({
    tenantId,
    deviceId,
    staffId: null,
    action: 'customer_group.central_received',
    subjectType: 'customer_group',
    subjectId: groupId,
    detail: {
      version,
      status,
      previous: stored
        ? {
            name: stored.name,
            percentOff: stored.percentOff,
            active: stored.active === 1,
            version: stored.version,
          }
        : null,
      name,
      percentOff,
      prices: group.prices.length,
      by: updatedBy,
    },
  });
  return true;
}
