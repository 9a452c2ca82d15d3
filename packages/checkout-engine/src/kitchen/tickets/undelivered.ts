import { paperOwedSql } from '../../cafe/undelivered-tickets.ts';

/**
 * A café whose stations have no printer, and where nobody minds the alert, piles up undelivered tickets for ever. What
 * runs all day looks only at the newest; older ones come into view as these are dealt with.
 */
export const MAX_UNDELIVERED = 200;

// One by one, each has an index that holds its tickets in the order of their writing.
const NEWEST = ["u.delivery = 'pending'", "u.delivery = 'failed'", paperOwedSql('u')].map(
  (state) => `SELECT place FROM (SELECT u.rowid AS place FROM kitchen_ticket u
    WHERE u.tenant_id = @tenantId AND ${state} ORDER BY u.rowid DESC LIMIT ${MAX_UNDELIVERED})`,
);

/** Follows FROM: the undelivered tickets `t` of `@tenantId`, with their orders `o`, where this till holds these. */
export const UNDELIVERED_HERE = `(${NEWEST.join(' UNION ALL ')})
  CROSS JOIN kitchen_ticket t ON t.rowid = place
  CROSS JOIN cafe_order o ON o.order_id = t.order_id AND o.replica_of IS NULL`;
