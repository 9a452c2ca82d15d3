import { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import { asText } from '@kavru/domain/json-values';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { businessDateNow } from '../locale/settings.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  ACCOUNTS,
  type AccountRow,
  accountRow,
  balanceOf,
  bookMovementInTx,
  MONEY_ACCOUNT_KINDS,
  type MoneyAccountKind,
} from './account-ledger.ts';
import { activeFlag, bookkeeperOf, positiveAmount, requiredName } from './entry-rules.ts';
import { ExpenseStateError } from './errors.ts';

// Where the shop keeps money outside its drawers. Accounts stay on this till, and are archived but never deleted.

export interface MoneyAccount {
  accountId: string;
  kind: MoneyAccountKind;
  name: string;
  active: boolean;
  balance: string;
  createdAt: string;
}

function toAccount(db: Db, row: AccountRow, scale: number): MoneyAccount {
  const { accountId, kind, name, createdAt } = row;
  const balance = balanceOf(db, accountId, scale).toString();
  return { accountId, kind, name, active: row.active === 1, balance, createdAt };
}

const INSERT_ACCOUNT = `INSERT INTO money_account (account_id, tenant_id, kind, name, active, created_at)
  VALUES (?, ?, ?, ?, 1, ?)`;

/** A shop without any account gets a safe and a bank. */
export function ensureDefaultAccountsInTx(db: Db, tenantId: string): void {
  if (db.get(ACCOUNTS, tenantId)) return;
  const now = new Date().toISOString();
  db.run(INSERT_ACCOUNT, newId(), tenantId, 'safe', 'Coffre', now);
  db.run(INSERT_ACCOUNT, newId(), tenantId, 'bank', 'Banque', now);
}

const ACCOUNTS_IN_ORDER = `${ACCOUNTS}
  ORDER BY CASE kind WHEN 'safe' THEN 0 WHEN 'bank' THEN 1 ELSE 2 END, created_at, name`;

/** Archived ones too. Opens a safe and a bank in a shop that has no account yet. */
export function listMoneyAccounts(db: Db, tenantId: string): MoneyAccount[] {
  withTransaction(db, () => ensureDefaultAccountsInTx(db, tenantId));
  const scale = moneyScaleIn(db, tenantId);
  return db.all<AccountRow>(ACCOUNTS_IN_ORDER, tenantId).map((row) => toAccount(db, row, scale));
}

export interface SetMoneyAccount extends StaffRequest {
  /** Without it, a new account. */
  accountId?: string | null | undefined;
  /** Only for a new account, like `openingBalance`. */
  kind?: MoneyAccountKind | undefined;
  name: string;
  active?: boolean | undefined;
  openingBalance?: string | null | undefined;
}

export function setMoneyAccount(ctx: EngineContext, params: SetMoneyAccount): MoneyAccount {
  const { db } = ctx;
  const { tenantId, kind, openingBalance = null } = params;
  const by = bookkeeperOf(ctx, params, 'money.accounts', 'change the money accounts');
  const change = { ...params, name: requiredName(params.name, 'name'), active: activeFlag(params.active) };

  return withTransaction(db, () => {
    ensureDefaultAccountsInTx(db, tenantId);
    const accountId = params.accountId ? editAccountInTx(db, change) : openAccountInTx(db, by, change);
    ctx.audit({
      ...by,
      action: 'money_account.set',
      subjectType: 'money_account',
      subjectId: accountId,
      detail: { name: change.name, kind, openingBalance, active: change.active ?? true },
    });
    return toAccount(db, accountRow(db, tenantId, accountId), moneyScaleIn(db, tenantId));
  });
}

const UPDATE_ACCOUNT = 'UPDATE money_account SET name = ?, active = ? WHERE account_id = ?';

function editAccountInTx(db: Db, change: SetMoneyAccount): string {
  const { tenantId, name, active, openingBalance = null } = change;
  const account = accountRow(db, tenantId, change.accountId);
  if (openingBalance !== null) {
    throw new RangeError(
      'the opening balance is set when the account is created; record a deposit or withdrawal instead',
    );
  }
  if (active === false && !balanceOf(db, account.accountId, moneyScaleIn(db, tenantId)).isZero()) {
    throw new ExpenseStateError(
      `« ${account.name} » still holds money: transfer it before archiving the account`,
    );
  }
  db.run(UPDATE_ACCOUNT, name, Number(active ?? account.active), account.accountId);
  return account.accountId;
}

function openAccountInTx(db: Db, by: Author, { kind, name, openingBalance }: SetMoneyAccount): string {
  const { tenantId } = by;
  if (kind === undefined || !MONEY_ACCOUNT_KINDS.includes(kind)) {
    throw new RangeError(`kind must be one of ${MONEY_ACCOUNT_KINDS.join(', ')}`);
  }
  const accountId = newId();
  const now = new Date();
  db.run(INSERT_ACCOUNT, accountId, tenantId, kind, name, now.toISOString());
  if (startsEmpty(openingBalance)) return accountId;

  bookMovementInTx(db, accountRow(db, tenantId, accountId), {
    ...by,
    kind: 'opening',
    amount: positiveAmount(openingBalance, 'openingBalance', moneyScaleIn(db, tenantId)),
    note: null,
    businessDate: businessDateNow(db, tenantId, now.getTime()),
    occurredAt: now.toISOString(),
  });
  return accountId;
}

/** "0.00" is nothing in a currency without decimals too. */
function startsEmpty(openingBalance: unknown): boolean {
  const text = asText(openingBalance ?? '').trim();
  return text === '' || Fixed.fromString(text, 2).isZero();
}
