import type { PostingRequest } from '@kavru/checkout-engine/devices/identity';
import type { ExchangeRequest } from '@kavru/checkout-engine/returns/exchange';
import type { ReturnRequest } from '@kavru/checkout-engine/returns/return-request';
import { renderReceiptText } from '@kavru/checkout-engine/sales/receipt-text';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { opt, required, str, textIfSet } from '../http/fields.ts';
import type { RouteModule, Till } from '../http/route-context.ts';
import { creditNoteFor, receiptFor, returnOr404 } from '../printing/documents.ts';
import { parseLines } from '../requests/basket-lines.ts';
import {
  parseNotPrepared,
  parseReason,
  parseRefundMobileMoney,
  parseReturnLines,
} from '../requests/returns.ts';
import { parseTenders } from '../requests/tenders.ts';

/** A posted sale is never changed. What was wrong with it is corrected by a document of its own. */
export const returnRoutes: RouteModule = (route, till) => {
  const { engine, sharedTills } = till;

  route('POST', '/api/returns', 'auth', async ({ poster, body }) => {
    const request = buildReturnRequest(till, poster, body);
    const { returnId, originalSaleId, lines } = request;
    await sharedTills.beforeReturn({ returnId, originalSaleId, lines });
    const posted = engine.returnSale({ ...request, approvalId: textIfSet(body.approvalId) });
    return { ...posted, creditNote: creditNoteFor(till, posted, 'original') };
  });

  route('GET', '/api/returns/:returnId/credit-note', 'auth', ({ params }) =>
    creditNoteFor(till, returnOr404(till, params.returnId), 'duplicate'),
  );

  // Without new goods it tells what a plain refund would give back.
  route('POST', '/api/exchanges/quote', 'auth', ({ poster, body }) =>
    engine.quoteExchange({
      ...poster,
      businessDate: till.businessDate(),
      ...required(body, 'originalSaleId'),
      reason: typeof body.reason === 'string' ? body.reason : '',
      returnLines: parseReturnLines(body.returnLines),
      newLines: Array.isArray(body.newLines) && body.newLines.length > 0 ? parseLines(body.newLines) : [],
    }),
  );

  route('POST', '/api/exchanges', 'auth', ({ poster, body }) => {
    const request = buildExchangeRequest(till, poster, body);
    const exchanged = engine.exchange({ ...request, approvalId: textIfSet(body.approvalId) });
    return {
      ...exchanged,
      receiptText: renderReceiptText(exchanged.sale),
      receipt: receiptFor(till, exchanged.sale, 'original'),
      creditNote: creditNoteFor(till, exchanged.return, 'original'),
    };
  });

  route('POST', '/api/sales/:saleId/tip-reversal', 'auth', ({ poster, params, body: { approver } }) =>
    engine.reverseTip({
      ...poster,
      ...params,
      businessDate: till.businessDate(),
      approver: isRecord(approver)
        ? {
            staffId: str(approver.staffId, 'approver.staffId'),
            pin: str(approver.pin, 'approver.pin'),
            totpCode: opt(approver.totpCode),
          }
        : null,
    }),
  );
};

// A manager approves a request before it is posted, and the approval is good for that request alone. So whoever asks and
// whoever posts reads the body with the same function.

export function buildReturnRequest(till: Till, poster: PostingRequest, body: JsonRecord): ReturnRequest {
  const pack = till.engine.getCountryPack(till.config.tenantId);
  return {
    ...required(body, 'returnId', 'originalSaleId'),
    ...poster,
    businessDate: till.businessDate(),
    ...parseReason(body),
    lines: parseReturnLines(body.lines),
    ...parseNotPrepared(body),
    ...parseRefundMobileMoney(body, pack),
  };
}

export function buildExchangeRequest(till: Till, poster: PostingRequest, body: JsonRecord): ExchangeRequest {
  const pack = till.engine.getCountryPack(till.config.tenantId);
  return {
    ...required(body, 'exchangeId', 'returnId', 'saleCheckoutId', 'originalSaleId'),
    ...poster,
    businessDate: till.businessDate(),
    ...parseReason(body),
    returnLines: parseReturnLines(body.returnLines),
    newLines: parseLines(body.newLines),
    tenders: parseTenders(body.tenders, pack),
    customerId: textIfSet(body.customerId),
    ...parseNotPrepared(body),
  };
}
