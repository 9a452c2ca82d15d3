/*
 * Voids an expense and books its money back in one transaction. A drawer expense returns as a
 * paid_in cash movement, an account expense as an expense_void movement on that account; then the
 * expense row is marked, and an audit entry and an outbound event are written. Nothing is deleted,
 * so the first payment and its reversal stand side by side.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { accountRow, bookMovementInTx } from '../money-accounts/account-ledger.ts';
import { bookedNow } from '../money-accounts/account-movements.ts';
import { bookkeeperOf, entryText } from '../money-accounts/entry-rules.ts';
import { ExpenseStateError } from '../money-accounts/errors.ts';
import { insertCashMovement } from '../shifts/cash-movements.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { type Expense, getExpense } from './expense-records.ts';

export interface VoidExpense extends StaffRequest {
  expenseId: string;
  reason: string;
}

/**
 * Filters by id alone; getExpense has tied the id to the tenant before this runs.
 */
const VOID_EXPENSE =
  'UPDATE expense SET voided_at = ?, voided_by_staff_id = ?, void_reason = ? WHERE expense_id = ?';

/** Puts the money back where it came from, even into an account that has been archived since. */
export function voidExpense(ctx: EngineContext, params: VoidExpense): Expense {
  const { db } = ctx;
  const { tenantId, deviceId, expenseId } = params;
  const by = bookkeeperOf(ctx, params, 'expense.record', 'void an expense');
  const reason = entryText(params.reason, 'reason');
  if (reason === null) throw new RangeError('a reason is required to void an expense');

  return withTransaction(db, () => {
    const expense = getExpense(db, tenantId, expenseId);
    // Without this test a second void would pay the money back twice.
    if (expense.voidedAt !== null) throw new ExpenseStateError('this expense is already void');
    const amount = Fixed.fromString(expense.amount, moneyScaleIn(db, tenantId));
    // The reversal carries the current business date, not that of the expense: one dated the 3rd
    // and voided on the 7th gets its account movement on the 7th.
    const { businessDate, occurredAt } = bookedNow(db, tenantId);
    if (expense.source === 'drawer') {
      const note = `Annulation dépense : ${expense.categoryName}`;
      // Throws before anything is written if the cash can no longer go back.
      const drawer = drawerStillOpen(db, params);
      insertCashMovement(db, { tenantId, ...drawer, kind: 'paid_in', amount, note, occurredAt });
    } else {
      const entry = { ...by, amount, note: reason, businessDate, occurredAt, expenseId };
      // Recording uses activeAccountRow; here accountRow is used, so that an archived account does
      // not block the void.
      bookMovementInTx(db, accountRow(db, tenantId, expense.accountId), { ...entry, kind: 'expense_void' });
    }
    db.run(VOID_EXPENSE, occurredAt, by.staffId, reason, expenseId);
    ctx.audit({
      ...by,
      action: 'expense.voided',
      subjectType: 'expense',
      subjectId: expenseId,
      detail: { amount: expense.amount, category: expense.categoryName, reason },
    });
    // The aggregate id is new, unlike that of expense.recorded, so expenseId in the payload is
    // what links the two events.
    ctx.enqueue({
      tenantId,
      deviceId,
      aggregateId: newId(),
      eventType: 'expense.voided',
      payload: { void: { expenseId, reason, voidedAt: occurredAt, voidedByStaffId: by.staffId } },
      occurredAt,
    });
    return getExpense(db, tenantId, expenseId);
  });
}

interface Drawer {
  registerId: string;
  shiftId: string;
}

/**
 * Follows the cash movement stored with the expense to the register and shift that paid. An
 * expense without a movement gives no row.
 */
const DRAWER_OF_EXPENSE = `SELECT m.register_id AS registerId, m.shift_id AS shiftId
  FROM expense e JOIN cash_movement m ON m.movement_id = e.cash_movement_id WHERE e.expense_id = ?`;

/** Cash goes back only into the drawer that it left, and only before that drawer is counted. */
function drawerStillOpen(db: Db, { tenantId, deviceId, expenseId }: VoidExpense): Drawer {
  const { registerId } = getDevice(db, deviceId, tenantId);
  const drawer = db.get<Drawer>(DRAWER_OF_EXPENSE, expenseId);
  // Both register and shift must match. If the cash left during shift S1 and S2 is now open on the
  // same register, the void is refused; so is a request from a device on another register. A
  // missing row fails the first comparison, and a null open shift equals no stored shift id.
  if (drawer?.registerId === registerId && drawer.shiftId === getOpenShiftId(db, tenantId, registerId)) {
    return drawer;
  }
  throw new ExpenseStateError(
    'the shift this cash left the drawer in is closed: the drawer count already includes it',
  );
}
