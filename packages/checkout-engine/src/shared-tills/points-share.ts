import { isWholeNumber } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { withTransaction } from '../store/transaction.ts';

// With several tills, no till sees what a customer spent at the others. So each one spends only the points that the
// cloud granted it beforehand: its share, called an allowance on the wire.

export interface LoyaltyAllowance {
  /** All that the cloud ever granted this till for the customer. */
  granted: number;
  consumed: number;
  remaining: number;
  /** The customer's points over all tills, to show: as the cloud last said, and when. */
  cloudBalance: number | null;
  cloudBalanceAt: string | null;
}

const ALLOWANCE = `SELECT granted_points AS granted, consumed_points AS consumed, cloud_balance AS cloudBalance,
    cloud_balance_at AS cloudBalanceAt
  FROM loyalty_allowance WHERE tenant_id = ? AND customer_id = ?`;

export function loyaltyAllowance(db: Db, tenantId: string, customerId: string): LoyaltyAllowance {
  const row = db.get<Omit<LoyaltyAllowance, 'remaining'>>(ALLOWANCE, tenantId, customerId);
  if (!row) return { granted: 0, consumed: 0, remaining: 0, cloudBalance: null, cloudBalanceAt: null };
  return { ...row, remaining: Math.max(0, row.granted - row.consumed) };
}

const MAX_GRANT = 1_000_000_000_000;
const SET_GRANTED = `INSERT INTO loyalty_allowance
  (tenant_id, customer_id, granted_points, consumed_points, cloud_balance, cloud_balance_at, updated_at)
  VALUES (@tenantId, @customerId, @granted, 0, @cloudBalance, @cloudBalanceAt, @now)
  ON CONFLICT (tenant_id, customer_id) DO UPDATE SET granted_points = excluded.granted_points,
    cloud_balance = COALESCE(excluded.cloud_balance, cloud_balance),
    cloud_balance_at = COALESCE(excluded.cloud_balance_at, cloud_balance_at),
    updated_at = excluded.updated_at`;

/**
 * Stores the total that the cloud grants, in place of the earlier one; what was spent of it stays spent.
 * Both numbers come from the cloud as they are. Without a balance the one known stays.
 */
export function setLoyaltyAllowanceGranted(
  db: Db,
  tenantId: string,
  customerId: string,
  grantedTotal: unknown,
  cloudBalance?: unknown,
): void {
  if (!isWholeNumber(grantedTotal, 0, MAX_GRANT)) {
    throw new RangeError('grantedTotal must be a whole number of points');
  }
  const now = new Date().toISOString();
  const balance = isWholeNumber(cloudBalance, Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER)
    ? cloudBalance
    : null;
  db.run(SET_GRANTED, {
    tenantId,
    customerId,
    granted: grantedTotal,
    cloudBalance: balance,
    cloudBalanceAt: balance === null ? null : now,
    now,
  });
}

export interface ChargeLoyaltyAllowance {
  tenantId: string;
  customerId: string;
  points: number;
  saleId: string;
  /** When the sale was posted. */
  at: string;
}

const CHARGE = `UPDATE loyalty_allowance SET consumed_points = consumed_points + @points, updated_at = @at
  WHERE tenant_id = @tenantId AND customer_id = @customerId`;

/** Takes the points that a sale spends out of this till's share. */
export function chargeLoyaltyAllowanceInTx(db: Db, charge: ChargeLoyaltyAllowance): void {
  const { tenantId, customerId, points, saleId, at } = charge;
  db.run(CHARGE, { tenantId, customerId, points, at });
  insertRecord(db, 'loyalty_allowance_use', { saleId, tenantId, customerId, points, usedAt: at });
}

// Giving points back that this till does not need

export interface IdleLoyaltyAllowance {
  customerId: string;
  granted: number;
  consumed: number;
  headroom: number;
}

/** Both exceptions start from the few sales that are recent or unsent, not from every use there ever was. */
const IDLE = `SELECT customer_id AS customerId, granted_points AS granted, consumed_points AS consumed,
    granted_points - consumed_points AS headroom
  FROM loyalty_allowance
  WHERE tenant_id = @tenantId AND granted_points > consumed_points AND updated_at NOT BETWEEN @idleSince AND @now
    AND customer_id NOT IN (
      SELECT u.customer_id FROM sale s CROSS JOIN loyalty_allowance_use u ON u.sale_id = s.sale_id
      WHERE s.tenant_id = @tenantId AND s.posted_at BETWEEN @idleSince AND @now)
    AND customer_id NOT IN (
      SELECT u.customer_id FROM outbox o CROSS JOIN loyalty_allowance_use u ON u.sale_id = o.aggregate_id
      WHERE o.status = 'pending' AND o.event_type = 'sale.posted' AND u.tenant_id = @tenantId)
  ORDER BY updated_at, customer_id LIMIT @limit`;

/**
 * Shares with unspent points that nobody touched since `idleSince`, the oldest first. What is later than `now` happened
 * while the clock was ahead, and does not count as recent.
 */
export function idleLoyaltyAllowances(
  db: Db,
  tenantId: string,
  idleSince: string,
  limit = 50,
  now = '9999',
): IdleLoyaltyAllowance[] {
  return db.all<IdleLoyaltyAllowance>(IDLE, { tenantId, idleSince, limit, now });
}

const WITHDRAW = `UPDATE loyalty_allowance SET granted_points = consumed_points, updated_at = ?
  WHERE tenant_id = ? AND customer_id = ?`;

/** Keeps the till from spending the rest of its share, before the cloud is told that it can have it back. */
export function withdrawLoyaltyAllowance(
  db: Db,
  tenantId: string,
  customerId: string,
): { consumed: number; released: number } {
  return withTransaction(db, () => {
    const { consumed, remaining: released } = loyaltyAllowance(db, tenantId, customerId);
    if (released > 0) db.run(WITHDRAW, new Date().toISOString(), tenantId, customerId);
    return { consumed, released };
  });
}

const UNSYNCED_SPENT = `SELECT COALESCE(SUM(t.points), 0) AS points
  FROM outbox o CROSS JOIN tender t ON t.sale_id = o.aggregate_id
  WHERE o.status IN ('pending', 'quarantined') AND o.event_type = 'sale.posted' AND o.tenant_id = @tenantId
    AND t.method = 'loyalty' AND t.customer_id = @customerId
    AND NOT EXISTS (SELECT 1 FROM loyalty_allowance_use u WHERE u.sale_id = t.sale_id)`;

/** Points spent while this till was the only one, in sales that the cloud has not taken in yet. */
export function unsyncedLedgerSpent(db: Db, tenantId: string, customerId: string): number {
  return db.get<{ points: number }>(UNSYNCED_SPENT, { tenantId, customerId })!.points;
}
