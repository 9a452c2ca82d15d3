import { QUICK_KEYS_MAX } from '@kavru/domain/input-limits';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { getProduct, type Product, productsWhere } from './product-record.ts';

// The till's quick-sale buttons. They are this till's own: arranging them changes no product for the cloud.

export function listQuickKeys(db: Db, tenantId: string): Product[] {
  const condition = `p.tenant_id = ? AND p.quick_key_order IS NOT NULL AND p.active = 1
    AND COALESCE(o.listed, 1) = 1`;
  return productsWhere(db, condition, [tenantId], 'p.quick_key_order');
}

export interface SetQuickKeys extends StaffRequest {
  /** In the order of the buttons. */
  productIds: readonly string[];
}

const CLEAR_KEYS = `UPDATE product SET quick_key_order = NULL
  WHERE tenant_id = ? AND quick_key_order IS NOT NULL`;
const SET_KEY = 'UPDATE product SET quick_key_order = ? WHERE product_id = ?';

/** Replaces all the buttons. */
export function setQuickKeys(ctx: EngineContext, params: SetQuickKeys): void {
  const { tenantId } = params;
  const author = permittedAuthor(ctx, params, 'catalogue.edit', 'arrange quick-sale keys');
  const productIds = [...new Set(params.productIds)];
  if (productIds.length > QUICK_KEYS_MAX) throw new RangeError(`at most ${QUICK_KEYS_MAX} quick-sale keys`);

  withTransaction(ctx.db, () => {
    // Refuses an unknown product and one of another tenant.
    for (const productId of productIds) getProduct(ctx.db, productId, tenantId);
    ctx.db.run(CLEAR_KEYS, tenantId);
    productIds.forEach((productId, index) => {
      ctx.db.run(SET_KEY, index + 1, productId);
    });
    ctx.audit({
      ...author,
      action: 'catalogue.quick_keys_set',
      subjectType: 'product',
      subjectId: 'quick_keys',
      detail: { count: productIds.length },
    });
  });
}
