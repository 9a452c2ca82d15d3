import { MINUTE_MS } from '@kavru/domain/time/spans';
import type { Db } from '../../store/db.ts';
import { getKdsSetting, requireKdsEnabled } from '../routing/screen-settings.ts';
import { liveTicketsOf } from '../tickets/ticket-record.ts';
import { instantAt } from '../till-action.ts';
import { orderKitchenFor, trackedReady } from './kitchen-status.ts';
import { presentDay, STILL_WAITED_FOR } from './present-orders.ts';

const READY_BOARD_MAX = 12;
/** A number that was handed over stays on the board this long. */
const HANDED_OVER_WINDOW_MS = MINUTE_MS;
/** How far the till looks back for orders to ring for. */
const READY_POLL_WINDOW_MS = 60 * MINUTE_MS;

/** What a customer is called by. */
interface CalledNumber {
  orderNumber: number;
  orderPrefix?: string;
}

export interface ReadyOrder extends CalledNumber {
  orderId: string;
  readyAt: string;
}

/** Customers see it: it has numbers and nothing else. */
export interface ReadyBoard {
  serverNow: number;
  orders: (CalledNumber & { readyAt: string })[];
  handedOver: (CalledNumber & { handedOverAt: string })[];
}

interface OrderRow {
  order_id: string;
  order_number: number;
  order_prefix: string | null;
}

// The plus leaves SQLite only the way from the tickets to their orders.
const SELECT_LATELY_READY = `SELECT order_id, order_number, order_prefix FROM cafe_order
  WHERE order_id IN (SELECT order_id FROM kitchen_ticket WHERE tenant_id = @tenantId AND ready_at >= @cutoff)
    AND +tenant_id = @tenantId AND status <> 'cancelled' AND handed_over_at IS NULL
    AND ${STILL_WAITED_FOR}`;
const SELECT_HANDED_OVER = `SELECT order_id, order_number, order_prefix, handed_over_at FROM cafe_order
  WHERE tenant_id = ? AND handed_over_at >= ? AND handed_over_at <= ? AND status <> 'cancelled'
  ORDER BY handed_over_at DESC, order_number DESC LIMIT ${READY_BOARD_MAX}`;

/**
 * The orders that wait at the counter, the one that became ready last first. A card of last night that a cook clears
 * away in the morning calls nobody.
 */
function readyOrders(db: Db, tenantId: string, now: number, windowMs: number): ReadyOrder[] {
  const cutoff = instantAt(now - windowMs);
  const rows = db.all<OrderRow>(SELECT_LATELY_READY, { tenantId, cutoff, ...presentDay(db, tenantId, now) });
  const tickets = liveTicketsOf(db, tenantId, idsOf(rows));
  return rows
    .flatMap((row) => {
      const { readyAt } = trackedReady(tickets.get(row.order_id) ?? new Map());
      return readyAt && readyAt >= cutoff ? { orderId: row.order_id, ...numberOf(row), readyAt } : [];
    })
    .sort((a, b) => Date.parse(b.readyAt) - Date.parse(a.readyAt) || b.orderNumber - a.orderNumber);
}

export function kitchenReadyOrders(
  db: Db,
  tenantId: string,
  { now = Date.now() }: { now?: number | undefined } = {},
): ReadyOrder[] {
  return readyOrders(db, tenantId, now, READY_POLL_WINDOW_MS);
}

export function kdsReadyBoard(
  db: Db,
  { tenantId, now = Date.now() }: { tenantId: string; now?: number | undefined },
): ReadyBoard {
  requireKdsEnabled(db, tenantId);
  const handed = db.all<OrderRow & { handed_over_at: string }>(
    SELECT_HANDED_OVER,
    tenantId,
    instantAt(now - HANDED_OVER_WINDOW_MS),
    instantAt(now),
  );
  const kitchen = orderKitchenFor(db, tenantId, idsOf(handed));
  return {
    serverNow: now,
    orders: readyOrders(db, tenantId, now, getKdsSetting(db, tenantId).readyDisplayMin * MINUTE_MS)
      .slice(0, READY_BOARD_MAX)
      .map(({ orderId: _private, ...shown }) => shown),
    handedOver: handed
      .filter((row) => kitchen.get(row.order_id)?.ready)
      .map((row) => ({ ...numberOf(row), handedOverAt: row.handed_over_at })),
  };
}

function numberOf({ order_number: orderNumber, order_prefix: orderPrefix }: OrderRow): CalledNumber {
  return { orderNumber, ...(orderPrefix !== null && { orderPrefix }) };
}

function idsOf(rows: readonly OrderRow[]): string[] {
  return rows.map((row) => row.order_id);
}
