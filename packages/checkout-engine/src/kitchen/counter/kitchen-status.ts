import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import type { Db } from '../../store/db.ts';
import {
  goesToScreen,
  isDelivered,
  type KitchenTicketRow,
  type LiveTickets,
  liveTicketsOf,
} from '../tickets/ticket-record.ts';

/** How far one station is with an order, by its latest ticket. */
export interface StationStatus {
  station: string;
  status: 'ready' | 'received' | 'sent' | 'failed' | 'sending';
  revision: number;
  /** Since when. */
  at: string;
  viaScreen: boolean;
  /** It was meant for a screen and came out on paper. */
  fallback: boolean;
  /** Only a screen has shown it. */
  printFailed?: true;
  cancelled?: true;
  /** Only for an unusual way. */
  deliveredVia?: (typeof UNUSUAL_WAYS)[number];
  /** « Reçu » and « Prêt » are pressed on the till. */
  tillTrackable?: true;
  viaTill?: true;
}

export interface OrderKitchen {
  status: StationStatus[];
  ready: boolean;
}

const UNUSUAL_WAYS = ['screen', 'receipt_printer', 'staff'] as const;

function stationStatusOf(ticket: KitchenTicketRow): StationStatus {
  const { status, at } = progressOf(ticket);
  const viaScreen =
    ticket.screen_seen_at !== null || ticket.ack_source === 'kds' || ticket.delivered_via === 'kds';
  const cancelled = ticket.kind === 'cancelled';
  const deliveredVia = UNUSUAL_WAYS.find((way) => way === ticket.delivered_via);
  return {
    station: ticket.station,
    status,
    revision: ticket.revision,
    at,
    viaScreen,
    fallback: ticket.fallback_at !== null && ticket.print_count > 0,
    ...(status === 'sent' && ticket.delivery === 'failed' && { printFailed: true }),
    ...(cancelled && { cancelled }),
    ...(status === 'sent' && !viaScreen && deliveredVia && { deliveredVia }),
    ...(!goesToScreen(ticket.route) && !cancelled && { tillTrackable: true }),
    ...(ticket.ack_source === 'till' && { viaTill: true }),
  };
}

function progressOf(ticket: KitchenTicketRow): Pick<StationStatus, 'status' | 'at'> {
  const { delivery, screen_seen_at: seenAt, created_at: createdAt } = ticket;
  if (ticket.ready_at) return { status: 'ready', at: ticket.ready_at };
  if (ticket.acknowledged_at) return { status: 'received', at: ticket.acknowledged_at };
  if (isDelivered(delivery)) return { status: 'sent', at: ticket.first_sent_at ?? seenAt ?? createdAt };
  if (seenAt) return { status: 'sent', at: seenAt };
  if (delivery === 'failed') return { status: 'failed', at: ticket.last_attempt_at ?? createdAt };
  return { status: 'sending', at: createdAt };
}

/**
 * An order is ready when every station that somebody follows says so: one with a screen, or one on paper whose ticket
 * was acknowledged on the till. Of any other station nobody would ever say it.
 */
export function trackedReady(stations: LiveTickets): { ready: boolean; readyAt: string | null } {
  const marks = [...stations.values()].flatMap((tickets) => {
    const latest = tickets.at(-1);
    if (!latest || !(goesToScreen(latest.route) || tickets.some((t) => t.ack_source === 'till'))) return [];
    return [latest.kind === 'cancelled' ? null : latest.ready_at];
  });
  const readyAt = marks.includes(null) ? null : (marks.sort().at(-1) ?? null);
  return { ready: readyAt !== null, readyAt };
}

/** For a whole list of orders in one query. Those without a live ticket are left out. */
export function orderKitchenFor(
  db: Db,
  tenantId: string,
  orderIds: readonly string[],
): Map<string, OrderKitchen> {
  const orders = new Map<string, OrderKitchen>();
  for (const [orderId, stations] of liveTicketsOf(db, tenantId, orderIds)) {
    const status = sortStationIds(stations.keys()).map((id) => stationStatusOf(stations.get(id)!.at(-1)!));
    orders.set(orderId, { status, ready: trackedReady(stations).ready });
  }
  return orders;
}

function kitchenStatusFor(
  db: Db,
  tenantId: string,
  orderIds: readonly string[],
): Map<string, StationStatus[]> {
  return new Map(
    [...orderKitchenFor(db, tenantId, orderIds)].map(([orderId, { status }]) => [orderId, status]),
  );
}

export function kitchenStatusOf(db: Db, tenantId: string, orderId: string): StationStatus[] {
  return kitchenStatusFor(db, tenantId, [orderId]).get(orderId) ?? [];
}
