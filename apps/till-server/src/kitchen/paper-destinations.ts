import { cafeLinkFresh } from '@kavru/checkout-engine/cafe/hub-link';
import { RECEIPT_PRINTER } from '../printing/queue/print-job.ts';
import { hasPrinter, type KitchenTill } from './kitchen-till.ts';

/** Where a station's paper comes out when its screens fail. Without any printer it is the station, whose job then fails. */
export function paperDestination(till: KitchenTill, station: string): string {
  const stations = till.engine.listCafeStations(till.config.tenantId);
  const fallback = stations.find(({ stationId }) => stationId === station)?.fallback ?? 'auto';
  const chosen = fallback === 'auto' ? station : fallback;
  if (fallback !== station && hasPrinter(till, chosen)) return chosen;
  return hasPrinter(till) ? RECEIPT_PRINTER : station;
}

/**
 * Where the news for a station is printed first. While a till's hub is away, so are its screens, and what they would
 * have shown is written for paper.
 */
export function firstDestination(till: KitchenTill, station: string): string {
  const link = till.engine.getCafeLink(till.config.tenantId);
  if (link?.status !== 'active' || cafeLinkFresh(link)) return station;
  const route = link.hubState?.routes?.[station];
  const worksFromPaper = (route === 'printer' || route === 'both') && hasPrinter(till, station);
  return worksFromPaper ? station : paperDestination(till, station);
}
