import type { SerialTracking } from '../catalogue/product-record.ts';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { type CountSerials, countSerials, type SerialCount } from './count.ts';
import {
  checkSerialForSale,
  findSerialInStock,
  type ListSerials,
  listSerials,
  type ScannedSerial,
  type ScanSerial,
  type SerialForSale,
  type SerialUnit,
  type SerialVerdict,
  usesSerials,
} from './lookup.ts';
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

  countSerials(this: CheckoutEngine, params: CountSerials): SerialCount {
    return countSerials(engineContext(this), params);
  },
  usesSerials(this: CheckoutEngine, tenantId: string): boolean {
    return usesSerials(this.db, tenantId);
  },
  checkSerialForSale(this: CheckoutEngine, params: SerialForSale): SerialVerdict {
    return checkSerialForSale(this.db, params);
  },
  findSerialInStock(this: CheckoutEngine, params: ScanSerial): ScannedSerial | null {
    return findSerialInStock(this.db, params);
  },
  listSerials(this: CheckoutEngine, params: ListSerials): SerialUnit[] {
    return listSerials(this.db, params);
  },
  /** `today` is by default the tenant's business date now. */
  lookupSerials(
    this: CheckoutEngine,
    params: { tenantId: string; query: string; today?: string | undefined },
  ): FoundSerial[] {
    const { tenantId, query, today = this.businessDateNow(tenantId) } = params;
    return lookupSerials(this.db, { tenantId, query, today });
  },
};
