import { stringOrNull } from '@kavru/domain/json-values';
import type { EngineContext } from '../../context-types.ts';
import { applyCustomerGroupsInTx } from '../../customers/cloud-price-groups.ts';
import { assertSameTenant } from '../../input-rules.ts';
import { applyCloudSerialTransition } from '../../serials/tracking-change.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import { withTransaction } from '../../store/transaction.ts';
import { findProductIdBySku, getProduct, type Product } from '../product-record.ts';
import { findCodeConflict, normaliseBarcodes, upsertProduct, writeProductExtras } from '../product-writes.ts';
import { applyScheduledPricesInTx } from '../scheduled-prices.ts';
import { cloudSerialSettings, type SerialSettings } from '../serial-tracking.ts';
import { findTaxCategoryIdByName } from '../tax-categories.ts';
import { applyCentralPromotionsInTx } from './central-promotions.ts';
import {
  assertCloudProduct,
  assertCloudProductHead,
  type CloudProduct,
  type CloudProductHead,
  changedFields,
  type HeldProduct,
  heldProduct,
  stateChange,
} from './cloud-product-state.ts';
import { applyOutletOverridesInTx } from './outlet-overrides.ts';
import {
  forgetSkippedProduct,
  keepSkippedProduct,
  nextSkippedProducts,
  skippedProduct,
} from './skipped-products.ts';

/** What applying a state may need beside the database: turning serial numbers off takes units out of stock. */
export type CloudCatalogueContext = Pick<EngineContext, 'db' | 'enqueue' | 'audit'>;

export interface ApplyCloudCatalogue {
  tenantId: string;
  deviceId: string;
  /** Product states as the cloud sent them. */
  products: readonly unknown[];
  /** The catalogue version that a pulled page reaches; absent for states that do not come from a pull. */
  version?: number | undefined;
  /** By product id the local revision that was proposed and that the cloud refused as outdated. */
  overrides?: ReadonlyMap<string, number> | undefined;
  outletOverrides?: readonly unknown[] | undefined;
  scheduledPrices?: readonly unknown[] | undefined;
  promotions?: readonly unknown[] | undefined;
  customerGroups?: readonly unknown[] | undefined;
}

/** Why a product cannot be placed on this till. */
type SkipReason = 'unknown_tax_category' | 'sku_conflict' | 'barcode_conflict';

export interface AppliedCatalogue {
  applied: string[];
  /** Products whose local change gave way to the cloud's state. */
  overridden: string[];
  /** How many states were not newer than what the till holds. */
  unchanged: number;
  /** Products left alone because the cloud has not ruled on their local change yet. */
  skippedDirty: string[];
  skipped: { productId: string; reason: SkipReason }[];
  // Only where the page brought any.
  outletApplied?: number;
  scheduledApplied?: number;
  promotionsApplied?: number;
  customerGroupsApplied?: number;
}

/**
 * Takes over what the cloud sent, as one transaction: a sale never sees half a page, and one malformed entry leaves
 * the whole page to the next pull. A product that this till cannot place is skipped, noted in the audit trail, and tried
 * again at the next pulls.
 */
export function applyCloudCatalogue(
  ctx: CloudCatalogueContext,
  params: ApplyCloudCatalogue,
): AppliedCatalogue {
  const page = withTransaction(ctx.db, () => {
    const result = applyProductsInTx(ctx, params);
    const counts = applyListsInTx(ctx, params);
    if (params.version !== undefined) moveCursor(ctx.db, params.version);
    return { ...result, ...counts };
  });
  return params.version === undefined
    ? page
    : { ...page, applied: [...page.applied, ...placeSkipped(ctx, params)] };
}

/** Somebody may have changed the code that stood in a product's way. Gives the products that have their place now. */
function placeSkipped(ctx: CloudCatalogueContext, { tenantId, deviceId }: ApplyCloudCatalogue): string[] {
  const { db } = ctx;
  const scale = moneyScaleIn(db, tenantId);
  const tryAgain = (entry: CloudProductHead): boolean => {
    const outcome = applyProductInTx(ctx, { tenantId, deviceId, products: [] }, entry, scale);
    if (outcome === 'applied' || outcome === 'unchanged') forgetSkippedProduct(db, entry.productId);
    return outcome === 'applied';
  };
  const placed = nextSkippedProducts(db, tenantId).filter((entry) => {
    try {
      return withTransaction(db, () => tryAgain(entry));
    } catch (error) {
      // Only what stood in its way has kept its other fields from being checked.
      if (!(error instanceof RangeError)) throw error;
      forgetSkippedProduct(db, entry.productId);
      return false;
    }
  });
  return placed.map(({ productId }) => productId);
}

