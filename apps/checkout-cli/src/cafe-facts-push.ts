import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CloudClient } from './cloud-client.ts';

/** Gives how many café facts were queued for the cloud. This till does not make any yet. */
export async function pushCafeFacts(
  _engine: CheckoutEngine,
  _cloud: CloudClient,
  _config: DeviceConfig,
): Promise<number> {
  return 0;
}
