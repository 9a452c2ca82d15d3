import type { Product } from '../catalogue/product-record.ts';
import type { EngineContext } from '../context-types.ts';

export interface SerialContext extends EngineContext {
  /** Refuses an unknown, foreign or revoked device. */
  device(deviceId: string, tenantId: string): { outletId: string };
  businessDate(tenantId: string): string;
  /** Refuses an unknown product and one of another tenant. */
  product(productId: string, tenantId: string): Product;
}