function applyProductsInTx(ctx: CloudCatalogueContext, params: ApplyCloudCatalogue): AppliedCatalogue {
  const result: AppliedCatalogue = {
    applied: [],
    overridden: [],
    unchanged: 0,
    skippedDirty: [],
    skipped: [],
  };
  const scale = moneyScaleIn(ctx.db, params.tenantId);
  /** Gives what stands in the product's way; null once its state is dealt with. */
  const apply = (entry: CloudProductHead): Obstacle | null => {
    const outcome = applyProductInTx(ctx, params, entry, scale);
    if (typeof outcome !== 'string') return outcome;
    if (outcome === 'unchanged') result.unchanged += 1;
    else result[outcome].push(entry.productId);
    return null;
  };

  const obstructed: CloudProductHead[] = [];
  for (const entry of params.products) {
    assertCloudProductHead(entry);
    forgetSkippedProduct(ctx.db, entry.productId);
    if (apply(entry)) obstructed.push(entry);
  }
  // A code that moved from one product to another is free once both are applied, whichever came first.
  for (const entry of obstructed) {
    const obstacle = apply(entry);
    if (!obstacle) continue;
    keepSkippedProduct(ctx.db, params.tenantId, entry);
    auditProduct(ctx, params, entry, 'catalogue.cloud_skipped', obstacle);
    result.skipped.push({ productId: entry.productId, reason: obstacle.reason });
  }
  return result;
}

function applyListsInTx(ctx: CloudCatalogueContext, params: ApplyCloudCatalogue): Partial<AppliedCatalogue> {
  const { db } = ctx;
  const { tenantId, deviceId, outletOverrides, scheduledPrices, promotions, customerGroups } = params;
  return {
    ...(outletOverrides?.length && {
      outletApplied: applyOutletOverridesInTx(db, tenantId, deviceId, outletOverrides),
    }),
    ...(scheduledPrices?.length && {
      scheduledApplied: applyScheduledPricesInTx(db, tenantId, deviceId, scheduledPrices),
    }),
    ...(promotions?.length && {
      promotionsApplied: applyCentralPromotionsInTx(db, tenantId, deviceId, promotions),
    }),
    ...(customerGroups?.length && {
      customerGroupsApplied: applyCustomerGroupsInTx(db, tenantId, deviceId, customerGroups, ctx.audit),
    }),
  };
}

// One product

/** A reason to skip the product, with what the audit trail says about it. */
interface Obstacle {
  reason: SkipReason;
  localProductId?: string | null;
  [detail: string]: unknown;
}

type Outcome = 'applied' | 'overridden' | 'unchanged' | 'skippedDirty' | Obstacle;

function applyProductInTx(
  ctx: CloudCatalogueContext,
  params: ApplyCloudCatalogue,
  entry: CloudProductHead,
  scale: number,
): Outcome {
  const { tenantId } = params;
  const { productId, version } = entry;
  const held = heldProduct(ctx.db, productId);
  if (held) assertSameTenant(held.tenantId, tenantId, `product ${productId}`);
  const isDirty = held !== null && held.rev > held.syncedRev;
  // A change made after the refused one was sent is still to be ruled on.
  const isOverriding = isDirty && params.overrides?.get(productId) === held.rev;
  if (isDirty && !isOverriding) return 'skippedDirty';

  const serials = cloudSerialSettings(entry);
  if (held && !isDirty && held.cloudVersion !== null && held.cloudVersion >= version) {
    return takeSerialSettingsInTx(ctx, params, entry, held, serials);
  }
  const placed = placeProduct(ctx.db, tenantId, entry);
  if ('reason' in placed) return placed;
  writeStateInTx(ctx, params, { ...placed, held, serials, scale, isOverriding });
  return isOverriding ? 'overridden' : 'applied';
}

/** Serial settings are taken from a state that is not newer too: some tills learnt of them after the product. */
function takeSerialSettingsInTx(
  ctx: CloudCatalogueContext,
  params: ApplyCloudCatalogue,
  entry: CloudProductHead,
  held: HeldProduct,
  serials: SerialSettings | null,
): Outcome {
  const { serialTracking, warrantyMonths } = held.state;
  if (!serials || (serials.tracking === serialTracking && serials.warrantyMonths === warrantyMonths)) {
    return 'unchanged';
  }
  const { tenantId, deviceId } = params;
  const { productId } = entry;
  const after = { serialTracking: serials.tracking, warrantyMonths: serials.warrantyMonths };
  writeProductExtras(ctx.db, tenantId, productId, after);
  applyCloudSerialTransition(ctx, {
    tenantId,
    deviceId,
    productId,
    before: serialTracking,
    after: serials.tracking,
  });
  auditProduct(ctx, params, entry, 'catalogue.cloud_applied', {
    by: authorOf(entry),
    changes: {
      serialTracking: [serialTracking, after.serialTracking],
      warrantyMonths: [warrantyMonths, after.warrantyMonths],
    },
  });
  return 'applied';
}

/** The article of this till that bears the SKU or a code of a product which therefore has no place here. */
export function productInTheWay(db: Db, tenantId: string, productId: string): Product | null {
  const entry = skippedProduct(db, tenantId, productId);
  const placed = entry && placeProduct(db, tenantId, entry);
  if (!placed || !('reason' in placed) || !placed.localProductId) return null;
  return getProduct(db, placed.localProductId, tenantId);
}

