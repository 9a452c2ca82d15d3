import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { SessionSummary } from '../../api/records/session.ts';
import { parseScaled } from '../../format/exact-numbers.ts';
import type { BasketLine } from '../../selling/ticket/basket.ts';
import { sessionHas } from '../../shell/session.ts';
import type { OrderSession } from './order-session.ts';

/** The sent lines of which the ticket holds less than the kitchen was told, or nothing. */
export function reducedSentLines(
  sent: Readonly<Record<string, string>>,
  basket: readonly Pick<BasketLine, 'cafeLineId' | 'quantity'>[],
): string[] {
  const now = new Map(basket.map((line) => [line.cafeLineId, line.quantity]));
  const units = (quantity = '0') => parseScaled(quantity, QUANTITY_SCALE);
  return Object.keys(sent).filter((lineId) => units(now.get(lineId)) < units(sent[lineId]));
}

/** Where waiters keep to their own tables, a colleague's sent check is only to be read. */
export function canServeSessionCheck(
  { table, editing }: Pick<OrderSession, 'table' | 'editing'>,
  me: SessionSummary,
): boolean {
  if (!table || !editing || !me.restaurant?.ownTablesOnly) return true;
  return table.serverStaffId === me.staff.staffId || sessionHas(me, 'restaurant.any_check');
}
