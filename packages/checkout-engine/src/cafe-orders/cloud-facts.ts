/*
 * Turns marks of changed tickets, sales and returns into outbox events. A drain takes a tenant's
 * marks in order, deletes each, and lets the reader that FACTS names for its kind build the fact
 * from the current rows. A reader that gives null makes no event. Deleting marks and queueing
 * events share one transaction, so a failure brings back the marks and leaves no event. The status
 * query tells how many marks still wait.
 */
import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { COUNTS_FOR_COOKS } from '../kitchen/tickets/ticket-record.ts';
import { CAFE_FACT_EVENTS, enqueueOutboxEvent } from '../outbox.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { FIRST_READY_AT, RECALLS_BY_COOKS } from '../tables/course-fires.ts';
import { type ReturnedLine, returnedLineCost, soldLineCost } from './recorded-costs.ts';

// The back office shows kitchen times and recipe costs across tills. Triggers mark each ticket, sale and return that
// changed; here a mark becomes an event that holds the whole state which its subject has by now.

interface Mark {
  kind: keyof typeof FACTS;
  id: string;
}

/**
 * What a reader gets. observedAt is one time for the whole drain; the ticket's fact carries it,
 * while the cost readers leave it out.
 */
interface Subject {
  tenantId: string;
  id: string;
  observedAt: string;
}

/**
 * The mark's kind picks the event type, the payload key and the reader. Sales and returns share
 * the key recipeCost and are told apart by the kind inside the fact.
 */
const FACTS = {
  ticket: { eventType: CAFE_FACT_EVENTS.ticket, member: 'kitchenTicket', read: kitchenTicketFact },
  sale: { eventType: CAFE_FACT_EVENTS.sale, member: 'recipeCost', read: saleCostFact },
  return: { eventType: CAFE_FACT_EVENTS.return, member: 'recipeCost', read: returnCostFact },
} as const;

/**
 * In SQLite the unary plus keeps the tenant condition from using an index, so that rows can be
 * walked in rowid order without a sort.
 */
const OLDEST_MARKS = 'SELECT kind, id FROM cafe_cloud_dirty WHERE +tenant_id = ? ORDER BY rowid LIMIT ?';
const DELETE_MARK = 'DELETE FROM cafe_cloud_dirty WHERE kind = ? AND id = ?';

/** Takes the oldest `max` marks and gives how many events they made. A mark with nothing to tell is dropped. */
export function enqueueCafeCloudFacts(db: Db, tenantId: string, deviceId: string, max = 200): number {
  const observedAt = new Date().toISOString();
  return withTransaction(db, () => {
    let queued = 0;
    for (const { kind, id } of db.all<Mark>(OLDEST_MARKS, tenantId, max)) {
      // Deleted before reading, and also when there is nothing to tell; otherwise such a mark
      // would come up again in every drain and use up part of max.
      db.run(DELETE_MARK, kind, id);
      const { eventType, member, read } = FACTS[kind];
      const fact = read(db, { tenantId, id, observedAt });
      if (!fact) continue;
      const payload = { [member]: fact };
      enqueueOutboxEvent(db, {
        tenantId,
        deviceId,
        aggregateId: id,
        eventType,
        payload,
        occurredAt: observedAt,
      });
      // Counts events, not marks: two marks of which one is dropped give 1. A result of 0
      // therefore does not prove that the backlog is empty.
      queued += 1;
    }
    return queued;
  });
}

export interface CafeFactsStatus {
  /** The business date from which this till's facts are complete. */
  since: string | null;
  /**
   * Marks still waiting, including those that will turn out to make no event.
   */
  backlog: number;
}

/**
 * Two scalar subqueries give exactly one row even when the tables are empty, which is why the
 * result can be asserted as present. Without a state row, since is null.
 */
const STATUS = `SELECT (SELECT facts_since FROM cafe_cloud_state) AS since,
  (SELECT count(*) FROM cafe_cloud_dirty WHERE tenant_id = ?) AS backlog`;

export function cafeCloudFactsStatus(db: Db, tenantId: string): CafeFactsStatus {
  return db.get<CafeFactsStatus>(STATUS, tenantId)!;
}

