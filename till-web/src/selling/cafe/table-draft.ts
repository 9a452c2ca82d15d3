import { forgetStoredTicket, sessionStore } from '../../base/storage.ts';
import { forgetOrderSession, readOrderSession } from './stored-order.ts';

/** A table whose order was begun on this till and not sent to the kitchen yet. */
export interface TableDraft {
  tableId: string;
  label: string;
  /** Lines in the basket. */
  items: number;
}

export function tableDraftInfo(): TableDraft | null {
  const { table, editing } = readOrderSession();
  if (!table || editing) return null;
  const basket = sessionStore.readJson('kavru.cart.v1');
  const { tableId, label } = table;
  return { tableId, label, items: Array.isArray(basket) ? basket.length : 0 };
}

export function discardTableDraft(): void {
  if (!tableDraftInfo()) return;
  forgetStoredTicket();
  forgetOrderSession();
}
