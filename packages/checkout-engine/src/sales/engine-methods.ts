import type { FiscalResult } from '@kavru/domain/fiscal';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import type { SalesDocumentsContext } from '../documents/context.ts';
import type { ExpensesContext } from '../expenses/context.ts';
import { checkout } from './checkout.ts';
import { type FiscalSubject, recordFiscalResult } from './fiscal-result.ts';
import { type ListRecentSales, listRecentSales, type SaleSummary } from './recent-sales.ts';
import { getCrossTillSale, getSaleByCheckoutId, getSaleById } from './sale-record.ts';
import { assertPricingAuthority } from './sale-request.ts';
import type { Sale, SaleRequest } from './sale-types.ts';
import { tillMethods } from './till-methods.ts';

export const saleMethods = {
  ...tillMethods,

  checkout(this: CheckoutEngine, request: SaleRequest): Sale {
    return checkout(engineContext(this), request);
  },
  getSaleById(this: CheckoutEngine, tenantId: string, saleId: string): Sale | null {
    return getSaleById(this.db, tenantId, saleId);
  },
  getSaleByCheckoutId(this: CheckoutEngine, tenantId: string, checkoutId: string): Sale | null {
    return getSaleByCheckoutId(this.db, tenantId, checkoutId);
  },
  getCrossTillSale(this: CheckoutEngine, tenantId: string, saleId: string): Sale | null {
    return getCrossTillSale(this.db, tenantId, saleId);
  },
  listRecentSales(this: CheckoutEngine, tenantId: string, options?: ListRecentSales): SaleSummary[] {
    return listRecentSales(this.db, tenantId, options);
  },
  recordFiscalResult(
    this: CheckoutEngine,
    tenantId: string,
    deviceId: string,
    subject: FiscalSubject,
    result: FiscalResult,
  ): void {
    recordFiscalResult(engineContext(this), { tenantId, deviceId, subject, result });
  },

  // For the two areas that are built on sales

  expensesCtx(this: CheckoutEngine): ExpensesContext {
    return {
      ...engineContext(this),
      device: (deviceId, tenantId) => this.getDevice(deviceId, tenantId),
      openShiftId: (tenantId, registerId) => this.getOpenShiftId(tenantId, registerId),
      businessDate: (tenantId) => this.businessDateNow(tenantId),
      periodMargin: (tenantId, from, to) => this.periodGrossMargin({ tenantId, from, to }),
    };
  },
  salesDocumentsCtx(this: CheckoutEngine): SalesDocumentsContext {
    return {
      ...engineContext(this),
      device: (deviceId, tenantId) => this.getDevice(deviceId, tenantId),
      sale: (tenantId, saleId) => this.getSaleById(tenantId, saleId),
      product: (productId, tenantId) => this.getProduct(productId, tenantId),
      quote: (tenantId, lines, basketDiscount, deviceId, customerId, staffId) => {
        assertPricingAuthority(engineContext(this), lines, basketDiscount, staffId);
        const priceCustomerId = this.groupPricingCustomer(tenantId, customerId);
        return this.quote(tenantId, lines, basketDiscount, { deviceId, staffId, priceCustomerId });
      },
      park: (basket) => this.parkBasket(basket),
      customerExists: (customerId, tenantId) => {
        this.getCustomerRow(customerId, tenantId);
      },
      businessDate: (tenantId) => this.businessDateNow(tenantId),
      countryPack: (tenantId) => this.getCountryPack(tenantId),
    };
  },
};