// The prefix stands in the place that the whole reference will take.
const TICKET = `SELECT t.ticket_id AS ticketId, t.order_id AS orderId, o.business_date AS businessDate,
    o.order_number AS orderNumber, o.order_prefix AS orderRef, t.station, t.revision, t.kind, t.delivery, t.route,
    r.operation, t.created_at AS createdAt, t.acknowledged_at AS acknowledgedAt, t.ack_source AS ackSource,
    ${FIRST_READY_AT} AS readyAt, ${RECALLS_BY_COOKS} AS recallCount, t.fallback_at AS fallbackAt,
    t.fallback_reason AS fallbackReason, t.superseded_by_revision AS supersededByRevision
  FROM kitchen_ticket t CROSS JOIN cafe_order o ON o.order_id = t.order_id
    LEFT JOIN cafe_order_revision r ON r.order_id = t.order_id AND r.revision = t.revision
  WHERE t.ticket_id = ? AND t.tenant_id = ? AND o.replica_of IS NULL AND ${COUNTS_FOR_COOKS}`;

/** None for an order that another till holds: that till tells. Nor for dishes that another check's ticket tells of. */
function kitchenTicketFact(db: Db, { tenantId, id, observedAt }: Subject): object | null {
  // The type names only the two columns used here; the other columns reach the fact through the
  // spread.
  const ticket = db.get<{ orderNumber: number; orderRef: string | null }>(TICKET, id, tenantId);
  if (!ticket) return null;
  // Number 1 with prefix T2 becomes T2-001. An order without a prefix has no full reference, so it
  // is told as null.
  const orderRef = ticket.orderRef ? formatOrderNumber(ticket.orderNumber, ticket.orderRef) : null;
  return { ...ticket, orderRef, observedAt };
}

/**
 * The inner join on recipes drops lines sold without one. SQLite keeps the written order of a
 * CROSS JOIN, so the search starts from the single sale.
 */
const RECIPE_LINES = `SELECT s.business_date AS businessDate, l.line_id AS lineId, r.recipe_version AS recipeVersion
  FROM sale s CROSS JOIN sale_line l ON l.sale_id = s.sale_id CROSS JOIN sale_line_recipe r ON r.line_id = l.line_id
  WHERE s.sale_id = ? AND s.tenant_id = ? ORDER BY l.line_id`;

function saleCostFact(db: Db, { tenantId, id }: Subject): object | null {
  const rows = db.all<{ businessDate: string; lineId: string; recipeVersion: number }>(
    RECIPE_LINES,
    id,
    tenantId,
  );
  // No line with a recipe means no cost to tell.
  if (!rows[0]) return null;
  // An unknown cost stays null and is not turned into zero; a known one travels as text, which
  // keeps its digits.
  const lines = rows.map(({ lineId, recipeVersion }) => ({
    lineId,
    recipeVersion,
    cost: soldLineCost(db, lineId)?.toString() ?? null,
  }));
  return { kind: 'sale', saleId: id, businessDate: rows[0].businessDate, lines };
}

/**
 * A returned line finds its recipe through the line that was sold, so goods sold without a recipe
 * drop out here as well.
 */
const RETURNED_RECIPE_LINES = `SELECT r.original_sale_id AS saleId, r.business_date AS businessDate,
    l.return_line_id AS returnLineId, l.original_line_id AS originalLineId
  FROM "return" r CROSS JOIN return_line l ON l.return_id = r.return_id
    CROSS JOIN sale_line_recipe recipe ON recipe.line_id = l.original_line_id
  WHERE r.return_id = ? AND r.tenant_id = ? ORDER BY l.return_line_id`;

function returnCostFact(db: Db, { tenantId, id }: Subject): object | null {
  const rows = db.all<ReturnedLine & { saleId: string; businessDate: string }>(
    RETURNED_RECIPE_LINES,
    id,
    tenantId,
  );
  if (!rows[0]) return null;
  const lines = rows.map((line) => ({
    returnLineId: line.returnLineId,
    originalLineId: line.originalLineId,
    cost: returnedLineCost(db, line)?.toString() ?? null,
  }));
  // Names both the return and the sale it came from; the date is that of the return.
  return { kind: 'return', returnId: id, saleId: rows[0].saleId, businessDate: rows[0].businessDate, lines };
}
