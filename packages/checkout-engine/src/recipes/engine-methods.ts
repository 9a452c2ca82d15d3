import type { CheckoutEngine } from '../checkout-engine.ts';
import { assertNotIngredientCount } from './ingredient-counts.ts';

export const recipeMethods = {
  /** To be called before the stock of a single product is counted. */
  assertNotIngredientCount(this: CheckoutEngine, tenantId: string, productId: string): void {
    assertNotIngredientCount(this.db, tenantId, productId);
  },
};
