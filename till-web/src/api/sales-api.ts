/*
 * Turns typed calls about baskets, sales, returns, exchanges, shifts and tips into one GET or POST
 * each. Ids go escaped into the path, filters into the query and the rest into the body. The
 * object is spread into `tillApi`, so its names share one space with the other groups there.
 * Operations marked `silent` do not tell other screens that data changed.
 */
import type { CreditNote, Receipt } from './records/documents.ts';
import type {
  Approval,
  ApprovalRequest,
  ExchangeAnswer,
  ExchangeQuote,
  ExchangeQuoteRequest,
  ExchangeRequest,
  ManagerApprovalRequest,
  PostedReturn,
  ReturnRequest,
  TipReversal,
} from './records/returns.ts';
import type {
  CheckoutAnswer,
  CheckoutRequest,
  Discount,
  ParkBasketRequest,
  ParkedBasket,
  Quote,
  SaleDetail,
  SaleLineRequest,
  SaleSummary,
} from './records/sales.ts';
import type { CashMovementKind, Shift, ShiftAnswer, ShiftTips } from './records/shift.ts';
import { apiGet, apiPost, queryString } from './request.ts';

/**
 * Keeps an id within its own path segment: "c/1" becomes "c%2F1".
 */
const id = encodeURIComponent;

/** The part of `tillApi` about baskets, sales, what corrects them, and the cash drawer. */
export const saleOperations = {
  // Silent, since pricing a basket stores nothing and would otherwise make other screens reload. A
  // null or empty `priceCustomerId` is left out of the body, while a missing basket discount is
  // sent as null.
  quote: (
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null,
    priceCustomerId?: string | null,
  ) =>
    apiPost<Quote>(
      '/api/quote',
      { lines, basketDiscount, ...(priceCustomerId && { priceCustomerId }) },
      { silent: true },
    ),
  checkout: (request: CheckoutRequest) => apiPost<CheckoutAnswer>('/api/checkout', request),
  // Without a filter the query is empty and the path stays "/api/sales"; filters that are
  // undefined are skipped one by one.
  sales: (filter: { date?: string | undefined; q?: string | undefined; limit?: number | undefined } = {}) =>
    apiGet<readonly SaleSummary[]>(`/api/sales${queryString(filter)}`),
  sale: (saleId: string) => apiGet<SaleDetail>(`/api/sales/${id(saleId)}`),
  receipt: (saleId: string) => apiGet<Receipt>(`/api/sales/${id(saleId)}/receipt`),

  drafts: () => apiGet<{ drafts: readonly ParkedBasket[] }>('/api/drafts'),
  parkBasket: (draft: ParkBasketRequest) => apiPost<ParkedBasket>('/api/drafts', draft),
  resumeDraft: (draftId: string) => apiPost<ParkedBasket>(`/api/drafts/${id(draftId)}/resume`),
  // Without a reason the field is undefined, and JSON leaves such a field out.
  cancelDraft: (draftId: string, reason?: string) =>
    apiPost<ParkedBasket>(`/api/drafts/${id(draftId)}/cancel`, { reason }),

  returnSale: (request: ReturnRequest) =>
    apiPost<PostedReturn & { creditNote: CreditNote }>('/api/returns', request),
  // An approval by itself changes no sale or stock on another screen, so it is silent; the return
  // or exchange it serves is not.
  approve: (request: ApprovalRequest) => apiPost<Approval>('/api/approvals', request, { silent: true }),
  approveManager: (request: ManagerApprovalRequest) =>
    apiPost<Approval>('/api/approvals/manager', request, { silent: true }),
  creditNote: (returnId: string) => apiGet<CreditNote>(`/api/returns/${id(returnId)}/credit-note`),
  quoteExchange: (request: ExchangeQuoteRequest) =>
    apiPost<ExchangeQuote>('/api/exchanges/quote', request, { silent: true }),
  exchange: (request: ExchangeRequest) => apiPost<ExchangeAnswer>('/api/exchanges', request),

  shift: () => apiGet<ShiftAnswer>('/api/shift'),
  // Amounts travel as text, here and in the other cash calls, which avoids the rounding of
  // floating-point numbers.
  openShift: (openingFloat: string) => apiPost<{ shift: Shift }>('/api/shift/open', { openingFloat }),
  // `accountId` is sent only when it is given and not empty.
  cashMovement: (kind: CashMovementKind, amount: string, note: string, accountId?: string) =>
    apiPost<{ ok: true }>('/api/shift/cash', { kind, amount, note, ...(accountId && { accountId }) }),
  /** `acknowledge` closes although orders sent to the kitchen are still unpaid. */
  closeShift: (countedCash: string, acknowledge = false) =>
    apiPost<{ shift: Shift; tips?: ShiftTips }>('/api/shift/close', {
      countedCash,
      ...(acknowledge && { acknowledgeOpenOrders: true }),
    }),

  tipSetting: () => apiGet<{ enabled: boolean }>('/api/settings/tips'),
  setTipSetting: (enabled: boolean) => apiPost<{ enabled: boolean }>('/api/settings/tips', { enabled }),
  // Without an approver the body is an empty object, not `approver: undefined`.
  reverseTip: (saleId: string, approver?: { staffId: string; pin: string; totpCode?: string }) =>
    apiPost<TipReversal>(`/api/sales/${id(saleId)}/tip-reversal`, approver ? { approver } : {}),
};
