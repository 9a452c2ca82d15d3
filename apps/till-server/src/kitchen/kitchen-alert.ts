import type { AttentionItem } from '@kavru/checkout-engine/kitchen/tickets/attention';
import { loadKitchenSettings } from '../printing/settings/kitchen-settings.ts';
import { stationLabelMaps } from '../printing/settings/station-labels.ts';
import type { KitchenTill } from './kitchen-till.ts';

/** The tickets that need a person, with the names of their stations. A shop without a kitchen has none of it. */
export interface KitchenAlert {
  kitchenAttention?: AttentionItem[];
  stationLabels?: Record<string, string>;
  stationLabelsAr?: Record<string, string>;
}

export function kitchenAlert({
  engine,
  printQueue,
  config: { tenantId, dbPath },
}: KitchenTill): KitchenAlert {
  const settings = loadKitchenSettings(dbPath);
  const isCafe = engine.getCafeSetting(tenantId).enabled;
  const kitchenAttention = engine.listKitchenAttention(tenantId, {
    autoSendWindowMin: settings.autoSendWindowMin,
    isSilent: (printer) => printQueue.isSilent(printer),
  });
  if (!isCafe && kitchenAttention.length === 0) return {};
  const { fr, ar } = stationLabelMaps(engine, tenantId, settings);
  return { kitchenAttention, stationLabels: fr, ...(ar && { stationLabelsAr: ar }) };
}
