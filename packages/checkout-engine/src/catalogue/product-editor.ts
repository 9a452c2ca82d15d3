/*
 * Turns one staff request into a new or changed product, found by its SKU within the tenant.
 * Permission, picture, tax category, codes, serial settings and base values are checked before the
 * transaction opens, so a refusal there writes nothing. Inside it the product row is written
 * first, because the picture hash and the serial mark are updates of that row; the retiring of
 * serial numbers and the audit entry share the same transaction. Fields left out follow two rules:
 * base data is cleared, while extras, serial settings and the picture keep what is stored.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { isWholeNumber } from '@kavru/domain/json-values';
import { inspectProductImage } from '@kavru/domain/product-image';
import { COST_SCALE, QUANTITY_SCALE } from '@kavru/domain/scales';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import { retireProductSerials } from '../serials/tracking-change.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { UnknownTaxCategoryError } from './errors.ts';
import { putImageBlob } from './product-images.ts';
import {
  findProductIdBySku,
  getProduct,
  isProductUnit,
  type Product,
  type ProductUnit,
} from './product-record.ts';
import {
  assertCodesFree,
  decimalFault,
  isDecimal,
  isScaleCode,
  normaliseBarcodes,
  normaliseBrand,
  normaliseUnitLabel,
  type ProductExtras,
  type ProductValues,
  upsertProduct,
} from './product-writes.ts';
import { endDueBasePrices } from './scheduled-prices.ts';
import { normaliseSerialSettings, type SerialSettings, SerialTrackingError } from './serial-tracking.ts';
import { findTaxCategoryIdByName } from './tax-categories.ts';

export interface SetProduct extends StaffRequest {
  /** Decides which product is meant; a new SKU makes a new product. */
  sku: string;
  nameFr: string;
  unit: ProductUnit;
  /**
   * Decimal text such as '12.50', trimmed and then checked against the money scale of the tenant;
   * '12,50' is refused.
   */
  unitPrice: string;
  taxCategoryName: string;
  // Left out, these are cleared, and the product is active.
  nameAr?: string | null | undefined;
  barcode?: string | null | undefined;
  costBasis?: string | null | undefined;
  cartonSize?: number | null | undefined;
  reorderThreshold?: string | null | undefined;
  active?: boolean | undefined;
  // Left out, these stay as they are.
  categoryName?: string | null | undefined;
  /**
   * A given list replaces the stored one as a whole, and an empty list clears it.
   */
  extraBarcodes?: readonly string[] | undefined;
  /**
   * Text, not a number: 1 to 12 digits in which leading zeros count, so '0042' and '42' are two
   * codes.
   */
  scaleCode?: string | null | undefined;
  brand?: string | null | undefined;
  unitLabel?: string | null | undefined;
  /**
   * Null turns tracking off, and a stored warranty is then dropped unless the same edit gives one.
   */
  serialTracking?: string | null | undefined;
  warrantyMonths?: number | null | undefined;
  /** A picture as base64 text or data URL; null removes it. */
  image?: string | null | undefined;
}

/** What was written. The fields of `ProductExtras` are there only when they were given or decided. */
export interface SavedProduct extends ProductValues {
  /**
   * The hash that the row names, even while the bytes are absent and the product record shows
   * null.
   */
  imageHash: string | null;
}

const IMAGE_HASH = 'SELECT image_hash FROM product WHERE product_id = ?';
const SET_IMAGE_HASH = 'UPDATE product SET image_hash = ? WHERE product_id = ?';
const MARK_SERIAL_SETTINGS_LOCAL = 'UPDATE product SET serial_settings_local = 1 WHERE product_id = ?';

