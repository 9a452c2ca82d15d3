import type { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { daysBetween } from '@kavru/domain/time/local-time';
import { smallerOf, sumOf } from '../amounts.ts';
import { assertYmd } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { balanceOfMilli, isDebt, type LedgerKind, signedAmount } from './credit-ledger.ts';
import { getCustomerRow } from './customer-records.ts';

/** A ledger entry with the day on which a statement shows it. */
interface DatedEntry {
  entryId: string;
  kind: LedgerKind;
  amount: Fixed;
  /** The business date of the sale it belongs to, else the day in UTC on which it was recorded. */
  date: string;
  occurredAt: string;
  saleId: string | null;
  receiptNumber: string | null;
  note: string | null;
}

const DATED_ENTRIES = `SELECT e.entry_id AS entryId, e.kind, e.amount,
    coalesce(s.business_date, substr(e.occurred_at, 1, 10)) AS date, e.occurred_at AS occurredAt,
    e.sale_id AS saleId, s.receipt_number AS receiptNumber, e.note
  FROM customer_ledger_entry e LEFT JOIN sale s ON s.sale_id = e.sale_id AND s.tenant_id = e.tenant_id
  WHERE e.tenant_id = ? AND e.customer_id = ? ORDER BY date, e.occurred_at, e.rowid`;

/**
 * Every entry of the customer, in the order of a statement. Entries from before a change of currency may have more
 * decimals than it has. Each counts for what it moves the rounded balance by, so that together they give the balance:
 * 12.50 twice is 13 and 12.
 */
function ledgerWithDates(db: Db, tenantId: string, customerId: string): DatedEntry[] {
  const scale = moneyScaleIn(db, tenantId);
  const rows = db.all<Omit<DatedEntry, 'amount'> & { amount: string }>(DATED_ENTRIES, tenantId, customerId);
  let owedMilli = 0n;
  return rows.map((row) => {
    const before = balanceOfMilli(owedMilli, scale);
    owedMilli += signedAmount(row.kind, storedAmount(row.amount, 3)).units;
    return { ...row, amount: signedAmount(row.kind, balanceOfMilli(owedMilli, scale).sub(before)) };
  });
}

// Ageing

interface AgedDebt {
  entryId: string;
  date: string;
  kind: LedgerKind;
  amount: string;
  paid: string;
  outstanding: string;
  ageDays: number;
  receiptNumber: string | null;
}

export interface CustomerAging {
  asOf: string;
  balance: string;
  /** What is still to pay by age in days; `credit` is money held for the customer. */
  buckets: { d0_30: string; d31_60: string; d61_90: string; d90_plus: string; credit: string };
  /** Oldest first, paid ones too. */
  debts: AgedDebt[];
}

export function customerAging(db: Db, tenantId: string, customerId: string, asOf: string): CustomerAging {
  assertYmd(asOf, 'asOf');
  getCustomerRow(db, customerId, tenantId);
  return ageEntries(ledgerWithDates(db, tenantId, customerId), asOf, moneyScaleIn(db, tenantId));
}

/** All that was paid up to the day settles the oldest debts first, whenever it was paid. */
function ageEntries(ledger: readonly DatedEntry[], asOf: string, scale: number): CustomerAging {
  const entries = ledger.filter((entry) => entry.date <= asOf);
  const debts = entries.filter((entry) => isDebt(entry.kind));
  let credit = sumOf(amountsOf(entries.filter((entry) => !isDebt(entry.kind))), scale);
  const aged = debts.map((entry) => {
    const paid = smallerOf(entry.amount, credit);
    credit = credit.sub(paid);
    return { entry, paid, outstanding: entry.amount.sub(paid), ageDays: daysBetween(entry.date, asOf) };
  });

  const owedFor = (fromDays: number, toDays: number): Fixed => {
    const ofAge = aged.filter(({ ageDays }) => ageDays >= fromDays && ageDays <= toDays);
    const amounts = ofAge.map((debt) => debt.outstanding);
    return sumOf(amounts, scale);
  };
  return {
    asOf,
    balance: owedFor(0, Infinity).sub(credit).toString(),
    buckets: {
      d0_30: owedFor(0, 30).toString(),
      d31_60: owedFor(31, 60).toString(),
      d61_90: owedFor(61, 90).toString(),
      d90_plus: owedFor(91, Infinity).toString(),
      credit: credit.toString(),
    },
    debts: aged.map(({ entry, paid, outstanding, ageDays }) => ({
      entryId: entry.entryId,
      date: entry.date,
      kind: entry.kind,
      amount: entry.amount.toString(),
      paid: paid.toString(),
      outstanding: outstanding.toString(),
      ageDays,
      receiptNumber: entry.receiptNumber,
    })),
  };
}

function amountsOf(entries: readonly DatedEntry[]): Fixed[] {
  return entries.map((entry) => entry.amount);
}

// Statement

interface StatementEntry {
  entryId: string;
  date: string;
  occurredAt: string;
  kind: LedgerKind;
  amount: string;
  /** Negative for what the customer paid. */
  signedAmount: string;
  saleId: string | null;
  receiptNumber: string | null;
  note: string | null;
  balanceAfter: string;
}

export interface CustomerStatement {
  customerId: string;
  displayName: string;
  phone: string | null;
  creditCeiling: string | null;
  from: string;
  to: string;
  openingBalance: string;
  closingBalance: string;
  /** What the period's entries of each kind add up to, without a sign. */
  totals: {
    creditSales: string;
    repayments: string;
    adjustmentsIncrease: string;
    adjustmentsDecrease: string;
  };
  entries: StatementEntry[];
  /** As of the last day. */
  aging: CustomerAging;
}

/** The customer's account over a period, both days included. */
export function customerStatement(
  db: Db,
  tenantId: string,
  customerId: string,
  { from, to }: { from: string; to: string },
): CustomerStatement {
  assertYmd(from, 'from');
  assertYmd(to, 'to');
  if (from > to) throw new RangeError('from must be on or before to');
  const customer = getCustomerRow(db, customerId, tenantId);
  const scale = moneyScaleIn(db, tenantId);
  const ledger = ledgerWithDates(db, tenantId, customerId);
  const period = ledger.filter((entry) => entry.date >= from && entry.date <= to);
  const before = ledger.filter((entry) => entry.date < from);
  const openingBalance = sumOf(before.map(changeOf), scale);
  const totalOf = (kind: LedgerKind): string =>
    sumOf(amountsOf(period.filter((entry) => entry.kind === kind)), scale).toString();
  return {
    customerId,
    displayName: customer.display_name,
    phone: customer.phone,
    creditCeiling: customer.credit_ceiling,
    from,
    to,
    openingBalance: openingBalance.toString(),
    closingBalance: openingBalance.add(sumOf(period.map(changeOf), scale)).toString(),
    totals: {
      creditSales: totalOf('credit_sale'),
      repayments: totalOf('repayment'),
      adjustmentsIncrease: totalOf('adjustment_increase'),
      adjustmentsDecrease: totalOf('adjustment_decrease'),
    },
    entries: statementEntries(period, openingBalance),
    aging: ageEntries(ledger, to, scale),
  };
}

function changeOf(entry: DatedEntry): Fixed {
  return signedAmount(entry.kind, entry.amount);
}

function statementEntries(period: readonly DatedEntry[], openingBalance: Fixed): StatementEntry[] {
  let balance = openingBalance;
  return period.map((entry) => {
    const change = changeOf(entry);
    balance = balance.add(change);
    return {
      entryId: entry.entryId,
      date: entry.date,
      occurredAt: entry.occurredAt,
      kind: entry.kind,
      amount: entry.amount.toString(),
      signedAmount: change.toString(),
      saleId: entry.saleId,
      receiptNumber: entry.receiptNumber,
      note: entry.note,
      balanceAfter: balance.toString(),
    };
  });
}
