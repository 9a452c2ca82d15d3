import { productExists } from '../catalogue/product-record.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { localOutletId } from '../lookups.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

// Where a product lies in the shop, in the shop's own words. Only this till knows.

export interface SetProductBin extends StaffRequest {
  productId: string;
  /** Null or blanks take the product out of its place. */
  bin?: string | null | undefined;
}

const SAVE_BIN = `INSERT INTO product_bin (tenant_id, outlet_id, product_id, bin, updated_at, updated_by_staff_id)
  VALUES (@tenantId, @outletId, @productId, @bin, @updatedAt, @staffId)
  ON CONFLICT (tenant_id, outlet_id, product_id) DO UPDATE
  SET bin = excluded.bin, updated_at = excluded.updated_at, updated_by_staff_id = excluded.updated_by_staff_id`;

const CLEAR_BIN = 'DELETE FROM product_bin WHERE tenant_id = ? AND outlet_id = ? AND product_id = ?';

export function setProductBin(ctx: EngineContext, params: SetProductBin): { bin: string | null } {
  const { tenantId, deviceId, productId } = params;
  const author = permittedAuthor(ctx, params, 'stock.settings', "set a product's bin");
  if (!productExists(ctx.db, tenantId, productId)) throw new RangeError(`unknown product ${productId}`);
  const { outletId } = getDevice(ctx.db, deviceId, tenantId);
  const bin = params.bin?.trim() || null;

  return withTransaction(ctx.db, () => {
    if (bin === null) ctx.db.run(CLEAR_BIN, tenantId, outletId, productId);
    else {
      const updatedAt = new Date().toISOString();
      ctx.db.run(SAVE_BIN, { ...author, outletId, productId, bin, updatedAt });
    }
    ctx.audit({
      ...author,
      action: 'stock.bin_set',
      subjectType: 'product',
      subjectId: productId,
      detail: { outletId, bin },
    });
    return { bin };
  });
}

const BIN = 'SELECT bin FROM product_bin WHERE tenant_id = ? AND outlet_id = ? AND product_id = ?';

/** Where the product lies in this till's outlet. */
export function getProductBin(db: Db, tenantId: string, productId: string): string | null {
  const outletId = localOutletId(db, tenantId);
  if (outletId === null) return null;
  return db.get<{ bin: string }>(BIN, tenantId, outletId, productId)?.bin ?? null;
}

const BINS = 'SELECT product_id AS productId, bin FROM product_bin WHERE tenant_id = ? AND outlet_id = ?';

/** Bins by product, for this till's outlet. */
export function productBinMap(db: Db, tenantId: string): Map<string, string> {
  const outletId = localOutletId(db, tenantId);
  if (outletId === null) return new Map();
  const rows = db.all<{ productId: string; bin: string }>(BINS, tenantId, outletId);
  return new Map(rows.map((row) => [row.productId, row.bin]));
}
