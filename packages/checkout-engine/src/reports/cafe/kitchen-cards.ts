import type { KitchenTicketRow } from '@kavru/domain/cafe-report/kitchen-timing';
import type { Db } from '../../store/db.ts';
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
// The rowid shows it that no order comes twice, so that it sorts nothing.
const TICKETS = `SELECT o.order_id, o.order_number, t.ticket_id, t.station, t.revision, t.kind, t.delivery, t.route,
    t.created_at, t.acknowledged_at, t.ready_at, t.fallback_at, t.ack_source, t.recall_count, t.fallback_reason,
    t.superseded_by_revision, r.operation
  FROM cafe_order o CROSS JOIN kitchen_ticket t ON t.order_id = o.order_id
    LEFT JOIN cafe_order_revision r ON r.order_id = t.order_id AND r.revision = t.revision
  WHERE o.tenant_id = @tenantId AND o.business_date = @date AND +o.replica_of IS NULL
  ORDER BY o.order_id, o.rowid, t.station, t.revision`;

/** For each order that was taken on this day, its cards. */
export function cardsByOrder(db: Db, day: ShopDay): KitchenCard[][] {
  const orders = runsOf(db.all<CardTicket>(TICKETS, day), (ticket) => ticket.order_id);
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
