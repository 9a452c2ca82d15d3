import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { DAY_MS, MINUTE_MS } from '@kavru/domain/time/spans';

export interface RetentionJobTimes {
  /** A till that has just started has more urgent things to do. */
  firstRunMs?: number;
  everyMs?: number;
}

/** Looks every day for personal data that was kept long enough. Returns what stops it. */
export function startRetentionJob(
  engine: CheckoutEngine,
  { tenantId, deviceId }: DeviceConfig,
  { firstRunMs = MINUTE_MS, everyMs = DAY_MS }: RetentionJobTimes = {},
): () => void {
  const review = (): void => {
    try {
      engine.runRetentionReview({ tenantId, deviceId });
    } catch (error) {
      // Nothing was changed, and the next review tries again.
      console.error('[privacy] retention review failed:', error instanceof Error ? error.message : error);
    }
  };
  const first = setTimeout(review, firstRunMs).unref();
  const daily = setInterval(review, everyMs).unref();
  return () => {
    clearTimeout(first);
    clearInterval(daily);
  };
}
