import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { EngineContext, StaffRequest } from '../../context-types.ts';
import { assertSameTenant, permittedAuthor } from '../../input-rules.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import { withTransaction } from '../../store/transaction.ts';
import { BarcodeInUseError, ImportBatchAlreadyPostedError, UnknownImportBatchError } from '../errors.ts';
import { findProductIdBySku, getProduct, type ProductUnit, productExists } from '../product-record.ts';
import { assertCodesFree, canonicalDecimal, type ProductValues, upsertProduct } from '../product-writes.ts';
import { endDueBasePrices } from '../scheduled-prices.ts';
import { SerialTrackingError, trackingOf } from '../serial-tracking.ts';

// The second step of a product import: the valid records of a checked file become products, all of them or none.

export interface PostProductImport extends StaffRequest {
  batchId: string;
}

interface BatchRow {
  tenant_id: string;
  status: 'draft' | 'posted';
  posted_at: string | null;
}

const BATCH = 'SELECT tenant_id, status, posted_at FROM product_import_batch WHERE batch_id = ?';
const MARK_POSTED = "UPDATE product_import_batch SET status = 'posted', posted_at = ? WHERE batch_id = ?";

/** Gives the number of products written. Each of them is a local change, which the till proposes to the cloud. */
export function postProductImport(ctx: EngineContext, params: PostProductImport): { posted: number } {
  const { db } = ctx;
  const { tenantId, batchId } = params;
  const author = permittedAuthor(ctx, params, 'catalogue.import', 'post a product import batch');
  assertDraft(db, tenantId, batchId);
  const rows = db.all<ValidRow>(VALID_ROWS, batchId);

  return withTransaction(db, () => {
    for (const row of rows) postRowInTx(db, tenantId, row);
    db.run(MARK_POSTED, new Date().toISOString(), batchId);
    ctx.audit({
      ...author,
      action: 'catalogue.import_posted',
      subjectType: 'product_import_batch',
      subjectId: batchId,
      detail: { rowCount: rows.length },
    });
    return { posted: rows.length };
  });
}

function assertDraft(db: Db, tenantId: string, batchId: string): void {
  const batch = db.get<BatchRow>(BATCH, batchId);
  if (!batch) throw new UnknownImportBatchError(`import batch ${batchId} not found`);
  assertSameTenant(batch.tenant_id, tenantId, `import batch ${batchId}`);
  if (batch.status === 'posted') {
    throw new ImportBatchAlreadyPostedError(
      `import batch ${batchId} was already posted at ${batch.posted_at}`,
    );
  }
}

/** A record as it was checked, with the cost that its product has by now. */
interface ValidRow {
  rowNumber: number;
  productId: string;
  sku: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  unitPrice: string;
  taxCategoryId: string;
  cartonSize: number | null;
  reorderThreshold: string | null;
  barcode: string | null;
  active: number | null;
  categoryName: string | null;
  extraBarcodes: string | null;
  scaleCode: string | null;
  brand: string | null;
  unitLabel: string | null;
  costBasis: string | null;
}

const VALID_ROWS = `SELECT r.row_number AS rowNumber, r.product_id AS productId, r.sku, r.name_fr AS nameFr,
    r.name_ar AS nameAr, r.unit, r.unit_price AS unitPrice, r.tax_category_id AS taxCategoryId,
    r.carton_size AS cartonSize, r.reorder_threshold AS reorderThreshold, r.barcode, r.active,
    r.category_name AS categoryName, r.extra_barcodes AS extraBarcodes, r.scale_code AS scaleCode, r.brand,
    r.unit_label AS unitLabel, p.cost_basis AS costBasis
  FROM product_import_row r LEFT JOIN product p ON p.product_id = r.product_id
  WHERE r.batch_id = ? AND r.error IS NULL ORDER BY r.row_number`;

/** What may have changed since the file was checked is checked again: the tracking, the SKU and the codes. */
function postRowInTx(db: Db, tenantId: string, row: ValidRow): void {
  const { productId, sku, barcode } = row;
  if (row.unit !== 'piece' && trackingOf(db, productId)) {
    throw new SerialTrackingError(
      `row ${row.rowNumber}: product ${sku} is tracked by serial number: its unit stays piece`,
    );
  }
  if ((findProductIdBySku(db, tenantId, sku) ?? productId) !== productId) {
    throw new BarcodeInUseError(`row ${row.rowNumber}: sku ${sku} already belongs to another product`);
  }
  const extraBarcodes = JSON.parse(row.extraBarcodes ?? '[]') as string[];
  const barcodes = barcode === null ? extraBarcodes : [barcode, ...extraBarcodes];
  assertCodesFree(db, tenantId, productId, { barcodes, scaleCode: row.scaleCode });

  const product: ProductValues = {
    productId,
    tenantId,
    sku,
    barcode,
    nameFr: row.nameFr,
    nameAr: row.nameAr,
    unit: row.unit,
    unitPrice: row.unitPrice,
    taxCategoryId: row.taxCategoryId,
    active: row.active !== 0,
    cartonSize: row.cartonSize,
    reorderThreshold: row.reorderThreshold,
    costBasis: row.costBasis,
    // An empty cell leaves these as they are.
    categoryName: row.categoryName ?? undefined,
    extraBarcodes: extraBarcodes.length > 0 ? extraBarcodes : undefined,
    scaleCode: row.scaleCode ?? undefined,
    brand: row.brand ?? undefined,
    unitLabel: row.unitLabel ?? undefined,
  };
  if (isKnown(db, product)) return;
  upsertProduct(db, product);
  endDueBasePrices(db, tenantId, productId);
}

/**
 * Of a price list that was exported, edited and handed in again, most lines say what the shop has already. They propose
 * nothing to the cloud, and end no planned price.
 */
function isKnown(db: Db, product: ProductValues): boolean {
  const { productId, tenantId } = product;
  if (!productExists(db, tenantId, productId)) return false;
  const { basePrice, reorderThreshold, ...held } = getProduct(db, productId, tenantId);
  const known: Partial<Record<string, unknown>> = {
    ...held,
    unitPrice: canonicalDecimal(basePrice, moneyScaleIn(db, tenantId)),
    reorderThreshold: reorderThreshold && canonicalDecimal(reorderThreshold, QUANTITY_SCALE),
  };
  return Object.entries(product).every(
    ([field, value]) => value === undefined || JSON.stringify(value) === JSON.stringify(known[field]),
  );
}
