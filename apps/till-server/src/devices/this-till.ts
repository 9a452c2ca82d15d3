import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';

/** What the engine asks of the device that makes a change. */
export function thisTill({ config: { tenantId, deviceId, deviceEpoch } }: { config: DeviceConfig }) {
  return { tenantId, deviceId, deviceEpoch };
}
