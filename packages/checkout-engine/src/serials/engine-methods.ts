import type { CheckoutEngine } from '../checkout-engine.ts';
import { withDb } from '../contexts.ts';
import { type FoundSerial, lookupSerials } from './lookup.ts';
import { checkSerialForSale, findSerialInStock, listSerials, usesSerials } from './serials-for-sale.ts';

export const serialMethods = {
  usesSerials: withDb(usesSerials),
  checkSerialForSale: withDb(checkSerialForSale),
  findSerialInStock: withDb(findSerialInStock),
  listSerials: withDb(listSerials),
  /** `today` is by default the tenant's business date now. */
  lookupSerials(
    this: CheckoutEngine,
    params: { tenantId: string; query: string; today?: string | undefined },
  ): FoundSerial[] {
    const { tenantId, query, today = this.businessDateNow(tenantId) } = params;
    return lookupSerials(this.db, { tenantId, query, today });
  },
};
