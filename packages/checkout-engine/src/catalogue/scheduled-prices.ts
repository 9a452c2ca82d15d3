import { isFilledText, isWholeNumber, membersOf } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import { isSameOutlet } from '@kavru/domain/outlet-ids';
import { instantOfLocalDateTime, isLocalDateTime } from '@kavru/domain/time/local-time';
import { insertAuditEvent } from '../audit-log.ts';
import { assertSameTenant } from '../input-rules.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import type { Db } from '../store/db.ts';
import { canonicalPrice, isOptionalText, type PricedTill, pricedTill } from './cloud/cloud-price.ts';

// Price changes that the owner planned for a local date and time. They take effect with or without the cloud.

const STATUSES = ['scheduled', 'cancelled', 'applied'] as const;
/**
 * "applied" means that the cloud has since sent the product, or the outlet's override, with the new price:
 * the change itself no longer counts.
 */
type ScheduleStatus = (typeof STATUSES)[number];

// Reading

/** The changes of one product that are in force. */
export interface DuePrices {
  base?: string;
  /** Null brings the outlet back to the base price. */
  outlet?: { unitPrice: string | null };
}

interface PendingRow {
  schedule_id: string;
  product_id: string;
  outlet_id: string | null;
  unit_price: string | null;
  effective_local: string;
  version: number;
}

const PENDING = `SELECT schedule_id, product_id, outlet_id, unit_price, effective_local, version
  FROM scheduled_price WHERE tenant_id = ? AND status = 'scheduled'`;
const PENDING_OF_PRODUCT = `${PENDING} AND product_id = ?`;

/** The price changes in force at `at`, in milliseconds, by product id: of all products, or of one. */
export function dueScheduledPrices(
  db: Db,
  tenantId: string,
  at: number,
  productId?: string,
): Map<string, DuePrices> {
  const prices = new Map<string, DuePrices>();
  // Of several changes of one price the last one holds.
  for (const change of dueChanges(db, tenantId, at, productId)) {
    const ofProduct = prices.get(change.product_id) ?? {};
    if (change.outlet_id !== null) ofProduct.outlet = { unitPrice: change.unit_price };
    else if (change.unit_price !== null) ofProduct.base = change.unit_price;
    prices.set(change.product_id, ofProduct);
  }
  return prices;
}

/** As long as the plan stays as it is, another count means other prices. */
export function countDueChanges(db: Db, tenantId: string, at: number): number {
  return dueChanges(db, tenantId, at).length;
}

/** The earliest first. */
function dueChanges(db: Db, tenantId: string, at: number, productId?: string): PendingRow[] {
  const pending =
    productId === undefined
      ? db.all<PendingRow>(PENDING, tenantId)
      : db.all<PendingRow>(PENDING_OF_PRODUCT, tenantId, productId);
  if (pending.length === 0) return pending;

  const { timeZone } = getLocaleSettings(db, tenantId);
  return pending
    .map((change) => ({ ...change, effectiveAt: instantOfLocalDateTime(timeZone, change.effective_local) }))
    .filter((change) => change.effectiveAt <= at)
    .sort((a, b) => a.effectiveAt - b.effectiveAt || a.version - b.version);
}

const MARK_APPLIED = "UPDATE scheduled_price SET status = 'applied' WHERE schedule_id = ?";

/**
 * Whoever sets a product's base price at the till means it to hold from now on. A planned price that is in force would
 * hide it until the cloud is heard again, so it ends. Inside the caller's transaction.
 */
export function endDueBasePrices(db: Db, tenantId: string, productId: string): void {
  for (const change of dueChanges(db, tenantId, Date.now(), productId)) {
    if (change.outlet_id === null) db.run(MARK_APPLIED, change.schedule_id);
  }
}

export interface ScheduledPrice {
  scheduleId: string;
  productId: string;
  /** Null for a change of the base price. */
  outletId: string | null;
  unitPrice: string | null;
  effectiveLocal: string;
  effectiveAt: string;
  status: ScheduleStatus;
  inForce: boolean;
  version: number;
  createdBy: string;
  createdAt: string;
}

const SELECT_SCHEDULES = `SELECT schedule_id AS scheduleId, product_id AS productId, outlet_id AS outletId,
    unit_price AS unitPrice, effective_local AS effectiveLocal, status, version,
    created_by AS createdBy, created_at AS createdAt
  FROM scheduled_price WHERE tenant_id = @tenantId AND (@productId IS NULL OR product_id = @productId)`;
const IN_ORDER = 'ORDER BY effective_local, version';
const LIST_PENDING = `${SELECT_SCHEDULES} AND status = 'scheduled' ${IN_ORDER}`;
const LIST_ALL = `${SELECT_SCHEDULES} ${IN_ORDER}`;