/** Adds the product of this SKU, or changes it. */
export function setProduct(ctx: EngineContext, params: SetProduct): SavedProduct {
  const { db } = ctx;
  const { tenantId, sku } = params;
  const author = permittedAuthor(ctx, params, 'catalogue.edit', 'add or update a product');

  // Left out and null both give null here; the line that computes `imageHash` tells them apart.
  const image = typeof params.image === 'string' ? inspectProductImage(params.image) : null;
  const taxCategoryId = findTaxCategoryIdByName(db, tenantId, params.taxCategoryName);
  if (taxCategoryId === null) {
    throw new UnknownTaxCategoryError(`no tax category named '${params.taxCategoryName}' for this tenant`);
  }
  const existingId = findProductIdBySku(db, tenantId, sku);
  const current = existingId === null ? null : getProduct(db, existingId, tenantId);
  // A new product gets its id now because the code check below already needs to know whose codes
  // these are.
  const productId = existingId ?? newId();

  const codes = codesAfter(params, current);
  const serials = decidedSerialSettings(params, current);
  assertCodesFree(db, tenantId, productId, codes);
  // A key missing from the extras means "keep the stored value", so an absent extra must not be
  // filled in with null here.
  const product: ProductValues = {
    productId,
    tenantId,
    ...baseValues(db, params),
    taxCategoryId,
    ...givenExtras(params),
    ...serialValues(serials, current),
  };
  // Read before the write, so that the audit entry can name the old hash; a new product has no row
  // yet and gives null.
  const hashBefore = storedImageHash(db, productId);
  // Left out keeps the old hash, null clears it, and a picture sets its own.
  const imageHash = params.image === undefined ? hashBefore : (image?.hash ?? null);
  const imageChange = imageHash === hashBefore ? {} : { imageHash: { from: hashBefore, to: imageHash } };

  return withTransaction(db, () => {
    upsertProduct(db, product);
    endDueBasePrices(db, tenantId, productId);
    // Runs even when the hash is unchanged, which puts back bytes that are missing here; bytes
    // already stored are left as they are.
    if (image) putImageBlob(db, tenantId, image);
    if (imageHash !== hashBefore) db.run(SET_IMAGE_HASH, imageHash, productId);
    // A form may send the stored settings again, so being given is not enough: only a real
    // difference sets the mark.
    if (serials && changesSerialSettings(serials, current)) db.run(MARK_SERIAL_SETTINGS_LOCAL, productId);
    // Units are retired only when tracking ends. Going from one kind of tracking to another does
    // not pass here.
    if (current?.serialTracking && serials?.tracking === null) {
      retireProductSerials(ctx, { ...author, productId });
    }
    ctx.audit({
      ...author,
      action: existingId === null ? 'catalogue.product_created' : 'catalogue.product_updated',
      subjectType: 'product',
      subjectId: productId,
      detail: { sku, ...imageChange },
    });
    return { ...product, imageHash };
  });
}

/** The record hides a picture that is not on this till yet; the product still names it. */
function storedImageHash(db: Db, productId: string): string | null {
  // Starting from the record's null instead, an edit that removes a picture not yet downloaded
  // would look like no change and leave the hash in the row.
  return db.get<{ image_hash: string | null }>(IMAGE_HASH, productId)?.image_hash ?? null;
}

/** Every code that the product will bear, those it keeps included. */
function codesAfter(params: SetProduct, current: Product | null) {
  const scaleCode = params.scaleCode === undefined ? current?.scaleCode : params.scaleCode?.trim();
  // Only a code sent now is checked, so an odd stored one does not block an unrelated edit. A
  // blank one passes, as it clears the code.
  if (params.scaleCode !== undefined && scaleCode && !isScaleCode(scaleCode)) {
    throw new RangeError(`scale code must be 1 to 12 digits, got "${scaleCode}"`);
  }
  const extraBarcodes = params.extraBarcodes
    ? normaliseBarcodes(params.extraBarcodes)
    : (current?.extraBarcodes ?? []);
  // No fallback to the stored barcode: left out, it is cleared, so the old one must not count as
  // taken.
  const barcode = params.barcode?.trim();
  // Joining both kinds exposes repeats: a new barcode 222 beside a kept extra 222 gives 222 twice,
  // which the check refuses. The scale code stays apart because it may equal a barcode.
  return { barcodes: barcode ? [barcode, ...extraBarcodes] : extraBarcodes, scaleCode };
}

/**
 * Derived by exclusion, so a new required field of `ProductValues` fails to compile in
 * `baseValues` until it is handled there.
 */
type BaseValues = Omit<ProductValues, keyof ProductExtras | 'productId' | 'tenantId' | 'taxCategoryId'>;

