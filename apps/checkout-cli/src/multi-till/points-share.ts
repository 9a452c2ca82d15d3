import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { withCreditLock } from './customer-lock.ts';
import { authorizationOf, requireAuth, tillReport } from './device-access.ts';
import { askAboutShare, type Share, type ShareAnswer, topUpShare } from './unanswered-shares.ts';

export interface PointsTopUp {
  /** The share covers the payment now. */
  ok: boolean;
  remaining: number;
  /** The customer's points over all tills, when the cloud said so. */
  balance?: number;
  /** Points that the cloud could still grant this till, when it said so. */
  available?: number;
  error?: string;
}

/**
 * Asks the cloud for more of the customer's points when a payment of `minimum` points needs them. With 0 it asks for
 * none, and only learns how many there are.
 */
export async function ensureLoyaltyAllowance(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  customerId: string,
  minimum: number,
): Promise<PointsTopUp> {
  const { tenantId } = config;
  const remainingNow = () => engine.loyaltyAllowance(tenantId, customerId).remaining;
  const covers = (remaining: number) => minimum > 0 && minimum <= remaining;

  const before = remainingNow();
  if (covers(before)) return { ok: true, remaining: before };
  const authorization = authorizationOf(config);
  if (authorization === null) return { ok: false, remaining: before, error: 'no_credential' };

  const share: Share = { engine, purse: 'points', customerId };
  const take = ({ grantedTotal, balance }: JsonRecord): boolean => {
    if (typeof grantedTotal !== 'number') return false;
    engine.setLoyaltyAllowanceGranted(tenantId, customerId, grantedTotal, balance);
    return true;
  };
  const ask = async () => {
    const { granted, remaining } = engine.loyaltyAllowance(tenantId, customerId);
    const missing = Math.max(0, minimum - remaining);
    const unsyncedSpent = engine.unsyncedLoyaltySpent(tenantId, customerId);
    const body = { customerId, minimum: missing, unsyncedSpent };
    const report = tillReport(engine, tenantId);
    const request = () => cloud.deviceCall('POST', '/v1/loyalty/allowance', authorization, body, report);
    const answer = await askAboutShare(share, request, take);
    const known = answer.refusal ? granted : granted + missing;
    return { ...answer, isExplained: engine.loyaltyAllowance(tenantId, customerId).granted <= known };
  };

  return withCreditLock(tenantId, lockKey(customerId), async () => {
    const held = remainingNow();
    if (covers(held)) return { ok: true, remaining: held };
    const { body, refusal } = await topUpShare(share, {
      ask,
      giveBack: () => giveBack(share, cloud, tenantId, authorization),
      take,
    });
    const remaining = remainingNow();
    if (refusal) return { ok: false, remaining, error: refusal.code, ...pointsIn(body) };
    return { ok: remaining >= minimum, remaining, ...pointsIn(body) };
  });
}

function lockKey(customerId: string): string {
  return `loyalty:${customerId}`;
}

function pointsIn({ balance, available }: JsonRecord): Pick<PointsTopUp, 'balance' | 'available'> {
  return {
    ...(typeof balance === 'number' && { balance }),
    ...(typeof available === 'number' && { available }),
  };
}

/** Gives the till's unspent share of the customer's points back, and says how many they were. */
export function releaseLoyaltyOne(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  authorization: string,
  customerId: string,
  report?: TillReport,
  stillEligible?: () => boolean,
): Promise<number> {
  const { tenantId } = config;
  const share: Share = { engine, purse: 'points', customerId };
  return withCreditLock(tenantId, lockKey(customerId), async () => {
    if (stillEligible && !stillEligible()) return 0;
    const { refusal, released } = await giveBack(share, cloud, tenantId, authorization, report);
    if (refusal) throw refusal;
    return released;
  });
}

async function giveBack(
  share: Share,
  cloud: CloudClient,
  tenantId: string,
  authorization: string,
  report?: TillReport,
): Promise<ShareAnswer & { released: number }> {
  const { engine, customerId } = share;
  // Before the cloud can give them to another till, this one stops spending them.
  const { consumed, released } = engine.withdrawLoyaltyAllowance(tenantId, customerId);
  const body = { customerId, localConsumedTotal: consumed };
  const path = '/v1/loyalty/allowance/release';
  const request = () => cloud.deviceCall('POST', path, authorization, body, report);
  const answer = await askAboutShare(share, request, ({ grantedTotal }) => {
    const { granted } = engine.loyaltyAllowance(tenantId, customerId);
    // A share that was given back must not come to life again by the answer.
    if (typeof grantedTotal === 'number' && grantedTotal <= granted) {
      engine.setLoyaltyAllowanceGranted(tenantId, customerId, grantedTotal);
    }
    return true;
  });
  return { ...answer, released };
}

/** After a payment that failed: another till may need the points that were fetched for it. */
export async function releaseLoyaltyAllowance(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  customerId: string,
): Promise<number> {
  return releaseLoyaltyOne(engine, cloud, config, requireAuth(config), customerId);
}