interface PlacedProduct {
  entry: CloudProduct & { taxCategoryName: string };
  taxCategoryId: string;
}

/** Finds the product's place among what the till has: its tax category, a free SKU and free codes. */
function placeProduct(db: Db, tenantId: string, entry: CloudProductHead): PlacedProduct | Obstacle {
  const { productId, sku, taxCategoryName } = entry;
  const named = stringOrNull(taxCategoryName);
  const taxCategoryId = named === null ? null : findTaxCategoryIdByName(db, tenantId, named);
  if (named === null || taxCategoryId === null) {
    return { reason: 'unknown_tax_category', taxCategoryName: taxCategoryName ?? null };
  }
  const skuHolder = findProductIdBySku(db, tenantId, sku);
  if (skuHolder !== null && skuHolder !== productId) {
    return { reason: 'sku_conflict', sku, localProductId: skuHolder };
  }
  assertCloudProduct(entry);
  const conflict = findCodeConflict(db, tenantId, productId, {
    barcodes: normaliseBarcodes([entry.barcode ?? '', ...(entry.extraBarcodes ?? [])]),
    scaleCode: entry.scaleCode,
  });
  if (conflict) {
    return { reason: 'barcode_conflict', code: conflict.code, localProductId: conflict.productId };
  }
  return { entry: { ...entry, taxCategoryName: named }, taxCategoryId };
}

/**
 * The product has no change left that the cloud would have to rule on, and the revision itself stays; unless the state
 * says nothing of the serial settings that were chosen here. Those are then proposed on top of it.
 */
const CONFIRM_PRODUCT = `UPDATE product SET cloud_version = @version, catalogue_rev = @rev + @unruled,
    catalogue_synced_rev = @rev, serial_settings_local = @unruled, image_hash = @imageHash
  WHERE product_id = @productId`;

function writeStateInTx(
  ctx: CloudCatalogueContext,
  params: ApplyCloudCatalogue,
  state: PlacedProduct & {
    held: HeldProduct | null;
    serials: SerialSettings | null;
    scale: number;
    isOverriding: boolean;
  },
): void {
  const { tenantId, deviceId } = params;
  const { entry, taxCategoryId, held } = state;
  const { productId, version } = entry;
  const change = stateChange(entry, held?.state ?? null, state.serials, state.scale);
  const { before, after, given } = change;

  upsertProduct(ctx.db, { ...given, productId, tenantId, taxCategoryId });
  const unruled = held?.hasLocalSerialSettings && !state.serials ? 1 : 0;
  ctx.db.run(CONFIRM_PRODUCT, {
    productId,
    version,
    rev: held?.rev ?? 1,
    unruled,
    imageHash: after.imageHash,
  });
  applyCloudSerialTransition(ctx, {
    tenantId,
    deviceId,
    productId,
    before: before?.serialTracking ?? null,
    after: after.serialTracking,
  });
  const action = state.isOverriding ? 'catalogue.cloud_override' : 'catalogue.cloud_applied';
  auditProduct(ctx, params, entry, action, {
    by: authorOf(entry),
    changes: changedFields(change),
    ...(Boolean(entry.costBasis) && after.costBasis === null && { unreadableCost: entry.costBasis }),
    ...(Boolean(entry.reorderThreshold) &&
      after.reorderThreshold === null && { unreadableThreshold: entry.reorderThreshold }),
  });
}

function auditProduct(
  ctx: CloudCatalogueContext,
  { tenantId, deviceId }: ApplyCloudCatalogue,
  { productId, version }: CloudProductHead,
  action: string,
  detail: Record<string, unknown>,
): void {
  ctx.audit({
    tenantId,
    deviceId,
    staffId: null,
    action,
    subjectType: 'product',
    subjectId: productId,
    detail: { version, ...detail },
  });
}

function authorOf({ updatedBy }: CloudProductHead): string {
  return typeof updatedBy === 'string' ? updatedBy : 'cloud';
}

// How far the catalogue was pulled

export interface CatalogueSyncState {
  /** The next pull asks for what changed after this version; 0 before the first one. */
  appliedVersion: number;
  lastPulledAt: string | null;
}

const SYNC_STATE = `SELECT applied_version AS appliedVersion, last_pulled_at AS lastPulledAt
  FROM catalogue_sync_state WHERE id = 1`;

export function getCatalogueSyncState(db: Db): CatalogueSyncState {
  return db.get<CatalogueSyncState>(SYNC_STATE) ?? { appliedVersion: 0, lastPulledAt: null };
}

const MOVE_CURSOR = `INSERT INTO catalogue_sync_state (id, applied_version, last_pulled_at) VALUES (1, ?, ?)
  ON CONFLICT (id) DO UPDATE SET applied_version = MAX(applied_version, excluded.applied_version),
    last_pulled_at = excluded.last_pulled_at`;

function moveCursor(db: Db, version: number): void {
  db.run(MOVE_CURSOR, version, new Date().toISOString());
}
