import type { Product } from '../catalogue/product-record.ts';
import type { EngineContext } from '../context-types.ts';

/**
 * What the operations on stock, lots, families and labels are handed. It cannot queue events: the cloud learns
 * of stock through the documents that move it.
 */
export interface StockContext extends Omit<EngineContext, 'enqueue'> {
  /** With the prices in force now; refuses an unknown product and one of another tenant. */
  product(productId: string, tenantId: string): Product;
}
