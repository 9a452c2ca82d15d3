import type { SerialTracking } from '../catalogue/product-record.ts';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext, reads } from '../contexts.ts';
import { checkSerialForSale, findSerialInStock, listSerials, usesSerials } from './lookup.ts';
import { type FoundSerial, lookupSerials } from './search.ts';
import { applyCloudSerialTransition, retireProductSerials } from './tracking-change.ts';

export const serialMethods = {
  /** Only inside the transaction that turns a product's tracking off. */
  retireProductSerials(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    productId: string,
    staffId: string | null,
  ): void {
    retireProductSerials(engineContext(this), { tenantId, deviceId, productId, staffId });
  },
  /** Only inside the transaction that applies the cloud's catalogue. */
  applyCloudSerialTransition(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    productId: string,
    before: SerialTracking | null,
    after: SerialTracking | null,
  ): void {
    applyCloudSerialTransition(engineContext(this), { tenantId, deviceId, productId, before, after });
  },

  usesSerials: reads(usesSerials),
  checkSerialForSale: reads(checkSerialForSale),
  findSerialInStock: reads(findSerialInStock),
  listSerials: reads(listSerials),
  /** `today` is by default the tenant's business date now. */
  lookupSerials(
    this: CheckoutEngine,
    params: { tenantId: string; query: string; today?: string | undefined },
  ): FoundSerial[] {
    const { tenantId, query, today = this.businessDateNow(tenantId) } = params;
    return lookupSerials(this.db, { tenantId, query, today });
  },
};
