import type { MobileMoneyProvider, ReturnReasonCode } from '@kavru/domain/payment-methods';
import type { CreditNote, Receipt } from './documents.ts';
import type { PriceGroup, Sale, SaleLineRequest, TenderRequest, Tip } from './sales.ts';

export interface ReturnLineRequest {
  originalLineId: string;
  quantity: string;
  serials?: readonly string[];
}

export interface ReturnRequest {
  returnId: string;
  originalSaleId: string;
  reason: string;
  reasonCode?: ReturnReasonCode;
  lines: readonly ReturnLineRequest[];
  notPreparedLineIds?: readonly string[];
  refundMobileMoney?: { provider: MobileMoneyProvider; reference: string };
  approvalId?: string;
}

export interface PostedReturn {
  returnId: string;
  originalSaleId: string;
  postedAt: string;
  creditNoteNumber: string | null;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  /** What goes back over the counter. A return listed with its sale lacks this field and the next. */
  refundCash?: string;
  refundToCredit?: string;
  refundToPoints?: string;
  refundToMobileMoney?: string;
  mobileMoneyRefund?: { provider: MobileMoneyProvider; reference: string };
}

export interface ExchangeRequest {
  exchangeId: string;
  returnId: string;
  saleCheckoutId: string;
  originalSaleId: string;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  returnLines: readonly ReturnLineRequest[];
  newLines: readonly SaleLineRequest[];
  tenders: readonly TenderRequest[];
  customerId?: string;
  notPreparedLineIds?: readonly string[];
  approvalId?: string;
}

export interface ExchangeQuoteRequest {
  originalSaleId: string;
  reason?: string;
  returnLines: readonly ReturnLineRequest[];
  newLines?: readonly SaleLineRequest[];
}

export interface ExchangeAmounts {
  refundTotal: string;
  newTotal: string;
  netDue: string;
  netRefund: string;
}

export interface ExchangeQuote extends ExchangeAmounts {
  priceGroup?: PriceGroup;
  newLines?: readonly { productId: string; unitPrice: string; listUnitPrice?: string }[];
}

export interface ExchangeAnswer extends ExchangeAmounts {
  exchangeId: string;
  return: PostedReturn;
  sale: Sale;
  receiptText: string;
  receipt: Receipt;
  creditNote: CreditNote;
}

export interface Approver {
  approverStaffId: string;
  pin: string;
  totpCode?: string;
}

/** A manager's word for exactly this request. */
export type ApprovalRequest = Approver &
  ({ kind: 'return'; request: ReturnRequest } | { kind: 'exchange'; request: ExchangeRequest });

export type ManagerApprovalRequest = Approver &
  (
    | {
        kind: 'imei_override';
        subject: { reason: string; serials: readonly { productId: string; serial: string }[] };
      }
    | { kind: 'loyalty_redeem'; subject: { checkoutId: string; customerId: string; amount: string } }
  );

export interface Approval {
  approvalId: string;
  approvedByStaffId: string;
  approverName: string | null;
  expiresAt: string;
}

export interface TipReversal {
  reversalId: string;
  saleId: string;
  amount: string;
  method: Tip['method'];
  approvedByStaffId: string;
}
