/*
 * Gathers the return, exchange and cross-till functions into one object of engine methods, each
 * wrapped so that callers needn't pass the context or database themselves.
 */
import { withContext, withDb } from '../contexts.ts';
import { acceptCrossTillReservation, getReferenceSale, isLocalSale } from './cross-till-returns.ts';
import { exchange } from './exchange.ts';
import { quoteExchange } from './exchange-quote.ts';
import { approveReturnRequest } from './return-approval.ts';
import { getReturnByReturnId, listReturnsForSale } from './return-record.ts';
import { returnSale } from './return-sale.ts';

/**
 * The wrapper must match the function's first parameter: quoteExchange takes the whole engine
 * context, getReferenceSale just the database.
 */
export const returnMethods = {
  returnSale: withContext(returnSale),
  getReturnByReturnId: withDb(getReturnByReturnId),
  listReturnsForSale: withDb(listReturnsForSale),

  exchange: withContext(exchange),
  quoteExchange: withContext(quoteExchange),

  approveReturnRequest: withContext(approveReturnRequest),

  // Sales of other tills
  acceptCrossTillReservation: withDb(acceptCrossTillReservation),
  getReferenceSale: withDb(getReferenceSale),
  isLocalSale: withDb(isLocalSale),
};
