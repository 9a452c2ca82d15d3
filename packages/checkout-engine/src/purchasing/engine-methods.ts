import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { getSupplierRow } from '../customers/supplier-records.ts';
import { lotForReceipt } from '../stock/lots.ts';
import type { TransferContext } from '../transfers/context.ts';
import { averageCost } from './average-cost.ts';
import type { PurchasingContext } from './context.ts';

export const purchasingMethods = {
  purchasingCtx(this: CheckoutEngine): PurchasingContext {
    return {
      ...engineContext(this),
      device: (deviceId, tenantId) => {
        this.getDevice(deviceId, tenantId);
      },
      outletOf: (deviceId, tenantId) => this.getDevice(deviceId, tenantId).outletId,
      supplierRow: (supplierId, tenantId) => getSupplierRow(this.db, supplierId, tenantId),
      product: (productId, tenantId) => this.getProduct(productId, tenantId),
      stockOnHand: (tenantId, outletId, productId) => this.getStockOnHand(tenantId, outletId, productId),
      openShiftId: (tenantId, registerId) => this.getOpenShiftId(tenantId, registerId),
      lotForReceipt: (received) => lotForReceipt(this.stockCtx(), received),
      imeiOverride: {
        check: (check) => this.checkImeiOverride(check),
        record: (plan, operation) => this.recordImeiOverride(plan, operation),
      },
    };
  },

  /** For the area that is built on the receiving of goods. */
  transferCtx(this: CheckoutEngine): TransferContext {
    const { product, stockOnHand, lotForReceipt } = this.purchasingCtx();
    return {
      ...engineContext(this),
      product,
      stockOnHand,
      lotForReceipt,
      device: (deviceId, tenantId) => this.getDevice(deviceId, tenantId),
      businessDate: (tenantId) => this.businessDateNow(tenantId),
    };
  },

  /** Average cost of one unit with four decimals; null before the first receipt at a known cost. */
  averageCost(this: CheckoutEngine, tenantId: string, productId: string): string | null {
    return averageCost(this.purchasingCtx(), tenantId, productId);
  },
};
