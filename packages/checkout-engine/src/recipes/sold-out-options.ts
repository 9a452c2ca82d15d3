import { currentOrderPrefix } from '../cafe/order-numbers.ts';
import { assertSoldOutMark, instantOfMark, type SoldOutMark } from '../cafe-menu/sold-out.ts';
import type { EngineContext, TillRequest } from '../context-types.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { atCounter } from './gates.ts';
import { idList } from './stock-items.ts';

const OPTION = 'SELECT active FROM modifier_option WHERE option_id = ? AND tenant_id = ?';

/** "inactive" has left the menu, and stays so that old orders can name it. */
export function optionState(db: Db, tenantId: string, optionId: string): 'active' | 'inactive' | 'unknown' {
  const row =
    typeof optionId === 'string' ? db.get<{ active: number }>(OPTION, optionId, tenantId) : undefined;
  if (!row) return 'unknown';
  return row.active === 1 ? 'active' : 'inactive';
}

export interface SetOptionSoldOut extends TillRequest, SoldOutMark {
  optionId: string;
}

const OPTION_CHANGED = 'SELECT sold_out_changed_at AS changedAt FROM modifier_option WHERE option_id = ?';
const MARK_OPTION = `UPDATE modifier_option SET sold_out_business_date = @businessDate, sold_out_by_staff_id = @staffId,
    sold_out_changed_at = @changedAt, sold_out_changed_by = @prefix
  WHERE option_id = @optionId`;

/** Whoever stands at the till may say that the oat milk has run out. The mark lapses with its business date. */
export function setOptionSoldOut(ctx: EngineContext, p: SetOptionSoldOut): void {
  const { db } = ctx;
  const { tenantId, optionId, soldOut, businessDate } = p;
  const { by } = atCounter(ctx, p);
  assertSoldOutMark(p);
  if (optionState(db, tenantId, optionId) === 'unknown') throw new RangeError(`unknown option ${optionId}`);

  withTransaction(db, () => {
    db.run(MARK_OPTION, {
      optionId,
      businessDate: soldOut ? businessDate : null,
      staffId: soldOut ? by.staffId : null,
      changedAt: instantOfMark(db.get(OPTION_CHANGED, optionId)),
      prefix: currentOrderPrefix(db, tenantId),
    });
    ctx.audit({
      ...by,
      action: 'cafe.option_sold_out',
      subjectType: 'modifier_option',
      subjectId: optionId,
      detail: { soldOut, businessDate },
    });
  });
}

const SOLD_OUT = `SELECT o.option_id FROM json_each(?) id CROSS JOIN modifier_option o ON o.option_id = id.value
  WHERE o.tenant_id = ? AND o.sold_out_business_date = ?`;

export function soldOutOptions(
  db: Db,
  tenantId: string,
  optionIds: Iterable<string>,
  businessDate: string,
): Set<string> {
  const rows = db.all<{ option_id: string }>(SOLD_OUT, idList(optionIds), tenantId, businessDate);
  return new Set(rows.map((row) => row.option_id));
}

export function isOptionSoldOut(db: Db, tenantId: string, optionId: string, businessDate: string): boolean {
  return soldOutOptions(db, tenantId, [optionId], businessDate).size > 0;
}
