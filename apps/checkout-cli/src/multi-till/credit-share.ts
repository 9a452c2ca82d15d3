import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { isCloudMoney } from '@kavru/checkout-engine/shared-tills/cloud-values';
import { Fixed } from '@kavru/decimal/fixed';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { CloudCallError } from '../cloud-errors.ts';
import { withCreditLock } from './customer-lock.ts';
import { authorizationOf } from './device-access.ts';
import { askAboutShare } from './unanswered-shares.ts';

/** The cloud speaks of every currency with two decimals. */
export const CLOUD_SCALE = 2;

export interface CreditTopUp {
  /** The share covers the sale now. */
  ok: boolean;
  remaining: string;
  /** What the cloud could still grant, when it refused and said so. */
  available?: unknown;
  error?: string;
}

/** Asks the cloud for a larger share of the customer's ceiling when a sale of `amount` on credit needs one. */
export async function ensureCreditAllowance(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  customerId: string,
  amount: string,
): Promise<CreditTopUp> {
  const { tenantId } = config;
  const needed = Fixed.fromString(amount, CLOUD_SCALE);
  const look = () => {
    const { remaining } = engine.creditAllowance(tenantId, customerId);
    const shortfall = needed.sub(Fixed.fromString(remaining, CLOUD_SCALE));
    return { remaining, shortfall, ok: shortfall.isNegative() || shortfall.isZero() };
  };

  const before = look();
  if (before.ok) return { ok: true, remaining: before.remaining };
  const authorization = authorizationOf(config);
  if (authorization === null) return { ok: false, remaining: before.remaining, error: 'no_credential' };

  return withCreditLock(tenantId, customerId, async () => {
    // Whoever held the lock before may have brought enough for both.
    const { ok, remaining, shortfall } = look();
    if (ok) return { ok, remaining };
    const body = {
      customerId,
      minimum: shortfall.toString(),
      unsyncedReceivable: engine.unsyncedUnallocatedReceivable(tenantId, customerId),
    };
    const report = { pending: engine.countPendingOutbox() };
    try {
      const answer = await askAboutShare(engine, 'credit', customerId, () =>
        cloud.deviceCall('POST', '/v1/credit/allowance', authorization, body, report),
      );
      engine.setCreditAllowanceGranted(tenantId, customerId, String(answer.grantedTotal));
    } catch (error) {
      if (!(error instanceof CloudCallError)) throw error;
      const { grantedTotal, available } = error.body;
      if (isCloudMoney(grantedTotal)) {
        engine.setCreditAllowanceGranted(tenantId, customerId, grantedTotal);
      }
      const left = look().remaining;
      return { ok: false, remaining: left, error: error.code, ...(available !== undefined && { available }) };
    }
    const after = look();
    return { ok: after.ok, remaining: after.remaining };
  });
}

/** Gives the till's unused share of the customer's ceiling back, and says how much it was. */
export function releaseOne(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  authorization: string,
  customerId: string,
  report?: TillReport,
  stillEligible?: () => boolean,
): Promise<string> {
  const { tenantId } = config;
  return withCreditLock(tenantId, customerId, async () => {
    if (stillEligible && !stillEligible()) return '0.00';
    // Before the cloud can give it to another till, this one stops lending from it.
    const { consumed, released } = engine.withdrawCreditAllowance(tenantId, customerId);
    const body = { customerId, localConsumedTotal: consumed };
    const path = '/v1/credit/allowance/release';
    const { grantedTotal } = await askAboutShare(engine, 'credit', customerId, () =>
      cloud.deviceCall('POST', path, authorization, body, report),
    );
    if (isCloudMoney(grantedTotal) && !isAbove(grantedTotal, engine.creditAllowance(tenantId, customerId))) {
      engine.setCreditAllowanceGranted(tenantId, customerId, grantedTotal);
    }
    return released;
  });
}

/** A share that was given back must not come to life again by the answer. */
function isAbove(total: string, { granted }: { granted: string }): boolean {
  return Fixed.fromString(total, CLOUD_SCALE).cmp(Fixed.fromString(granted, CLOUD_SCALE)) > 0;
}
