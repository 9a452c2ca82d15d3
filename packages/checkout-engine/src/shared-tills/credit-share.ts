import { Fixed } from '@kavru/decimal/fixed';
import { paddedAmount, storedAmount } from '@kavru/domain/money';
import { atLeastZero, sumOfStored } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { isCloudMoney } from './cloud-values.ts';

// With several tills, none sees what a customer just bought on credit at the others. So the cloud grants each till
// a share of the customer's ceiling, and the till sells on credit only within it.

/** The credit sale does not fit in what is left of this till's share. */
export class CreditAllowanceInsufficientError extends Error {
  readonly remaining: string;
  readonly needed: string;
  /** Why the cloud granted no more, set by whoever asked it: being online does not help a customer at their ceiling. */
  reason: string | undefined;

  constructor(customerId: string, needed: string, remaining: string) {
    super(
      `credit sale of ${needed} exceeds this till's remaining credit allowance of ${remaining} ` +
        `for customer ${customerId} (the ceiling is shared between tills)`,
    );
    this.remaining = remaining;
    this.needed = needed;
  }
}

export interface CreditAllowance {
  granted: string;
  consumed: string;
  remaining: string;
}

interface Share {
  granted: Fixed;
  consumed: Fixed;
  /** Negative when the cloud took back more than was left. */
  headroom: Fixed;
}

interface ShareRow {
  granted_total: string;
  consumed_total: string;
}

const SHARE =
  'SELECT granted_total, consumed_total FROM credit_allowance WHERE tenant_id = ? AND customer_id = ?';

function toShare(row: ShareRow, scale: number): Share {
  const granted = storedAmount(row.granted_total, scale);
  const consumed = storedAmount(row.consumed_total, scale);
  return { granted, consumed, headroom: granted.sub(consumed) };
}

function shareOf(db: Db, tenantId: string, customerId: string): Share {
  const row = db.get<ShareRow>(SHARE, tenantId, customerId);
  return toShare(row ?? { granted_total: '0', consumed_total: '0' }, moneyScaleIn(db, tenantId));
}

export function creditAllowance(db: Db, tenantId: string, customerId: string): CreditAllowance {
  const { granted, consumed, headroom } = shareOf(db, tenantId, customerId);
  return {
    granted: granted.toString(),
    consumed: consumed.toString(),
    remaining: atLeastZero(headroom).toString(),
  };
}

/** Only for a tenant with several tills, after the ceiling was checked on this till's own ledger. */
export function assertCreditAllowance(db: Db, tenantId: string, customerId: string, amount: Fixed): void {
  const remaining = atLeastZero(shareOf(db, tenantId, customerId).headroom);
  if (amount.cmp(remaining) > 0) {
    throw new CreditAllowanceInsufficientError(customerId, amount.toString(), remaining.toString());
  }
}

export interface CreditSale {
  tenantId: string;
  customerId: string;
  amount: Fixed;
  saleId: string;
  /** When the sale was posted. */
  at: string;
}

const SET_CONSUMED = `UPDATE credit_allowance SET consumed_total = @consumed, updated_at = @at
  WHERE tenant_id = @tenantId AND customer_id = @customerId`;

/** Spends the share that `assertCreditAllowance` found large enough, inside the sale's transaction. */
export function chargeCreditAllowanceInTx(db: Db, sale: CreditSale): void {
  const { tenantId, customerId, amount, saleId, at } = sale;
  const consumed = shareOf(db, tenantId, customerId).consumed.add(amount).toString();
  db.run(SET_CONSUMED, { tenantId, customerId, consumed, at });
  const use = { saleId, tenantId, customerId, amount: amount.toString(), usedAt: at };
  insertRecord(db, 'credit_allowance_use', use);
}

const SET_GRANTED = `INSERT INTO credit_allowance
  (tenant_id, customer_id, granted_total, consumed_total, updated_at)
  VALUES (@tenantId, @customerId, @granted, @nothing, @now)
  ON CONFLICT (tenant_id, customer_id) DO UPDATE
  SET granted_total = excluded.granted_total, updated_at = excluded.updated_at`;

