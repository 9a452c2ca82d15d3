import type { CheckoutRequest, TenderRequest, Tip } from '../api/records/sales.ts';
import type { CafePayment, PaymentDialogProps } from './payment-props.ts';

/** What makes a payment safe to send again: the engine books the same ids once. */
export interface CheckoutIds {
  checkoutId: string;
  /** Of the café order that a payment may create. */
  requestId: string;
}

/** A manager's word for a large payment with points. It holds for this amount only. */
export interface PointsApproval {
  approvalId: string;
  /** As the request names it. */
  amount: string;
  approverName: string;
}

/** What the ticket or order brings along, as the selling screen hands it over. */
type PaidTicket = Pick<
  PaymentDialogProps,
  'lines' | 'basketDiscount' | 'draftId' | 'loyaltyCustomerId' | 'priceCustomerId' | 'cafe'
>;

export function checkoutRequest(payment: {
  ids: CheckoutIds;
  ticket: PaidTicket;
  tenders: readonly TenderRequest[];
  creditCustomerId: string;
  tip: Tip | undefined;
  approval: PointsApproval | null;
}): CheckoutRequest {
  const { ids, ticket, tenders, tip, approval } = payment;
  const { lines, basketDiscount, draftId, loyaltyCustomerId, priceCustomerId, cafe } = ticket;
  const onCredit = tenders.some((tender) => tender.method === 'credit');
  const approved = tenders.some(({ method, amount }) => method === 'loyalty' && amount === approval?.amount);
  return {
    checkoutId: ids.checkoutId,
    lines,
    tenders,
    customerId: onCredit ? payment.creditCustomerId : null,
    basketDiscount,
    draftId,
    loyaltyCustomerId,
    ...(priceCustomerId && { priceCustomerId }),
    ...(tip && { tip }),
    ...(approval && approved && { loyaltyApprovalId: approval.approvalId }),
    ...(cafe && cafeCheckoutFields(cafe, ids.requestId)),
  };
}

/** The fields that tell the checkout which café order is paid. */
function cafeCheckoutFields(payment: CafePayment, requestId: string): Partial<CheckoutRequest> {
  switch (payment.kind) {
    case 'now':
      return { cafeOrder: { mode: payment.mode, label: payment.label, requestId } };
    case 'pickup':
      return {
        lines: [],
        draftId: null,
        cafeOrderId: payment.orderId,
        cafeOrderRevision: payment.revision,
      };
    case 'addition':
      return {
        draftId: null,
        cafeAddition: { orderId: payment.orderId, baseRevision: payment.baseRevision },
      };
  }
}
