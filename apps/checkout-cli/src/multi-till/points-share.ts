import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { CloudCallError } from '../cloud-errors.ts';
import { withCreditLock } from './customer-lock.ts';
import { authorizationOf, requireAuth, tillReport } from './device-access.ts';
import { askAboutShare } from './unanswered-shares.ts';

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

  return withCreditLock(tenantId, lockKey(customerId), async () => {
    const held = remainingNow();
    if (covers(held)) return { ok: true, remaining: held };
    const body = {
      customerId,
      minimum: Math.max(0, minimum - held),
      unsyncedSpent: engine.unsyncedLoyaltySpent(tenantId, customerId),
    };
    const report = tillReport(engine, tenantId);
    try {
      const answer = await askAboutShare(engine, 'points', customerId, () =>
        cloud.deviceCall('POST', '/v1/loyalty/allowance', authorization, body, report),
      );
      engine.setLoyaltyAllowanceGranted(tenantId, customerId, answer.grantedTotal, answer.balance);
      const remaining = remainingNow();
      return { ok: remaining >= minimum, remaining, ...pointsIn(answer) };
    } catch (error) {
      if (!(error instanceof CloudCallError)) throw error;
      const { grantedTotal, balance } = error.body;
      if (typeof grantedTotal === 'number') {
        engine.setLoyaltyAllowanceGranted(tenantId, customerId, grantedTotal, balance);
      }
      return { ok: false, remaining: remainingNow(), error: error.code, ...pointsIn(error.body) };
    }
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
  return withCreditLock(tenantId, lockKey(customerId), async () => {
    if (stillEligible && !stillEligible()) return 0;
    // Before the cloud can give them to another till, this one stops spending them.
    const { consumed, released } = engine.withdrawLoyaltyAllowance(tenantId, customerId);
    const body = { customerId, localConsumedTotal: consumed };
    const path = '/v1/loyalty/allowance/release';
    const { grantedTotal } = await askAboutShare(engine, 'points', customerId, () =>
      cloud.deviceCall('POST', path, authorization, body, report),
    );
    const { granted } = engine.loyaltyAllowance(tenantId, customerId);
    // A share that was given back must not come to life again by the answer.
    if (typeof grantedTotal === 'number' && grantedTotal <= granted) {
      engine.setLoyaltyAllowanceGranted(tenantId, customerId, grantedTotal);
    }
    return released;
  });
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
