import type { CafeMenu } from '../cafe/cafe-controller.ts';
import type { PrintJob } from './records/device.ts';
import type { Approval, Approver } from './records/returns.ts';
import type { CheckoutAnswer, CheckoutRequest } from './records/sales.ts';
import { queryString, tillRequests } from './request.ts';

const { get, post } = tillRequests({ sessionAware: false, announcing: true });

/** A café order in a list, as far as other pages read it. */
export interface ListedOrder {
  orderId: string;
  orderNumber: number;
  /** Of the till that took the order, where several tills share the café. */
  orderPrefix?: string;
  /** The name or table that the order is for. */
  label: string | null;
  /** Only on a copy of another till's order. */
  replicaOf?: string;
  holderPrefix?: string | null;
  /** Only for the guests of a table. */
  tableId?: string;
  covers?: number | null;
  serverName?: string | null;
}

/** The menu, with what people may not bear in each article. */
export interface CafeMenuAnswer extends CafeMenu {
  products: readonly (CafeMenu['products'][number] & {
    allergensFr: string | null;
    allergensAr: string | null;
  })[];
}

/** The café's menu and orders. */
export const cafeApi = {
  menu: () => get<CafeMenuAnswer>('/api/cafe/menu'),
  orders: (status: 'open' | 'paid' | 'cancelled') =>
    get<{ orders: readonly ListedOrder[] }>(`/api/cafe/orders${queryString({ status })}`),
  /** A payment that creates, settles or extends an order. */
  checkout: (request: CheckoutRequest) => post<CheckoutAnswer>('/api/checkout', request),
  refundApproval: (orderId: string, body: Approver & { request: object }) =>
    post<Approval>(`/api/cafe/orders/${encodeURIComponent(orderId)}/refund-approval`, body, { silent: true }),
  /** Prints a kitchen ticket that has not come out yet. */
  retryTicket: (ticketId: string) =>
    post<PrintJob>(`/api/cafe/tickets/${encodeURIComponent(ticketId)}/retry`),
};
