import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { RECEIPT_PRINTER } from '../printing/queue/print-job.ts';
import type { PrintQueue } from '../printing/queue/print-queue.ts';
import { resolveDestination } from '../printing/settings/destinations.ts';
import { type KitchenSettings, loadKitchenSettings } from '../printing/settings/kitchen-settings.ts';
import { withEffectiveLabels } from '../printing/settings/station-labels.ts';

/** What the kitchen's paper needs of the till. It keeps nothing: a changed setting applies to the next action. */
export interface KitchenTill {
  engine: CheckoutEngine;
  config: DeviceConfig;
  storeName: string;
  printQueue: PrintQueue;
}

type Shop = Pick<KitchenTill, 'engine' | 'config'>;

export function hasPrinter({ config }: Shop, destination: string = RECEIPT_PRINTER): boolean {
  return resolveDestination(config.dbPath, destination) !== null;
}

/** With every station under the name that the café gave it. */
export function kitchenSettingsOf({ engine, config }: Shop): KitchenSettings {
  return withEffectiveLabels(engine, config.tenantId, loadKitchenSettings(config.dbPath));
}

/** Archived ones too: their last tickets may still be on their way. */
export function stationIdsOf({ engine, config }: Shop): string[] {
  return engine.listCafeStations(config.tenantId).map(({ stationId }) => stationId);
}

/** Where dishes go that name no station of their own. */
export function defaultStationOf({ config }: Pick<Shop, 'config'>): string {
  return loadKitchenSettings(config.dbPath).defaultStation;
}

export function autoSendWindowMs({ config }: Shop): number {
  return loadKitchenSettings(config.dbPath).autoSendWindowMin * 60_000;
}

/** Too old to come out in the kitchen as if it were news. */
export function isLate(shop: Shop, createdAt: string, now = Date.now()): boolean {
  return now - Date.parse(createdAt) > autoSendWindowMs(shop);
}

/** Has what is queued sent now, without waiting for a printer. */
export function kick({ printQueue }: Pick<KitchenTill, 'printQueue'>): void {
  printQueue.kick().catch((error) => console.error('[print-queue]', error));
}
