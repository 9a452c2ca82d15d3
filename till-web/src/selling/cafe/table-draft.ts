import { forgetStoredTicket, sessionStore } from '../../base/storage.ts';
import type { OrderSession } from './order-session.ts';

/** A table whose order was begun on this till and not sent to the kitchen yet. */
export interface TableDraft {
  tableId: string;
  label: string;
  /** Lines in the basket. */
  items: number;
}

export function tableDraftInfo(): TableDraft | null {
  const order = sessionStore.readJson('kavru.cafe.order.v1') as Partial<OrderSession> | null;
  if (!order?.table || order.editing) return null;
  const basket = sessionStore.readJson('kavru.cart.v1');
  const { tableId, label } = order.table;
  return { tableId, label, items: Array.isArray(basket) ? basket.length : 0 };
}

export function discardTableDraft(): void {
  if (!tableDraftInfo()) return;
  forgetStoredTicket();
  sessionStore.remove('kavru.cafe.order.v1');
}
