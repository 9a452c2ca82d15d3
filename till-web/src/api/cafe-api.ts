import type { Approver } from './records/returns.ts';
import type { CheckoutRequest } from './records/sales.ts';
import { tillRequests } from './request.ts';
import type { Answer, Body } from './routes.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

/** A café order in a list, as far as other pages read it. */
export type ListedOrder = Answer<'GET /api/cafe/orders'>['orders'][number];
export type CafeRefundRequest = Body<'POST /api/cafe/orders/:orderId/refund-approval'>['request'];
export type CafeMenuAnswer = Answer<'GET /api/cafe/menu'>;

/** The café's menu and orders. */
export const cafeApi = {
  menu: () => call('GET /api/cafe/menu'),
  orders: (status: 'open' | 'paid' | 'cancelled') => call('GET /api/cafe/orders', { status }),
  /** A payment that creates, settles or extends an order. */
  checkout: (request: CheckoutRequest) => call('POST /api/checkout', request),
  refundApproval: (orderId: string, body: Approver & { request: CafeRefundRequest }) =>
    call('POST /api/cafe/orders/:orderId/refund-approval', { ...body, orderId }, { silent: true }),
  /** Prints a kitchen ticket that has not come out yet. */
  retryTicket: (ticketId: string) => call('POST /api/cafe/tickets/:ticketId/retry', { ticketId }),
};
