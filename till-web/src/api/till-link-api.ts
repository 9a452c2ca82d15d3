import { tillRequests } from './request.ts';

const { get, post } = tillRequests({ sessionAware: false, announcing: false });

/** The tills of one café on the shop's own network. Records are described with the screens that show them. */
export const multiTillApi = {
  status: <Status>() => get<Status>('/api/cafe/multi-till'),
  join: <Status>(address: string, code: string) =>
    post<{ status: Status }>('/api/cafe/multi-till/join', { address, code }),
  leave: <Status>() => post<Status>('/api/cafe/multi-till/leave'),
  takeOver: <Order>(orderId: string, revision: number) =>
    post<{ order: Order }>(`/api/cafe/orders/${encodeURIComponent(orderId)}/take-over`, { revision }),
  exportMenu: () => get<{ file: string; filename: string }>('/api/cafe/menu/export'),
  importMenu: <Result>(file: string, apply: boolean) =>
    post<Result>('/api/cafe/menu/import', { file, apply }),
};

/** Whether another till holds the order, as far as this one knows. Only such an order can be taken over. */
export function heldByOtherTill(order: { status: string; replicaOf?: string | null }): boolean {
  return order.status === 'open' && Boolean(order.replicaOf);
}
