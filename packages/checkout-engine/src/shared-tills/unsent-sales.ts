import type { Db } from '../store/db.ts';

/** CROSS JOIN starts from the few events that wait: no index leads from a sale to its event. */
const UNSENT = `SELECT s.customer_id AS credit, s.loyalty_customer_id AS points
  FROM outbox o CROSS JOIN sale s ON s.sale_id = o.aggregate_id
  WHERE o.status = 'pending' AND o.event_type = 'sale.posted'
  AND coalesce(s.customer_id, s.loyalty_customer_id) IS NOT NULL`;

/** Who bought on credit or has used or earned points in a sale that the cloud has yet to hear of. */
export function customersWithUnsentSales(db: Db): Set<string | null> {
  const sales = db.all<{ credit: string | null; points: string | null }>(UNSENT);
  return new Set(sales.flatMap(({ credit, points }) => [credit, points]));
}
