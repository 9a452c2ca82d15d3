import { reads, writes } from '../contexts.ts';
import { acceptCrossTillReservation, getReferenceSale, isLocalSale } from './cross-till-returns.ts';
import { exchange, getExchange } from './exchange.ts';
import { quoteExchange } from './exchange-quote.ts';
import { approveReturnRequest } from './return-approval.ts';
import { getReturnByReturnId, listReturnsForSale } from './return-record.ts';
import { refuseCafeSale } from './return-request.ts';
import { returnSale } from './return-sale.ts';
import { saleLineAllowances } from './returned-lines.ts';

export const returnMethods = {
  returnSale: writes(returnSale),
  getReturnByReturnId: reads(getReturnByReturnId),
  listReturnsForSale: reads(listReturnsForSale),
  saleLineAllowances: reads(saleLineAllowances),
  refuseCafeSale: reads(refuseCafeSale),

  exchange: writes(exchange),
  quoteExchange: writes(quoteExchange),
  getExchange: reads(getExchange),

  approveReturnRequest: writes(approveReturnRequest),

  // Sales of other tills
  acceptCrossTillReservation: reads(acceptCrossTillReservation),
  getReferenceSale: reads(getReferenceSale),
  isLocalSale: reads(isLocalSale),
};
