import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { Fixed } from '@kavru/decimal/fixed';
import { isZeroAmount } from '@kavru/domain/money';
import { HOUR_MS, MINUTE_MS } from '@kavru/domain/time/spans';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { CloudCallError } from '../cloud-errors.ts';
import { CLOUD_SCALE, releaseOne } from './credit-share.ts';
import { releaseLoyaltyOne } from './points-share.ts';
import { unansweredShares } from './unanswered-shares.ts';

const DEFAULT_CREDIT_ALLOWANCE_IDLE_MS = 12 * HOUR_MS;
const DEFAULT_LOYALTY_ALLOWANCE_IDLE_MS = 15 * MINUTE_MS;
const RELEASES_PER_PASS = 25;
const NO_LIMIT = Number.MAX_SAFE_INTEGER;

export interface IdleShareOptions {
  /** In milliseconds. */
  now?: number | undefined;
  creditAllowanceIdleMs?: number | undefined;
  loyaltyAllowanceIdleMs?: number | undefined;
  /** For each kind of share. */
  creditReleaseLimit?: number | undefined;
}

// A share that lies idle at one till is missing at the others.

/** Gives unused shares of customers' credit back, and says how many. */
export function releaseIdleCreditAllowances(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  authorization: string,
  report?: TillReport,
  options: IdleShareOptions = {},
): Promise<number> {
  const idleMs =
    options.creditAllowanceIdleMs ??
    spanFromEnvironment('KAVRU_CREDIT_ALLOWANCE_IDLE_HOURS', HOUR_MS, DEFAULT_CREDIT_ALLOWANCE_IDLE_MS);
  const idleSince = instantBefore(idleMs, options.now);
  const { tenantId } = config;
  const hasShare = (customerId: string) =>
    !isZeroAmount(engine.creditAllowance(tenantId, customerId).remaining);
  return releaseEach(
    (limit) => [
      ...engine.idleCreditAllowances(tenantId, idleSince, limit, instantBefore(0)),
      ...unansweredShares({ engine, purse: 'credit' }, hasShare),
    ],
    async (customerId, isIdle) => {
      const released = await releaseOne(engine, cloud, config, authorization, customerId, report, isIdle);
      return !Fixed.fromString(released, CLOUD_SCALE).isZero();
    },
    options.creditReleaseLimit,
  );
}

/** Gives unused shares of customers' points back, and says how many. */
export function releaseIdleLoyaltyAllowances(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  authorization: string,
  report?: TillReport,
  options: IdleShareOptions = {},
): Promise<number> {
  const idleMs =
    options.loyaltyAllowanceIdleMs ??
    spanFromEnvironment('KAVRU_LOYALTY_ALLOWANCE_IDLE_MINUTES', MINUTE_MS, DEFAULT_LOYALTY_ALLOWANCE_IDLE_MS);
  const idleSince = instantBefore(idleMs, options.now);
  const { tenantId } = config;
  const hasShare = (customerId: string) => engine.loyaltyAllowance(tenantId, customerId).remaining > 0;
  return releaseEach(
    (limit) => [
      ...engine.idleLoyaltyAllowances(tenantId, idleSince, limit, instantBefore(0)),
      ...unansweredShares({ engine, purse: 'points' }, hasShare),
    ],
    async (customerId, isIdle) =>
      (await releaseLoyaltyOne(engine, cloud, config, authorization, customerId, report, isIdle)) > 0,
    options.creditReleaseLimit,
  );
}

function spanFromEnvironment(name: string, unitMs: number, usual: number): number {
  const count = Number(process.env[name]);
  return Number.isFinite(count) && count > 0 ? count * unitMs : usual;
}

function instantBefore(spanMs: number, now = Date.now()): string {
  return new Date(now - spanMs).toISOString();
}

/** The first refusal of the cloud leaves the rest to the next pass, so what it may refuse every time stands last. */
async function releaseEach(
  listIdle: (limit: number) => { customerId: string }[],
  release: (customerId: string, isIdle: () => boolean) => Promise<boolean>,
  limit = RELEASES_PER_PASS,
): Promise<number> {
  let count = 0;
  for (const { customerId } of listIdle(limit).slice(0, limit)) {
    // A sale may have used the share while its release waited for the customer's lock.
    const isIdle = () => listIdle(NO_LIMIT).some((share) => share.customerId === customerId);
    try {
      if (await release(customerId, isIdle)) count += 1;
    } catch (error) {
      if (error instanceof CloudCallError) return count;
      throw error;
    }
  }
  return count;
}
