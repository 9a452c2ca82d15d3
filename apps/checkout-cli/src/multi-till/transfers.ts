import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CloudClient } from '../cloud-client.ts';

/** What the feed of transfers changed on this till. */
export interface TransferFeedCounts {
  inserted: number;
  updated: number;
  /** Transfers that this till may not receive any more. */
  released: number;
  requestsInserted: number;
  requestsUpdated: number;
}

/** This till does not exchange transfers with other outlets yet. */
export async function pullTransfers(
  _engine: CheckoutEngine,
  _cloud: CloudClient,
  _config: DeviceConfig,
): Promise<TransferFeedCounts> {
  return { inserted: 0, updated: 0, released: 0, requestsInserted: 0, requestsUpdated: 0 };
}