/** The cloud's total replaces the one before; what was spent stays spent. */
export function setCreditAllowanceGranted(
  db: Db,
  tenantId: string,
  customerId: string,
  grantedTotal: string,
): void {
  if (!isCloudMoney(grantedTotal)) throw new RangeError('grantedTotal must be a decimal string');
  const scale = moneyScaleIn(db, tenantId);
  const granted = paddedAmount(grantedTotal, scale).toString();
  const nothing = Fixed.zero(scale).toString();
  db.run(SET_GRANTED, { tenantId, customerId, granted, nothing, now: new Date().toISOString() });
}

export interface CreditWithdrawal {
  consumed: string;
  released: string;
}

const LOWER_GRANT = `UPDATE credit_allowance SET granted_total = ?, updated_at = ?
  WHERE tenant_id = ? AND customer_id = ?`;

/**
 * Gives up what is left of the share before the cloud hears of it: a credit sale made meanwhile is refused rather
 * than paid out of what another till may already have.
 */
export function withdrawCreditAllowance(db: Db, tenantId: string, customerId: string): CreditWithdrawal {
  return withTransaction(db, () => {
    const { consumed, headroom } = shareOf(db, tenantId, customerId);
    const released = atLeastZero(headroom);
    if (!released.isZero()) {
      db.run(LOWER_GRANT, consumed.toString(), new Date().toISOString(), tenantId, customerId);
    }
    return { consumed: consumed.toString(), released: released.toString() };
  });
}

export interface IdleCreditAllowance {
  customerId: string;
  granted: string;
  consumed: string;
  headroom: string;
  updatedAt: string;
}

// The queries below start from the few sales that are recent or wait for the cloud, and CROSS JOIN keeps it so: no
// index leads from a sale to its event, nor to the uses of a given time.

const IDLE_SHARES = `SELECT customer_id, granted_total, consumed_total, updated_at FROM credit_allowance
  WHERE tenant_id = @tenantId AND granted_total <> consumed_total AND updated_at NOT BETWEEN @idleSince AND @now
  AND customer_id NOT IN (
    SELECT u.customer_id FROM sale s CROSS JOIN credit_allowance_use u ON u.sale_id = s.sale_id
    WHERE s.tenant_id = @tenantId AND s.posted_at BETWEEN @idleSince AND @now)
  AND customer_id NOT IN (
    SELECT s.customer_id FROM outbox o CROSS JOIN sale s ON s.sale_id = o.aggregate_id
    WHERE o.status = 'pending' AND o.event_type = 'sale.posted'
    AND s.tenant_id = @tenantId AND s.customer_id IS NOT NULL
    AND (trim(s.receivable_amount, '0.') <> ''
      OR EXISTS (SELECT 1 FROM credit_allowance_use u WHERE u.sale_id = s.sale_id)))
  ORDER BY updated_at, customer_id`;

/**
 * Shares that nobody sold on since then and that the cloud may have back, the longest idle first. What is later than
 * `now` happened while the clock was ahead, and does not count as recent.
 */
export function idleCreditAllowances(
  db: Db,
  tenantId: string,
  idleSince: string,
  limit = 50,
  now = '9999',
): IdleCreditAllowance[] {
  const scale = moneyScaleIn(db, tenantId);
  return db
    .all<ShareRow & { customer_id: string; updated_at: string }>(IDLE_SHARES, { tenantId, idleSince, now })
    .map((row) => ({ row, share: toShare(row, scale) }))
    .filter(({ share }) => !share.headroom.isNegative() && !share.headroom.isZero())
    .slice(0, limit)
    .map(({ row, share }) => ({
      customerId: row.customer_id,
      granted: share.granted.toString(),
      consumed: share.consumed.toString(),
      headroom: share.headroom.toString(),
      updatedAt: row.updated_at,
    }));
}

const UNSYNCED_CREDIT = `SELECT s.receivable_amount AS amount
  FROM outbox o CROSS JOIN sale s ON s.sale_id = o.aggregate_id
  WHERE o.status = 'pending' AND o.event_type = 'sale.posted' AND s.tenant_id = ? AND s.customer_id = ?
  AND NOT EXISTS (SELECT 1 FROM credit_allowance_use u WHERE u.sale_id = s.sale_id)`;

/** Credit sold while this was the only till, which the cloud has not heard of yet. */
export function unsyncedUnallocatedReceivable(db: Db, tenantId: string, customerId: string): string {
  const scale = moneyScaleIn(db, tenantId);
  const sales = db.all<{ amount: string }>(UNSYNCED_CREDIT, tenantId, customerId);
  return sumOfStored(sales, 'amount', scale).toString();
}
