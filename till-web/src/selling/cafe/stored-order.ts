import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { sessionStore } from '../../base/storage.ts';
import type { OrderSession } from './order-session.ts';

const KEY = 'kavru.cafe.order.v1';

export const FRESH_ORDER: OrderSession = { mode: 'sur_place', label: '', editing: null, adding: null };

/** The order that an earlier load of the page, or the floor, has left for the ticket. What cannot be read is none. */
export function readOrderSession(): OrderSession {
  const stored = sessionStore.readJson(KEY);
  return isRecord(stored) && isReadable(stored) ? { ...FRESH_ORDER, ...stored } : FRESH_ORDER;
}

/** A screen that fails on what it reads here would do so again after each reload. */
function isReadable({ label = '', editing, adding, table }: JsonRecord): boolean {
  return (
    typeof label === 'string' && [editing, adding, table].every((part) => part == null || isRecord(part))
  );
}

/** Whether it is really kept. */
export function storeOrderSession(session: OrderSession): boolean {
  const { mode, label, editing, adding, table, unansweredSend } = session;
  if (editing || adding || table || unansweredSend || label !== '' || mode !== FRESH_ORDER.mode) {
    return sessionStore.write(KEY, JSON.stringify(session));
  }
  forgetOrderSession();
  return true;
}

export function forgetOrderSession(): void {
  sessionStore.remove(KEY);
}
