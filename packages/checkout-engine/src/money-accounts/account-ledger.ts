import { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import { asText } from '@kavru/domain/json-values';
import { storedAmount } from '@kavru/domain/money';
import { listLimit } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { ExpenseStateError, MoneyAccountNotFoundError } from './errors.ts';

// An account's balance is the sum of its movements, which are only ever added to.

export const MONEY_ACCOUNT_KINDS = ['safe', 'bank', 'other'] as const;
export type MoneyAccountKind = (typeof MONEY_ACCOUNT_KINDS)[number];

export interface AccountRow {
  accountId: string;
  kind: MoneyAccountKind;
  name: string;
  active: number;
  createdAt: string;
}

export const ACCOUNTS = `SELECT account_id AS accountId, kind, name, active, created_at AS createdAt
  FROM money_account WHERE tenant_id = ?`;
const ACCOUNT = `${ACCOUNTS} AND account_id = ?`;

export function accountRow(db: Db, tenantId: string, accountId: unknown): AccountRow {
  const row = typeof accountId === 'string' && db.get<AccountRow>(ACCOUNT, tenantId, accountId);
  if (!row) throw new MoneyAccountNotFoundError(`money account ${asText(accountId)} not found`);
  return row;
}

export function activeAccountRow(db: Db, tenantId: string, accountId: unknown): AccountRow {
  const row = accountRow(db, tenantId, accountId);
  if (!row.active) throw new ExpenseStateError(`« ${row.name} » is archived`);
  return row;
}

/** As text: a number would lose centimes. */
const BALANCE = 'SELECT CAST(units AS TEXT) AS units FROM account_balance WHERE account_id = ? AND scale = ?';

export function balanceOf(db: Db, accountId: string, scale: number): Fixed {
  return Fixed.fromUnits(BigInt(db.get<{ units: string }>(BALANCE, accountId, scale)?.units ?? 0), scale);
}

/** Every way in which money enters or leaves an account, and whether it adds to the balance. */
const ADDS_TO_ACCOUNT = {
  opening: true,
  deposit: true,
  withdrawal: false,
  transfer_out: false,
  transfer_in: true,
  from_drawer: true,
  to_drawer: false,
  expense: false,
  expense_void: true,
} as const;

type AccountMovementKind = keyof typeof ADDS_TO_ACCOUNT;

export interface AccountMovement {
  movementId: string;
  accountId: string;
  kind: AccountMovementKind;
  /** Negative for what leaves the account. */
  amount: string;
  note: string | null;
  businessDate: string;
  occurredAt: string;
  staffId: string;
  transferId: string | null;
  expenseId: string | null;
}

interface NewMovement {
  tenantId: string;
  staffId: string;
  kind: AccountMovementKind;
  /** Always positive: the kind gives the direction. */
  amount: Fixed;
  note: string | null;
  businessDate: string;
  occurredAt: string;
  transferId?: string;
  expenseId?: string;
  cashMovementId?: string;
}

/** The only way into the ledger. It refuses to take out more than there is, so no account goes below zero. */
export function bookMovementInTx(db: Db, account: AccountRow, entry: NewMovement): AccountMovement {
  const { tenantId, kind, amount, note, businessDate, occurredAt, staffId, cashMovementId = null } = entry;
  const adds = ADDS_TO_ACCOUNT[kind];
  if (!adds) requireFunds(db, account, amount);
  const movement: AccountMovement = {
    movementId: newId(),
    accountId: account.accountId,
    kind,
    amount: (adds ? amount : amount.neg()).toString(),
    note,
    businessDate,
    occurredAt,
    staffId,
    transferId: entry.transferId ?? null,
    expenseId: entry.expenseId ?? null,
  };
  insertRecord(db, 'account_movement', { ...movement, tenantId, cashMovementId });
  return movement;
}

function requireFunds(db: Db, account: AccountRow, amount: Fixed): void {
  const balance = balanceOf(db, account.accountId, amount.scale);
  if (balance.cmp(amount) < 0) {
    throw new ExpenseStateError(`« ${account.name} » holds ${balance} MAD, less than ${amount}`);
  }
}

const MOVEMENTS = `SELECT movement_id AS movementId, account_id AS accountId, kind, amount, note,
    business_date AS businessDate, occurred_at AS occurredAt, staff_id AS staffId, transfer_id AS transferId,
    expense_id AS expenseId
  FROM account_movement WHERE account_id = ? ORDER BY occurred_at DESC, rowid DESC LIMIT ?`;

const USUALLY_LISTED = 200;
const MOST_LISTED = 1000;

/** Newest first. */
export function listAccountMovements(
  db: Db,
  tenantId: string,
  accountId: string,
  limit?: number,
): AccountMovement[] {
  accountRow(db, tenantId, accountId);
  const scale = moneyScaleIn(db, tenantId);
  return db
    .all<AccountMovement>(MOVEMENTS, accountId, listLimit(limit, USUALLY_LISTED, MOST_LISTED))
    .map((row) => ({ ...row, amount: storedAmount(row.amount, scale).toString() }));
}
