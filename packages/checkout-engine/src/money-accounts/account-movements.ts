import type { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { businessDateNow } from '../locale/settings.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { type AccountMovement, accountRow, activeAccountRow, bookMovementInTx } from './account-ledger.ts';
import { bookkeeperOf, entryText, positiveAmount } from './entry-rules.ts';

/** When an entry is made. */
export function bookedNow(db: Db, tenantId: string): { businessDate: string; occurredAt: string } {
  const now = new Date();
  return { businessDate: businessDateNow(db, tenantId, now.getTime()), occurredAt: now.toISOString() };
}

export interface RecordAccountMovement extends StaffRequest {
  accountId: string;
  kind: 'deposit' | 'withdrawal';
  amount: string;
  note: string;
}

/** Money from outside the shop, or out of it. An archived account takes both. */
export function recordAccountMovement(ctx: EngineContext, params: RecordAccountMovement): AccountMovement {
  const { db } = ctx;
  const { tenantId, accountId, kind } = params;
  const by = bookkeeperOf(ctx, params, 'money.accounts', 'record a deposit or withdrawal');
  if (kind !== 'deposit' && kind !== 'withdrawal') throw new RangeError('kind must be deposit or withdrawal');
  const amount = positiveAmount(params.amount, 'amount', moneyScaleIn(db, tenantId));
  const note = entryText(params.note, 'note');
  if (note === null) throw new RangeError('a note says where the money comes from or goes');

  return withTransaction(db, () => {
    const entry = { ...by, ...bookedNow(db, tenantId), kind, amount, note };
    const movement = bookMovementInTx(db, accountRow(db, tenantId, accountId), entry);
    ctx.audit({
      ...by,
      action: `money_account.${kind}`,
      subjectType: 'money_account',
      subjectId: accountId,
      detail: { amount: amount.toString(), note },
    });
    return movement;
  });
}

export interface AccountTransfer extends StaffRequest {
  fromAccountId: string;
  toAccountId: string;
  amount: string;
  note?: string | null | undefined;
}

/** An archived account can still be emptied this way, but not filled. */
export function transferBetweenAccounts(ctx: EngineContext, params: AccountTransfer): { transferId: string } {
  const { db } = ctx;
  const { tenantId, fromAccountId, toAccountId } = params;
  const by = bookkeeperOf(ctx, params, 'money.accounts', 'transfer money between accounts');
  if (fromAccountId === toAccountId) throw new RangeError('choose two different accounts');
  const amount = positiveAmount(params.amount, 'amount', moneyScaleIn(db, tenantId));
  const note = entryText(params.note, 'note');

  return withTransaction(db, () => {
    const from = accountRow(db, tenantId, fromAccountId);
    const to = activeAccountRow(db, tenantId, toAccountId);
    const transferId = newId();
    const entry = { ...by, ...bookedNow(db, tenantId), amount, note, transferId };
    bookMovementInTx(db, from, { ...entry, kind: 'transfer_out' });
    bookMovementInTx(db, to, { ...entry, kind: 'transfer_in' });
    ctx.audit({
      ...by,
      action: 'money_account.transfer',
      subjectType: 'money_account',
      subjectId: fromAccountId,
      detail: { to: toAccountId, amount: amount.toString(), note },
    });
    return { transferId };
  });
}

/** Cash that went from an account into the drawer, or back. */
export interface DrawerLink {
  tenantId: string;
  accountId: string;
  kind: 'paid_in' | 'cash_drop';
  amount: Fixed;
  note: string | null;
  staffId: string;
  cashMovementId: string;
  at: string;
}

/** The account's side of a cash movement, inside that movement's transaction. Its audit event tells of both. */
export function linkDrawerMovement(db: Db, link: DrawerLink): void {
  const { tenantId, accountId, kind, at, ...entry } = link;
  bookMovementInTx(db, activeAccountRow(db, tenantId, accountId), {
    ...entry,
    tenantId,
    kind: kind === 'paid_in' ? 'to_drawer' : 'from_drawer',
    businessDate: businessDateNow(db, tenantId),
    occurredAt: at,
  });
}