/** An unreadable price or carton size would break every basket that holds the product. */
function baseValues(db: Db, params: SetProduct): BaseValues {
  const { unit } = params;
  const unitPrice = params.unitPrice.trim();
  const cartonSize = params.cartonSize ?? null;
  // `||` rather than `??`, so that blank text counts as no value; the text '0' is not empty and
  // stays.
  const reorderThreshold = params.reorderThreshold?.trim() || null;
  const costBasis = params.costBasis?.trim() || null;
  // The first failing check supplies the message, and checks that pass give something falsy. The
  // unit is tested at run time too, since a request can carry a value that its type forbids.
  const fault =
    (!isProductUnit(unit) && `unit must be piece|kg|litre, got "${unit}"`) ||
    decimalFault('unitPrice', unitPrice, moneyScaleIn(db, params.tenantId)) ||
    (cartonSize !== null &&
      !isWholeNumber(cartonSize, 1, Number.MAX_SAFE_INTEGER) &&
      `cartonSize must be a positive integer: "${cartonSize}"`) ||
    (reorderThreshold && decimalFault('reorderThreshold', reorderThreshold, QUANTITY_SCALE)) ||
    (costBasis &&
      !isDecimal(costBasis, COST_SCALE) &&
      `costBasis is not a valid exact decimal: "${costBasis}"`);
  if (fault) throw new RangeError(fault);
  return {
    sku: params.sku,
    barcode: params.barcode?.trim() || null,
    nameFr: params.nameFr,
    nameAr: params.nameAr || null,
    unit,
    unitPrice,
    active: params.active ?? true,
    cartonSize,
    reorderThreshold,
    costBasis,
  };
}

/** Only what the form or the cloud sent: everything else keeps its stored value. */
export function givenExtras(sent: Omit<ProductExtras, 'serialTracking' | 'warrantyMonths'>): ProductExtras {
  // Spreading `false` adds no key, so a field left out is absent from the result, while null or
  // blanks give a key that clears it. The scale code is only trimmed here; `setProduct` has had
  // its digits checked in `codesAfter` by then.
  const { categoryName, extraBarcodes, scaleCode, brand, unitLabel } = sent;
  return {
    ...(categoryName !== undefined && { categoryName: categoryName?.trim() || null }),
    ...(extraBarcodes !== undefined && { extraBarcodes: normaliseBarcodes(extraBarcodes) }),
    ...(scaleCode !== undefined && { scaleCode: scaleCode?.trim() || null }),
    ...(brand !== undefined && { brand: normaliseBrand(brand) }),
    ...(unitLabel !== undefined && { unitLabel: normaliseUnitLabel(unitLabel) }),
  };
}

// Serial numbers

/** Null when the edit does not touch them. A tracked product may leave its unit only together with its tracking. */
function decidedSerialSettings(params: SetProduct, current: Product | null): SerialSettings | null {
  const wasTracked = current?.serialTracking !== undefined;
  const given = params.serialTracking !== undefined || params.warrantyMonths !== undefined;
  // A tracked product that leaves 'piece' goes on even though no serial field was sent, so that
  // the settings are judged against the new unit and refused.
  if (!given && !(wasTracked && params.unit !== 'piece')) return null;

  // Not `??`, because a null that was sent means "stop tracking" and must not fall back to the
  // stored kind.
  const tracking = params.serialTracking === undefined ? current?.serialTracking : params.serialTracking;
  // Without tracking there is nothing to give a warranty on.
  const keptWarranty = tracking ? current?.warrantyMonths : null;
  const warranty = params.warrantyMonths === undefined ? keptWarranty : params.warrantyMonths;
  const settings = normaliseSerialSettings(params.unit, tracking, warranty);
  // Applies only when tracking begins, so a product already tracked by serial number can still be
  // edited.
  if (settings.tracking !== null && !wasTracked && current?.trackLots) {
    throw new SerialTrackingError(
      'this product is tracked by lot: turn lot tracking off before tracking it by serial number',
    );
  }
  return settings;
}

function serialValues(decided: SerialSettings | null, current: Product | null): ProductExtras {
  if (decided) return { serialTracking: decided.tracking, warrantyMonths: decided.warrantyMonths };
  if (!current?.serialTracking) return {};
  // Repeats the stored settings, so the returned product shows them even when the edit left them
  // alone.
  return { serialTracking: current.serialTracking, warrantyMonths: current.warrantyMonths ?? null };
}

/**
 * An untracked product has no such fields while decided settings hold null; without `?? null` the
 * two would differ and the mark would be set for nothing.
 */
function changesSerialSettings(decided: SerialSettings, current: Product | null): boolean {
  return (
    decided.tracking !== (current?.serialTracking ?? null) ||
    decided.warrantyMonths !== (current?.warrantyMonths ?? null)
  );
}