/** The planned changes, soonest first; with their history, also those cancelled or since applied. */
export function listScheduledPrices(
  db: Db,
  tenantId: string,
  opts: { includeHistory?: boolean | undefined; productId?: string | undefined } = {},
): ScheduledPrice[] {
  const { timeZone } = getLocaleSettings(db, tenantId);
  const now = Date.now();
  return db
    .all<Omit<ScheduledPrice, 'effectiveAt' | 'inForce'>>(opts.includeHistory ? LIST_ALL : LIST_PENDING, {
      tenantId,
      productId: opts.productId ?? null,
    })
    .map(({ scheduleId, productId, outletId, unitPrice, effectiveLocal, status, ...rest }) => {
      const effectiveAt = instantOfLocalDateTime(timeZone, effectiveLocal);
      return {
        scheduleId,
        productId,
        outletId,
        unitPrice,
        effectiveLocal,
        effectiveAt: new Date(effectiveAt).toISOString(),
        status,
        inForce: status === 'scheduled' && effectiveAt <= now,
        ...rest,
      };
    });
}

// Receiving

/** A planned change as the cloud sends it. */
export interface CloudScheduledPrice {
  scheduleId: string;
  productId: string;
  outletId: string | null;
  unitPrice: string | null;
  effectiveLocal: string;
  status: ScheduleStatus;
  version: number;
  createdBy?: string | null;
  createdAt?: string | null;
}

const MAX_SCHEDULE_ID_LENGTH = 64;

/**
 * Stores what the cloud planned for all outlets or for this one, and gives how many were new or newer.
 * One malformed entry refuses them all.
 */
export function applyScheduledPricesInTx(
  db: Db,
  tenantId: string,
  deviceId: string,
  schedules: readonly unknown[],
): number {
  const till = pricedTill(db, tenantId, deviceId);
  let stored = 0;
  for (const entry of schedules) {
    assertScheduledPrice(entry);
    if (entry.outletId !== null && !isSameOutlet(entry.outletId, till.outletId)) continue;
    if (storeScheduleInTx(db, till, entry)) stored += 1;
  }
  return stored;
}

function assertScheduledPrice(entry: unknown): asserts entry is CloudScheduledPrice {
  const state = membersOf(entry);
  const { scheduleId, productId, outletId, unitPrice } = state;
  const wellFormed =
    isFilledText(scheduleId) &&
    scheduleId.length <= MAX_SCHEDULE_ID_LENGTH &&
    isFilledText(productId) &&
    (outletId === null || typeof outletId === 'string') &&
    // Without a price the outlet goes back to the base price, which itself always has one.
    (isPlainAmount(unitPrice) || (unitPrice === null && outletId !== null)) &&
    isLocalDateTime(state.effectiveLocal) &&
    STATUSES.some((status) => status === state.status) &&
    isWholeNumber(state.version, 1, Number.MAX_SAFE_INTEGER) &&
    isOptionalText(state.createdBy) &&
    isOptionalText(state.createdAt);
  if (!wellFormed) throw new RangeError(`malformed scheduled price ${JSON.stringify(scheduleId)}`);
}

interface StoredSchedule {
  tenant_id: string;
  product_id: string;
  outlet_id: string | null;
  unit_price: string | null;
  effective_local: string;
  status: ScheduleStatus;
  version: number;
}

const STORED_SCHEDULE = `SELECT tenant_id, product_id, outlet_id, unit_price, effective_local, status, version
  FROM scheduled_price WHERE schedule_id = ?`;

// What was planned stays as first received: only whether it still holds can change.
const STORE_SCHEDULE = `INSERT INTO scheduled_price (schedule_id, tenant_id, product_id, outlet_id, unit_price,
    effective_local, status, version, created_by, created_at, received_at)
  VALUES (@scheduleId, @tenantId, @productId, @outletId, @unitPrice,
    @effectiveLocal, @status, @version, @createdBy, @createdAt, @receivedAt)
  ON CONFLICT (schedule_id) DO UPDATE SET
    status = excluded.status, version = excluded.version, received_at = excluded.received_at`;

function storeScheduleInTx(db: Db, till: PricedTill, entry: CloudScheduledPrice): boolean {
  const { tenantId, deviceId } = till;
  const { scheduleId, status, version } = entry;
  const before = db.get<StoredSchedule>(STORED_SCHEDULE, scheduleId);
  if (before) assertSameTenant(before.tenant_id, tenantId, `scheduled price ${scheduleId}`);
  if (before && before.version >= version) return false;

  const by = entry.createdBy || 'cloud';
  const receivedAt = new Date().toISOString();
  const planned = before
    ? {
        productId: before.product_id,
        outletId: before.outlet_id,
        unitPrice: before.unit_price,
        effectiveLocal: before.effective_local,
      }
    : {
        productId: entry.productId,
        outletId: entry.outletId === null ? null : till.outletId,
        unitPrice: entry.unitPrice === null ? null : canonicalPrice(entry.unitPrice, till.scale),
        effectiveLocal: entry.effectiveLocal,
      };
  db.run(STORE_SCHEDULE, {
    ...planned,
    scheduleId,
    tenantId,
    status,
    version,
    createdBy: by,
    createdAt: entry.createdAt || receivedAt,
    receivedAt,
  });
  insertAuditEvent(db, {
    tenantId,
    deviceId,
    staffId: null,
    action: 'catalogue.price_schedule_received',
    subjectType: 'product',
    subjectId: planned.productId,
    detail: {
      scheduleId,
      version,
      status,
      previousStatus: before?.status ?? null,
      scope: planned.outletId === null ? 'base' : 'outlet',
      unitPrice: planned.unitPrice,
      effectiveLocal: planned.effectiveLocal,
      by,
    },
  });
  return true;
}
