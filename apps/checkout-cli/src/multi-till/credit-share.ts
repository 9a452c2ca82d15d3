import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { isCloudMoney } from '@kavru/checkout-engine/shared-tills/cloud-values';
import { Fixed } from '@kavru/decimal/fixed';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { withCreditLock } from './customer-lock.ts';
import { authorizationOf } from './device-access.ts';
import { askAboutShare, type Share, type ShareAnswer, topUpShare } from './unanswered-shares.ts';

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
    const { granted, remaining } = engine.creditAllowance(tenantId, customerId);
    const shortfall = needed.sub(Fixed.fromString(remaining, CLOUD_SCALE));
    const ok = shortfall.isNegative() || shortfall.isZero();
    return { granted: Fixed.fromString(granted, CLOUD_SCALE), remaining, shortfall, ok };
  };

  const before = look();
  if (before.ok) return { ok: true, remaining: before.remaining };
  const authorization = authorizationOf(config);
  if (authorization === null) return { ok: false, remaining: before.remaining, error: 'no_credential' };

  const share: Share = { engine, purse: 'credit', customerId };
  const take = ({ grantedTotal }: JsonRecord): boolean => {
    const total = String(grantedTotal);
    if (!isCloudMoney(total)) return false;
    engine.setCreditAllowanceGranted(tenantId, customerId, total);
    return true;
  };
  const ask = async () => {
    const { granted, shortfall } = look();
    const body = {
      customerId,
      minimum: shortfall.toString(),
      unsyncedReceivable: engine.unsyncedUnallocatedReceivable(tenantId, customerId),
    };
    const report = { pending: engine.countPendingOutbox() };
    const request = () => cloud.deviceCall('POST', '/v1/credit/allowance', authorization, body, report);
    const answer = await askAboutShare(share, request, take);
    const known = answer.refusal ? granted : granted.add(shortfall);
    return { ...answer, isExplained: look().granted.cmp(known) <= 0 };
  };

  return withCreditLock(tenantId, customerId, async () => {
    // Whoever held the lock before may have brought enough for both.
    const held = look();
    if (held.ok) return { ok: true, remaining: held.remaining };
    const { body, refusal } = await topUpShare(share, {
      ask,
      giveBack: () => giveBack(share, cloud, tenantId, authorization),
      take,
    });
    const { ok, remaining } = look();
    if (!refusal) return { ok, remaining };
    const { available } = body;
    return { ok: false, remaining, error: refusal.code, ...(available !== undefined && { available }) };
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
  const share: Share = { engine, purse: 'credit', customerId };
  return withCreditLock(tenantId, customerId, async () => {
    if (stillEligible && !stillEligible()) return '0.00';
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
): Promise<ShareAnswer & { released: string }> {
  const { engine, customerId } = share;
  // Before the cloud can give it to another till, this one stops lending from it.
  const { consumed, released } = engine.withdrawCreditAllowance(tenantId, customerId);
  const body = { customerId, localConsumedTotal: consumed };
  const path = '/v1/credit/allowance/release';
  const request = () => cloud.deviceCall('POST', path, authorization, body, report);
  const answer = await askAboutShare(share, request, ({ grantedTotal }) => {
    if (isCloudMoney(grantedTotal) && !isAbove(grantedTotal, engine.creditAllowance(tenantId, customerId))) {
      engine.setCreditAllowanceGranted(tenantId, customerId, grantedTotal);
    }
    return true;
  });
  return { ...answer, released };
}

/** A share that was given back must not come to life again by the answer. */
function isAbove(total: string, { granted }: { granted: string }): boolean {
  return Fixed.fromString(total, CLOUD_SCALE).cmp(Fixed.fromString(granted, CLOUD_SCALE)) > 0;
}
