import type { CheckoutRequest, TenderRequest, Tip } from '../api/records/sales.ts';
import type { CafePayment } from '../cafe/cafe-controller.ts';
import { newUuid } from '../rules/new-uuid.ts';
import type { PaymentDialogProps } from '../selling/neighbours.ts';
import { sessionStore } from '../shell/storage.ts';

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
export function cafeCheckoutFields(payment: CafePayment, requestId: string): Partial<CheckoutRequest> {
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

/**
 * New ids for each payment, with one exception. When the engine never answered, the sale may be booked: whoever
 * then closes the dialog or reloads the page and pays the same ticket again must not book it twice.
 */
export function checkoutIdsFor(ticketKey: string): CheckoutIds {
  const unanswered = readUnanswered();
  if (unanswered?.ticketKey === ticketKey) return unanswered;
  return { checkoutId: newUuid(), requestId: newUuid() };
}

/**
 * Called before the payment is sent: from then on it may be booked. True when it was sent before without an answer and
 * has changed since, so that the engine may have booked what is no longer on the screen.
 */
export function keepUntilAnswered(ticketKey: string, ids: CheckoutIds, request: CheckoutRequest): boolean {
  const before = readUnanswered();
  const sent = JSON.stringify(request);
  const changed = before?.checkoutId === ids.checkoutId && (before.changed || before.sent !== sent);
  const { checkoutId, requestId } = ids;
  const unanswered: Unanswered = { ticketKey, checkoutId, requestId, sent, changed };
  sessionStore.write('kavru.checkout.unanswered', JSON.stringify(unanswered));
  return changed;
}

export function markAnswered(): void {
  sessionStore.remove('kavru.checkout.unanswered');
}

interface Unanswered extends CheckoutIds {
  ticketKey: string;
  /** The latest request. */
  sent: string;
  /** Whether an earlier one said something else. */
  changed: boolean;
}

function readUnanswered(): Unanswered | null {
  const kept = sessionStore.readJson('kavru.checkout.unanswered') as Unanswered | null;
  return typeof kept?.checkoutId === 'string' && typeof kept.requestId === 'string' ? kept : null;
}
