import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CloudClient, TillReport } from '../cloud-client.ts';

export interface CentralPurchasing {
  suppliersPushed: number;
  centralOrdersReceived: number;
}

/** Adds to the counts of the pass. This till neither sends its suppliers nor receives central orders yet. */
export async function syncCentralPurchasing(
  _engine: CheckoutEngine,
  _cloud: CloudClient,
  _config: DeviceConfig,
  _authorization: string,
  _report: TillReport,
  _result: CentralPurchasing,
): Promise<void> {}
