import { useRef, useState } from 'react';
import type { OrderMode, SaleLineRequest } from '../../api/records/sales.ts';
import type { Body } from '../../api/routes.ts';
import { forgetStoredTicket } from '../../base/storage.ts';
import { type BasketLine, basketToRequestLines } from '../../basket/basket.ts';
import { trimDecimal } from '../../format/exact-numbers.ts';
import { loadStoredBasket } from '../ticket/use-ticket.ts';
import { FRESH_ORDER, readOrderSession, storeOrderSession } from './stored-order.ts';

/** What the ticket is to the café: a new order, the change of a sent one, an addition to a paid one, a table's check. */
export interface OrderSession {
  mode: OrderMode;
  label: string;
  editing: EditedOrder | null;
  adding: KnownOrder | null;
  table?: SessionTable | null;
  /** The check that the floor chose, until the selling screen has loaded it. */
  openOrderId?: string | null;
  /** The order of its table that was set aside before it was sent, until it is on the ticket again. */
  openDraftId?: string | null;
  /** The new order that the kitchen may have, from the moment it is sent until the engine has answered. */
  unansweredSend?: Body<'POST /api/cafe/orders'> | null;
  /** The ticket as it was when that order was first sent. */
  sentBasket?: readonly BasketLine[];
}

export interface KnownOrder {
  orderId: string;
  /** As the customer was told it. */
  orderNumber: string;
  baseRevision: number;
  businessDate: string;
}

export interface EditedOrder extends KnownOrder {
  status: 'open' | 'paid';
  /** The `orderContentKey` of what the kitchen has. */
  loadedKey: string;
  /** How much of each line was sent, by its `cafeLineId`. */
  loadedQty?: Readonly<Record<string, string>>;
  /** A tax changed since it was sent: it must be sent again before it can be paid. */
  unpayable?: true;
}

export interface SessionTable {
  tableId: string;
  label: string;
  covers: number | null;
  serverStaffId: string | null;
  serverName: string | null;
}

export interface SessionState {
  session: OrderSession;
  /** For whoever has waited for an answer meanwhile. */
  latest: () => OrderSession;
  replace: (session: OrderSession) => void;
  change: (changes: Partial<OrderSession>) => void;
}

/** Stored as it changes and never by an effect, which would write back what leaving the screen has just removed. */
export function useOrderSession(): SessionState {
  const [session, setSession] = useState(readOrderSession);
  const latest = useRef(session);
  function replace(next: OrderSession): void {
    latest.current = next;
    storeOrderSession(next);
    setSession(next);
  }
  return {
    session,
    latest: () => latest.current,
    replace,
    change: (changes) => replace({ ...latest.current, ...changes }),
  };
}

/** The lines of an order as they are sent. */
export function orderLines(basket: readonly BasketLine[]): SaleLineRequest[] {
  return basketToRequestLines(basket).map((line) => ({ ...line, quantity: trimDecimal(line.quantity) }));
}

/** Equal for tickets that ask the same of the kitchen. */
export function orderContentKey(basket: readonly BasketLine[], mode: OrderMode, label: string): string {
  return JSON.stringify([orderLines(basket), mode, label.trim()]);
}

export function isChanged({ editing, mode, label }: OrderSession, basket: readonly BasketLine[]): boolean {
  return editing !== null && editing.loadedKey !== orderContentKey(basket, mode, label);
}

/** A check with nothing to send gives way, even to itself: a colleague may have added to it since. */
function givesWay(session: OrderSession, basket: readonly BasketLine[]): boolean {
  const { table, editing } = session;
  return Boolean(table && editing && (basket.length === 0 || !isChanged(session, basket)));
}

/** Whether the ticket must be sent, parked or cleared before another table's can be made. */
export function ticketHoldsWork(): boolean {
  const session = readOrderSession();
  const basket = loadStoredBasket();
  const { editing, adding } = session;
  return !givesWay(session, basket) && (basket.length > 0 || editing !== null || adding !== null);
}

/** Puts the ticket on a table, before the selling screen opens. False while it holds work that would be lost. */
export function startTableOrder(table: SessionTable, orderId?: string | null, openDraftId?: string): boolean {
  const session = readOrderSession();
  const basket = loadStoredBasket();
  const { editing, adding } = session;
  if (!givesWay(session, basket)) {
    if (session.table?.tableId === table.tableId && editing?.orderId === (orderId ?? undefined)) return true;
    if (basket.length > 0 || editing || adding) return false;
  }
  const opened = { openOrderId: orderId ?? null, ...(openDraftId && { openDraftId }) };
  if (!storeOrderSession({ ...FRESH_ORDER, label: table.label, table, ...opened })) return false;
  forgetStoredTicket();
  return true;
}

/** The table whose check is being made and has not been sent yet. */
export function currentTableId(): string | null {
  const { table, editing } = readOrderSession();
  return table && !editing ? table.tableId : null;
}
