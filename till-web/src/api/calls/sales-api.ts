/*
 * Carries a sale from the first quote to what may follow it. Baskets are priced, checked out or
 * parked as drafts; returns, exchanges and tip reversals then correct a booked sale, and the shift
 * calls keep the cash drawer. `till-api.ts` spreads these functions into `tillApi`, so a name used
 * here must not recur in its other groups. Quotes and approvals are sent as `silent`, the option
 * that keeps a POST from being announced as a change.
 */
import type {
  ApprovalRequest,
  ExchangeQuoteRequest,
  ExchangeRequest,
  ManagerApprovalRequest,
  ReturnRequest,
} from '../records/returns.ts';
import type { CheckoutRequest, Discount, ParkBasketRequest, SaleLineRequest } from '../records/sales.ts';
import type { CashMovementKind } from '../records/shift.ts';
import { call } from '../request.ts';
import type { Body, Fields } from '../routes.ts';

/** The part of `tillApi` about baskets, sales, what corrects them, and the cash drawer. */
export const saleOperations = {
  // `null`, `undefined` and '' all leave `priceCustomerId` out of the body. Without a `cafeOrder`
  // the last spread adds nothing, so a plain basket is sent with just its lines and discount.
  quote: (
    lines: readonly SaleLineRequest[],
    basketDiscount: Discount | null,
    priceCustomerId?: string | null,
    cafeOrder?: Pick<Body<'POST /api/quote'>, 'cafeOrderId' | 'cafeOrderRevision'>,
  ) =>
    call(
      'POST /api/quote',
      {
        lines,
        basketDiscount,
        ...(priceCustomerId && { priceCustomerId }),
        ...cafeOrder,
      },
      { silent: true },
    ),
  // To ask `bookedCheckout` after a lost answer, the caller must know the checkout's id beforehand
  // and keep it.
  checkout: (request: CheckoutRequest) => call('POST /api/checkout', request),
  /** What a checkout whose answer got lost would have said; `null` while it is not booked. */
  bookedCheckout: (checkoutId: string) => call('GET /api/checkouts/:checkoutId', { checkoutId }),
  sales: (filter: Fields<'GET /api/sales'> = {}) => call('GET /api/sales', filter),
  sale: (saleId: string) => call('GET /api/sales/:saleId', { saleId }),
  receipt: (saleId: string) => call('GET /api/sales/:saleId/receipt', { saleId }),

  drafts: () => call('GET /api/drafts'),
  parkBasket: (draft: ParkBasketRequest) => call('POST /api/drafts', draft),
  resumeDraft: (draftId: string) => call('POST /api/drafts/:draftId/resume', { draftId }),
  cancelDraft: (draftId: string, reason?: string) =>
    call('POST /api/drafts/:draftId/cancel', { draftId, reason }),

  returnSale: (request: ReturnRequest) => call('POST /api/returns', request),
  approve: (request: ApprovalRequest) => call('POST /api/approvals', request, { silent: true }),
  approveManager: (request: ManagerApprovalRequest) =>
    call('POST /api/approvals/manager', request, { silent: true }),
  creditNote: (returnId: string) => call('GET /api/returns/:returnId/credit-note', { returnId }),
  quoteExchange: (request: ExchangeQuoteRequest) =>
    call('POST /api/exchanges/quote', request, { silent: true }),
  exchange: (request: ExchangeRequest) => call('POST /api/exchanges', request),

  shift: () => call('GET /api/shift'),
  openShift: (openingFloat: string) => call('POST /api/shift/open', { openingFloat }),
  // An empty `accountId` means no account and is left out of the body. `movementId` comes from the
  // caller, not from here, so a repeated attempt can carry the same id.
  cashMovement: (
    kind: CashMovementKind,
    amount: string,
    note: string,
    accountId: string,
    movementId: string,
  ) => call('POST /api/shift/cash', { kind, amount, note, ...(accountId && { accountId }), movementId }),
  /** `acknowledge` closes although orders sent to the kitchen are still unpaid. */
  closeShift: (countedCash: string, acknowledge = false, requestId?: string) =>
    call(
      'POST /api/shift/close',
      { countedCash, ...(acknowledge && { acknowledgeOpenOrders: true }) },
      { requestId },
    ),

  tipSetting: () => call('GET /api/settings/tips'),
  setTipSetting: (enabled: boolean) => call('POST /api/settings/tips', { enabled }),
  // `approver` has the type of that field in the route, and stays `undefined` when nobody else
  // approves.
  reverseTip: (saleId: string, approver?: Fields<'POST /api/sales/:saleId/tip-reversal'>['approver']) =>
    call('POST /api/sales/:saleId/tip-reversal', { saleId, approver }),
};
