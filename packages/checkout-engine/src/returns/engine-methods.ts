import { reads, writes } from '../contexts.ts';
import { acceptCrossTillReservation, getReferenceSale, isLocalSale } from './cross-till-returns.ts';
import { exchange } from './exchange.ts';
import { quoteExchange } from './exchange-quote.ts';
import { approveReturnRequest } from './return-approval.ts';
import { getReturnByReturnId, listReturnsForSale } from './return-record.ts';
import { returnSale } from './return-sale.ts';

export const returnMethods = {
  returnSale: writes(returnSale),
  getReturnByReturnId: reads(getReturnByReturnId),
  listReturnsForSale: reads(listReturnsForSale),

  exchange: writes(exchange),
  quoteExchange: writes(quoteExchange),

  approveReturnRequest: writes(approveReturnRequest),

  // Sales of other tills
  acceptCrossTillReservation: reads(acceptCrossTillReservation),
  getReferenceSale: reads(getReferenceSale),
  isLocalSale: reads(isLocalSale),
};
