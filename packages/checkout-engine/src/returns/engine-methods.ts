import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import { type Exchange, type ExchangeRequest, exchange, getExchange } from './exchange.ts';
import { type ExchangeQuote, quoteExchange } from './exchange-quote.ts';
import type { GoodsToExchange } from './exchange-settlement.ts';
import { getReturnByReturnId, listReturnsForSale, type Return } from './return-record.ts';
import { type ReturnRequest, refuseCafeSale } from './return-request.ts';
import { returnSale } from './return-sale.ts';
import { type LineAllowance, saleLineAllowances } from './returned-lines.ts';

export const returnMethods = {
  returnSale(this: CheckoutEngine, request: ReturnRequest): Return {
    return returnSale(engineContext(this), request);
  },
  getReturnByReturnId(this: CheckoutEngine, tenantId: string, returnId: string): Return | null {
    return getReturnByReturnId(this.db, tenantId, returnId);
  },
  listReturnsForSale(this: CheckoutEngine, tenantId: string, saleId: string): Return[] {
    return listReturnsForSale(this.db, tenantId, saleId);
  },
  /** What of each line of a sale can still come back. */
  saleLineAllowances(this: CheckoutEngine, saleId: string): LineAllowance[] {
    return saleLineAllowances(this.db, saleId);
  },
  refuseCafeSale(this: CheckoutEngine, tenantId: string, saleId: string): void {
    refuseCafeSale(this.db, tenantId, saleId);
  },

  exchange(this: CheckoutEngine, request: ExchangeRequest): Exchange {
    return exchange(engineContext(this), request);
  },
  quoteExchange(this: CheckoutEngine, request: GoodsToExchange): ExchangeQuote {
    return quoteExchange(engineContext(this), request);
  },
  getExchange(this: CheckoutEngine, tenantId: string, exchangeId: string): Exchange | null {
    return getExchange(this.db, tenantId, exchangeId);
  },
};
