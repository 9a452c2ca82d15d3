import type { CustomerLoyalty } from '../api/records/promotions.ts';

/**
 * The points to tell a customer. Among several tills this one's ledger is only a part, and below zero when points
 * that were earned elsewhere were spent here: so it is what the cloud last said, and what happened here since.
 */
export function shownPoints({ balance, entries, spendable }: CustomerLoyalty): number {
  const { cloudBalance, cloudBalanceAt } = spendable ?? {};
  if (typeof cloudBalance !== 'number' || !cloudBalanceAt) return balance;
  return entries
    .filter(({ occurredAt }) => occurredAt >= cloudBalanceAt)
    .reduce(
      (sum, { kind, points }) => sum + (kind === 'earn' || kind === 'redeem_refund' ? points : -points),
      cloudBalance,
    );
}
