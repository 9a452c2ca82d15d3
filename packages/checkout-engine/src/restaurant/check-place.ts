import { asText } from '@kavru/domain/json-values';
import type { EngineContext } from '../context-types.ts';
import { transferRecords } from '../kitchen/tickets/moved-lines.ts';
import { separateCards } from '../kitchen/tickets/write-ticket.ts';
import { type CafeOrder, findOrder, loadOrder } from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { activeTable } from '../tables/floor-plan.ts';
import { RestaurantServerNotFoundError } from './errors.ts';
import { auditCheck, begin, type CheckRequest, checkName, openCheck, stampCheckInTx } from './open-check.ts';

// Where a check sits and who serves it. Neither changes its lines, so neither writes a revision.

const SET_TABLE = 'UPDATE cafe_order SET table_id = ?, label = ?, updated_at = ? WHERE order_id = ?';

/** The other table may have checks of its own: this one joins them. */
export function moveCheck(ctx: EngineContext, params: CheckRequest & { tableId: string }): CafeOrder {
  const { db } = ctx;
  const { tenantId, orderId } = params;
  const acting = begin(ctx, params);
  return withTransaction(db, () => {
    const check = openCheck(db, acting, orderId);
    const { tableId, label } = activeTable(db, tenantId, params.tableId);
    if (tableId === check.tableId) return check;

    const joined = joinedChecks(db, check);
    for (const { orderId: host } of [check, ...joined])
      separateCards(db, { tenantId, orderId: host, now: acting.at });
    db.run(SET_TABLE, tableId, label, acting.at, orderId);
    for (const moved of [check, ...joined]) stampCheckInTx(db, moved);
    auditCheck(ctx, acting, 'restaurant.check_moved', check, {
      orderNumber: check.orderNumber,
      from: { tableId: check.tableId, label: check.label },
      to: { tableId, label },
    });
    return loadOrder(db, tenantId, orderId);
  });
}

/** The kitchen's cards of the checks that joined this one name its table. */
export function joinedChecks(db: Db, { tenantId, orderId }: CafeOrder): CafeOrder[] {
  const received = transferRecords(db, orderId).flatMap(({ transfer }) => transfer.in);
  return [...new Set(received.map(({ fromOrderId }) => fromOrderId))].flatMap((from) => {
    const source = findOrder(db, tenantId, from);
    return source?.status === 'cancelled' && !source.replicaOf ? source : [];
  });
}

const ACTIVE_STAFF = 'SELECT 1 FROM staff WHERE staff_id = ? AND tenant_id = ? AND active = 1';
const SET_WAITER = 'UPDATE cafe_order SET server_staff_id = ?, updated_at = ? WHERE order_id = ?';

export function changeCheckServer(
  ctx: EngineContext,
  params: CheckRequest & { serverStaffId: string },
): CafeOrder {
  const { db } = ctx;
  const { tenantId, orderId, serverStaffId: to } = params;
  const acting = begin(ctx, params, (staffId) =>
    ctx.requirePermission(staffId, 'restaurant.any_check', "change a check's waiter"),
  );
  return withTransaction(db, () => {
    const check = openCheck(db, acting, orderId);
    if (typeof to !== 'string' || !db.get(ACTIVE_STAFF, to, tenantId)) {
      throw new RestaurantServerNotFoundError(asText(to));
    }
    const from = check.serverStaffId;
    if (to === from) return check;

    db.run(SET_WAITER, to, acting.at, orderId);
    stampCheckInTx(db, check);
    auditCheck(ctx, acting, 'restaurant.server_changed', check, { ...checkName(check), from, to });
    return loadOrder(db, tenantId, orderId);
  });
}
