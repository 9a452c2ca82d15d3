import { networkInterfaces } from 'node:os';
import type { Till } from '../http/route-context.ts';
import { loadKitchenSettings } from '../printing/settings/kitchen-settings.ts';
import { stationLabelMaps } from '../printing/settings/station-labels.ts';
import { SYSTEM_CLOCKS } from './clock.ts';
import { KdsController } from './controller.ts';
import { createLanMdns } from './network/mdns.ts';
import { isLoopbackHost } from './network/subnets.ts';

export interface ShopNetworkOptions {
  /** Where the till listens for the devices of the shop: on all its addresses, unless this names one. */
  bindHost?: string | undefined;
  /** The built kitchen application, when there is one. */
  kdsStaticDir?: string | undefined;
  recordError(where: string, error: unknown): void;
}

/** The shop network of a real till: the system's clocks and adapters, and mDNS unless it is switched off. */
export function createShopNetwork(
  till: Pick<Till, 'engine' | 'config' | 'storeName' | 'brand' | 'kitchen' | 'customerDisplay'>,
  { bindHost = '0.0.0.0', kdsStaticDir, recordError }: ShopNetworkOptions,
): KdsController {
  const { engine, config, storeName, brand, kitchen, customerDisplay } = till;
  const announced = !isLoopbackHost(bindHost) && process.env.KAVRU_MDNS !== '0';
  return new KdsController({
    engine,
    config,
    storeName,
    brandId: brand.id,
    kitchen,
    customerDisplay,
    stationLabels: () => stationLabelMaps(engine, config.tenantId, loadKitchenSettings(config.dbPath)),
    staticDir: kdsStaticDir,
    bindHost,
    mdns: announced ? createLanMdns(recordError) : null,
    interfaces: networkInterfaces,
    clocks: SYSTEM_CLOCKS,
    log: recordError,
  });
}
