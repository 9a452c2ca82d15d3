import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CloudClient } from './cloud-client.ts';

export interface CafeMenuSyncOptions {
  /** Whether a register is busy, so that a new menu has to wait. */
  busy?: (() => boolean) | undefined;
  /** How many products the catalogue changed in the same round. */
  catalogueApplied: number;
}

export interface CafeMenuSyncResult {
  ok: boolean;
  error?: string;
}

/** This till does not take its café menu from the cloud yet. */
export async function syncCafeMenu(
  _engine: CheckoutEngine,
  _cloud: CloudClient,
  _config: DeviceConfig,
  _options: CafeMenuSyncOptions,
): Promise<CafeMenuSyncResult> {
  return { ok: false, error: 'unsupported' };
}
