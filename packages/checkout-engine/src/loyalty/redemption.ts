import type { Fixed } from '@kavru/decimal/fixed';
import { pointsForAmount } from '@kavru/domain/loyalty-points';
import { storedAmount } from '@kavru/domain/money';
import { consumeManagerApproval, resolveManagerApproval } from '../approvals/approvals.ts';
import { ApprovalRequiredError } from '../approvals/errors.ts';
import { managerApprovalHash } from '../approvals/fingerprints.ts';
import type { SaleRequest } from '../basket/requests.ts';
import { getActiveCustomerRow } from '../customers/customer-records.ts';
import { loyaltyAllowance } from '../shared-tills/points-share.ts';
import { isMultiTill } from '../shared-tills/till-count.ts';
import { hasPermission, requirePermission, roleLabelOf } from '../staff/permissions.ts';
import type { Db } from '../store/db.ts';
import {
  LoyaltyCustomerRequiredError,
  LoyaltyPointsInsufficientError,
  LoyaltyRedeemBelowMinimumError,
  LoyaltyRedeemCapExceededError,
  LoyaltyRedeemDisabledError,
} from './errors.ts';
import { redemptionNeedsApproval } from './points.ts';
import { ledgerBalance } from './points-ledger.ts';
import { getRedemptionSettings, type RedemptionSettings } from './settings.ts';

export interface SpendablePoints {
  /** What this till may spend now. */
  points: number;
  /** Whether that is this till's share of points that several tills spend. */
  shared: boolean;
  /** By this till's own entries. */
  balance: number;
  cloudBalance: number | null;
  cloudBalanceAt: string | null;
}

export function loyaltySpendable(db: Db, tenantId: string, customerId: string): SpendablePoints {
  const balance = ledgerBalance(db, tenantId, customerId);
  if (!isMultiTill(db, tenantId)) {
    return { points: Math.max(0, balance), shared: false, balance, cloudBalance: null, cloudBalanceAt: null };
  }
  const { remaining, cloudBalance, cloudBalanceAt } = loyaltyAllowance(db, tenantId, customerId);
  return { points: remaining, shared: true, balance, cloudBalance, cloudBalanceAt };
}

/** The fields of a sale request that a payment with points depends on. */
export type PointsPaymentRequest = Pick<
  SaleRequest,
  'scope' | 'deviceId' | 'checkoutId' | 'loyaltyCustomerId' | 'loyaltyApprovalId'
> & { tenders: readonly { method: string }[] };

/** A payment with points that may be taken. */
export interface Redemption {
  customerId: string;
  points: number;
  /** The points come from this till's share, which the sale has to charge. */
  shared: boolean;
  /** The manager who allowed a large payment. */
  approvedByStaffId: string | null;
}

/**
 * Checks the points payment of a sale, whose amount is `amount`; null when the sale has none. It runs inside the
 * sale's transaction, since it uses up the manager's approval.
 */
export function checkLoyaltyTender(
  db: Db,
  request: PointsPaymentRequest,
  amount: Fixed,
  staffId: string,
): Redemption | null {
  const tenders = request.tenders.filter(({ method }) => method === 'loyalty');
  if (tenders.length === 0) return null;
  if (tenders.length > 1) throw new RangeError('a sale takes at most one loyalty points tender');

  const { tenantId } = request.scope;
  const settings = getRedemptionSettings(db, tenantId);
  if (!settings.enabled) {
    throw new LoyaltyRedeemDisabledError('spending loyalty points is not enabled on this till');
  }
  requirePermission(db, staffId, 'loyalty.redeem', 'take a loyalty points payment');
  const customerId = request.loyaltyCustomerId;
  if (!customerId) {
    throw new LoyaltyCustomerRequiredError(
      "a loyalty points tender needs the sale's loyalty customer (loyaltyCustomerId)",
    );
  }
  getActiveCustomerRow(db, customerId, tenantId);
  const points = pointsWithinLimits(settings, amount);
  const { points: spendable, shared } = loyaltySpendable(db, tenantId, customerId);
  if (points > spendable) {
    throw new LoyaltyPointsInsufficientError({
      amount: amount.toString(),
      customerId,
      spendable,
      needed: points,
      shared,
    });
  }

  const needsManager =
    redemptionNeedsApproval(settings, amount) && !hasPermission(db, staffId, 'loyalty.redeem_large');
  const approvedByStaffId = needsManager
    ? useApproval(db, { request, customerId, amount, staffId, threshold: settings.approvalAbove })
    : null;
  return { customerId, points, shared, approvedByStaffId };
}

/** The points that the amount costs, within what one sale may spend. */
function pointsWithinLimits(
  { maxPerSale, minPoints, pointsPerMad }: RedemptionSettings,
  amount: Fixed,
): number {
  if (amount.isZero()) throw new RangeError('a loyalty points tender must be greater than zero');
  if (maxPerSale !== null && amount.cmp(storedAmount(maxPerSale, amount.scale)) > 0) {
    throw new LoyaltyRedeemCapExceededError(maxPerSale, amount.toString());
  }
  const points = pointsForAmount(amount, pointsPerMad);
  if (points < minPoints) throw new LoyaltyRedeemBelowMinimumError(minPoints, points);
  return points;
}

interface LargePayment {
  request: PointsPaymentRequest;
  customerId: string;
  amount: Fixed;
  staffId: string;
  threshold: string | null;
}

/** Uses the approval up for this checkout and gives the manager who granted it. */
function useApproval(db: Db, { request, customerId, amount, staffId, threshold }: LargePayment): string {
  const { checkoutId, deviceId, loyaltyApprovalId: approvalId } = request;
  if (!approvalId) {
    throw new ApprovalRequiredError(
      `role '${roleLabelOf(db, staffId)}' needs a manager's approval to take a points payment above ${threshold} MAD (requires permission loyalty.redeem_large)`,
    );
  }
  const subject = { checkoutId, customerId, amount: amount.toString() };
  const approver = resolveManagerApproval(db, {
    tenantId: request.scope.tenantId,
    deviceId,
    kind: 'loyalty_redeem',
    approvalId,
    hash: managerApprovalHash('loyalty_redeem', subject, () => null),
    requesterStaffId: staffId,
    documentId: checkoutId,
  });
  consumeManagerApproval(db, approvalId, checkoutId);
  return approver;
}
