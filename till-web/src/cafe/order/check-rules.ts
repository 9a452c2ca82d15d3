import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { SessionSummary } from '../../api/records/session.ts';
import { ApiError } from '../../api/request.ts';
import { sessionHas } from '../../api/session.ts';
import type { BasketLine } from '../../basket/basket.ts';
import { parseScaled } from '../../format/exact-numbers.ts';
import type { OrderSession } from '../../selling/cafe/order-session.ts';

/** The sent lines of which the ticket holds less than the kitchen was told, or nothing. */
export function reducedSentLines(
  sent: Readonly<Record<string, string>>,
  basket: readonly Pick<BasketLine, 'cafeLineId' | 'quantity'>[],
): string[] {
  const now = new Map(basket.map((line) => [line.cafeLineId, line.quantity]));
  const units = (quantity = '0') => parseScaled(quantity, QUANTITY_SCALE);
  return Object.keys(sent).filter((lineId) => units(now.get(lineId)) < units(sent[lineId]));
}

/** An order, and who serves its table if it has one. */
export interface ServedOrder {
  tableId?: string | null;
  serverStaffId?: string | null;
}

/** Where waiters keep to their own tables, a colleague's check is only to be read. */
function mayServe({ tableId, serverStaffId }: ServedOrder, me: SessionSummary): boolean {
  if (!tableId || !me.restaurant?.ownTablesOnly) return true;
  return serverStaffId === me.staff.staffId || sessionHas(me, 'restaurant.any_check');
}

export function canServeSessionCheck(
  { table, editing }: Pick<OrderSession, 'table' | 'editing'>,
  me: SessionSummary,
): boolean {
  return !table || !editing || mayServe(table, me);
}

/** The engine refuses only what is confirmed, and a card would have been charged by then. */
export function assertMayServe(order: ServedOrder, me: SessionSummary): void {
  if (!mayServe(order, me))
    throw new ApiError(403, 'restaurant_check_not_yours', 'the check is served by another waiter');
}
