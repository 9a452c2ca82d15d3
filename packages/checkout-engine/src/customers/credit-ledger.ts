import { Fixed } from '@kavru/decimal/fixed';
import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { boundedAmount } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { enqueueLedgerEntry } from './cloud-events.ts';

/** What can happen to a customer's account, and whether they owe more afterwards. */
const ADDS_TO_DEBT = {
  credit_sale: true,
  repayment: false,
  adjustment_increase: true,
  /** Also the part of a return that goes back to the account. */
  adjustment_decrease: false,
} as const;

export type LedgerKind = keyof typeof ADDS_TO_DEBT;

/** A debt is an entry that has to be paid one day; everything else pays. */
export function isDebt(kind: LedgerKind): boolean {
  return ADDS_TO_DEBT[kind];
}

/** The entry's effect on what the customer owes. */
export function signedAmount(kind: LedgerKind, amount: Fixed): Fixed {
  return isDebt(kind) ? amount : amount.neg();
}

const BALANCE = `SELECT owed_milli AS owedMilli FROM customer_balance
  WHERE tenant_id = ? AND customer_id = ?`;

/**
 * What the customer owes, at the tenant's money scale: the sum of their entries, below zero for money held for them.
 * It is zero for a customer nobody knows.
 */
export function getCustomerBalanceInternal(db: Db, tenantId: string, customerId: string): Fixed {
  const row = db.get<{ owedMilli: number }>(BALANCE, tenantId, customerId);
  return balanceOfMilli(row?.owedMilli ?? 0, moneyScaleIn(db, tenantId));
}

/**
 * Only entries from before a change of currency leave something to round. A half goes upward below zero too: who owes
 * 12.50 and pays the 13 that they are asked for then owes nothing.
 */
export function balanceOfMilli(owedMilli: number | bigint, scale: number): Fixed {
  const milli = BigInt(owedMilli);
  return Fixed.fromUnits(milli < 0n ? milli + 1n : milli, 3).rescale(scale);
}

// Entries

export const REPAYMENT_METHODS = ['cash', 'cheque', 'bank_transfer', 'mobile_money', 'other'] as const;
export type RepaymentMethod = (typeof REPAYMENT_METHODS)[number];

export interface LedgerEntry {
  entryId: string;
  customerId: string;
  kind: LedgerKind;
  /** Always positive: the kind gives the direction. */
  amount: string;
  /** The sale bought on credit, or the one that a return took goods back from. */
  saleId: string | null;
  staffId: string;
  note: string | null;
  occurredAt: string;
  /** Only on a repayment that says how it was paid. */
  paymentMethod?: RepaymentMethod;
  reference?: string;
}

export interface NewLedgerEntry {
  tenantId: string;
  /** The till that tells the cloud. */
  deviceId: string;
  customerId: string;
  kind: LedgerKind;
  amount: Fixed;
  saleId?: string | null | undefined;
  staffId: string;
  note?: string | null | undefined;
  occurredAt: string;
  paymentMethod?: RepaymentMethod | null | undefined;
  reference?: string | null | undefined;
}

export interface LedgerEntryRow extends Omit<LedgerEntry, 'paymentMethod' | 'reference'> {
  paymentMethod: RepaymentMethod | null;
  reference: string | null;
}

function toLedgerEntry({ paymentMethod, reference, ...entry }: LedgerEntryRow): LedgerEntry {
  return { ...entry, ...(paymentMethod && { paymentMethod }), ...(reference && { reference }) };
}

/** An amount as a request brings it: `what` names it in the refusal. */
export function ledgerAmount(text: string, scale: number, what: string): Fixed {
  const amount = boundedAmount(text, scale, what);
  if (amount.isZero() || amount.isNegative()) {
    throw new RangeError(`${what} amount must be positive, got ${text}`);
  }
  return amount;
}

/**
 * Writes an entry and queues it for the cloud, which learns of credit sales through the sale itself.
 * Entries are never changed: a mistake is corrected by another entry.
 */
export function addLedgerEntryInTx(db: Db, entry: NewLedgerEntry): LedgerEntry {
  const row: LedgerEntryRow = {
    entryId: newJournalId(),
    customerId: entry.customerId,
    kind: entry.kind,
    amount: entry.amount.toString(),
    saleId: entry.saleId ?? null,
    staffId: entry.staffId,
    note: entry.note ?? null,
    occurredAt: entry.occurredAt,
    paymentMethod: entry.paymentMethod ?? null,
    reference: entry.reference ?? null,
  };
  insertRecord(db, 'customer_ledger_entry', { ...row, tenantId: entry.tenantId });
  enqueueLedgerEntry(db, entry.tenantId, entry.deviceId, row.entryId);
  return toLedgerEntry(row);
}

/** The plus sign makes SQLite go by the customer: otherwise it would look for them through everybody's entries. */
const LATEST_ENTRIES = `SELECT entry_id AS entryId, customer_id AS customerId, kind, amount, sale_id AS saleId,
    staff_id AS staffId, note, occurred_at AS occurredAt, payment_method AS paymentMethod, reference
  FROM customer_ledger_entry WHERE tenant_id = ? AND customer_id = ?
  ORDER BY +occurred_at DESC, rowid DESC LIMIT ?`;

/** The customer's entries, newest first. */
export function listCustomerLedger(
  db: Db,
  tenantId: string,
  customerId: string,
  limit: number = 50,
): LedgerEntry[] {
  return db.all<LedgerEntryRow>(LATEST_ENTRIES, tenantId, customerId, limit).map(toLedgerEntry);
}
