import type { KitchenTicketRow } from '@kavru/domain/cafe-report/kitchen-timing';
import { COUNTS_FOR_COOKS } from '../../kitchen/tickets/ticket-record.ts';
import { partsOf, type Sliced } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import { FIRST_READY_AT, RECALLS_BY_COOKS } from '../../tables/course-fires.ts';
import type { ShopDay } from '../active-days.ts';

export interface CardTicket extends KitchenTicketRow {
  ticket_id: string;
  order_id: string;
  order_number: number;
  superseded_by_revision: number | null;
}

/** What one station saw of one order: its tickets there, in revision order. Never empty. */
export type KitchenCard = CardTicket[];

// Another till reports its own orders. The plus sign keeps SQLite from reading all own orders by that column's index.
const OWN_ORDERS = `SELECT rowid FROM cafe_order
  WHERE tenant_id = @tenantId AND business_date = @date AND +replica_of IS NULL ORDER BY order_id`;

const ORDERS_PER_SLICE = 40;

const TICKETS = `SELECT o.order_id, o.order_number, t.ticket_id, t.station, t.revision, t.kind, t.delivery, t.route,
    t.created_at, t.acknowledged_at, ${FIRST_READY_AT} AS ready_at, t.fallback_at, t.ack_source,
    ${RECALLS_BY_COOKS} AS recall_count, t.fallback_reason, t.superseded_by_revision, r.operation
  FROM json_each(?) picked CROSS JOIN cafe_order o ON o.rowid = picked.value
    CROSS JOIN kitchen_ticket t ON t.order_id = o.order_id AND ${COUNTS_FOR_COOKS}
    LEFT JOIN cafe_order_revision r ON r.order_id = t.order_id AND r.revision = t.revision
  ORDER BY picked.key, t.station, t.revision`;

/** For each order that was taken on this day, its cards. */
export function* cardsByOrder(db: Db, day: ShopDay): Sliced<KitchenCard[][]> {
  const positions = db.all<{ rowid: number }>(OWN_ORDERS, day).map(({ rowid }) => rowid);
  const orders: CardTicket[][] = [];
  for (const part of partsOf(positions, ORDERS_PER_SLICE)) {
    yield;
    orders.push(...runsOf(db.all<CardTicket>(TICKETS, JSON.stringify(part)), (ticket) => ticket.order_id));
  }
  return orders.map((tickets) => runsOf(tickets, (ticket) => ticket.station));
}

/** Cuts sorted rows wherever their key changes. */
function runsOf<Row>(rows: readonly Row[], keyOf: (row: Row) => string): Row[][] {
  const runs: Row[][] = [];
  for (const row of rows) {
    const run = runs.at(-1);
    if (run && keyOf(run[0]!) === keyOf(row)) run.push(row);
    else runs.push([row]);
  }
  return runs;
}
