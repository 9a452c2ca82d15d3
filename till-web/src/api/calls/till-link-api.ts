import { tillRequests } from '../request.ts';

const call = tillRequests({ sessionAware: false, announcing: false });

/** The tills of one café on the shop's own network. */
export const multiTillApi = {
  status: () => call('GET /api/cafe/multi-till'),
  join: (address: string, code: string) => call('POST /api/cafe/multi-till/join', { address, code }),
  leave: () => call('POST /api/cafe/multi-till/leave'),
  takeOver: (orderId: string, revision: number) =>
    call('POST /api/cafe/orders/:orderId/take-over', { orderId, revision }),
  exportMenu: () => call('GET /api/cafe/menu/export'),
  importMenu: (file: string, apply: boolean) => call('POST /api/cafe/menu/import', { file, apply }),
};

/** Whether another till holds the order, as far as this one knows. Only such an order can be taken over. */
export function heldByOtherTill(order: { status: string; replicaOf?: string | null }): boolean {
  return order.status === 'open' && Boolean(order.replicaOf);
}
