import { createServer, type Server } from 'node:http';
import { dirname, join } from 'node:path';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { integrityCheck } from '@kavru/checkout-engine/store/integrity-check';
import type { Brand } from '@kavru/domain/brands';
import { backgroundServices, createPrintQueue, runWhileOpen } from './background-services.ts';
import { createCafeMenuLease } from './cafe-setup/menu-lease.ts';
import { createHubLink } from './cafe-tills/hub-link.ts';
import { createCustomerDisplayHub } from './customer-display/display-hub.ts';
import { requestGate } from './http/request-gate.ts';
import type { RouteModule } from './http/route.ts';
import type { Till } from './http/route-context.ts';
import { buildRoutes } from './http/router.ts';
import { createKitchen } from './kitchen/dispatch.ts';
import { hasPrinter, stationIdsOf } from './kitchen/kitchen-till.ts';
import { NotifyDispatcher } from './notifications/dispatcher.ts';
import { notifyTransportFromEnv } from './notifications/transports.ts';
import { sharedTillHooks } from './shared-tills/checkout-hooks.ts';
import { createShopNetwork, type ShopNetworkOptions } from './shop-network/shop-network.ts';
import type { SyncStatus } from './sync/sync-status.ts';

export interface TillServerOptions extends ShopNetworkOptions {
  engine: CheckoutEngine;
  config: DeviceConfig;
  storeName: string;
  brand: Brand;
  sync: SyncStatus;
  /** Empty without a cloud. */
  cloudUrl: string;
  /** The built browser application, when there is one. */
  staticDir?: string | undefined;
  /** What the till offers. Of two routes that fit a request, the one of the earlier module answers. */
  routes: readonly RouteModule[];
  recordError(where: string, error: unknown): void;
}

export interface TillServer extends Server {
  /** Resolves after the server has closed, when nothing works in the background any more. */
  readonly backgroundStopped: Promise<void>;
  /** Leaves the shop network, answers the requests under way, closes, and waits for `backgroundStopped`. */
  stop(): Promise<void>;
  /** Whether a screen is in the middle of an order, so that a new menu has to wait. */
  readonly cafeMenuBusy: () => boolean;
}

/** A browser needs a handful. Idle ones must not take the files and the memory that selling needs. */
const MAX_CONNECTIONS = 1000;
/** For a request from this very device to come in. Connections without one are looked for at the interval. */
const TIME_LIMITS = { headersTimeout: 10_000, requestTimeout: 30_000, connectionsCheckingInterval: 5000 };
const STORAGE_CHECK_MS = 10 * 60 * 1000;
const HANG_UP_EVERY_MS = 50;

/**
 * The till's server, not yet listening. It serves the browser application and the API, and runs what works in the
 * background for as long as it is open. Fails when routes and their permissions do not agree.
 */
export function createTillServer(options: TillServerOptions): TillServer {
  const { staticDir, recordError } = options;
  const till = buildTill(options);
  const routes = buildRoutes(options.routes, till);
  // A request that names no host gets the till's own refusal.
  const server = createServer(
    { requireHostHeader: false, ...TIME_LIMITS },
    requestGate({ till, routes, staticDir, recordError }),
  );
  server.maxConnections = MAX_CONNECTIONS;
  // A connection that the system cannot take in is lost, but not the till.
  server.once('listening', () => server.on('error', (error) => recordError('connections', error)));
  const backgroundStopped = runWhileOpen(server, backgroundServices(till), recordError);
  const stop = async (): Promise<void> => {
    // Other devices first: they must not hand work to a till whose own screen can no longer reach it.
    await till.hubLink.stop();
    await till.shopNetwork.stop().catch((error) => recordError('shop network', error));
    server.close();
    // Closing spares a connection that is being answered, and a screen would go on asking over it for ever.
    const hangingUp = setInterval(() => server.closeIdleConnections(), HANG_UP_EVERY_MS);
    await backgroundStopped;
    clearInterval(hangingUp);
  };
  return Object.assign(server, { backgroundStopped, stop, cafeMenuBusy: till.menuLease.busy });
}

function buildTill(options: TillServerOptions): Till {
  const { engine, config, storeName, brand, sync, cloudUrl, recordError } = options;
  const { tenantId, legalEntityId, outletId, registerId, dbPath } = config;
  const printQueue = createPrintQueue(options);
  const kitchen = createKitchen({ engine, config, storeName, printQueue });
  const customerDisplay = createCustomerDisplayHub(engine, tenantId);
  const shopNetwork = createShopNetwork({ ...options, kitchen, customerDisplay }, options);
  const transport = notifyTransportFromEnv();
  engine.setKitchenPrinterProbe(
    (_tenantId, station) => stationIdsOf(options).includes(station) && hasPrinter(options, station),
  );
  return {
    engine,
    config,
    scope: { tenantId, legalEntityId, outletId, registerId },
    storeName,
    brand,
    cloudUrl,
    sync,
    nudge: () => {
      sync.nudge.dispatchEvent(new Event('nudge'));
    },
    businessDate: () => engine.businessDateNow(tenantId),
    backupsFolder: join(dirname(dbPath), 'backups'),
    storageHealth: storageHealthOf(dbPath, recordError),
    printQueue,
    kitchen,
    menuLease: createCafeMenuLease(),
    shopNetwork,
    hubLink: createHubLink({ ...options, kitchen, shopNetwork }, options),
    customerDisplay,
    notices: transport && new NotifyDispatcher({ engine, tenantId, transport, recordError }),
    sharedTills: sharedTillHooks(options),
  };
}

/** What the last check found. Whoever asks does not wait for a new one: it reads the whole database. */
function storageHealthOf(dbPath: string, recordError: TillServerOptions['recordError']): () => boolean {
  let ok = true;
  // On a clock that nobody sets back: a year's correction would else put the next check off by a year.
  let dueAt = 0;
  return () => {
    if (performance.now() > dueAt) {
      // The pause begins when a check has ended: in an old shop on a slow device, checks would else pile up.
      dueAt = Infinity;
      integrityCheck(dbPath)
        .then(
          (found) => {
            ok = found.ok;
          },
          (error) => recordError('storage check', error),
        )
        .finally(() => {
          dueAt = performance.now() + STORAGE_CHECK_MS;
        });
    }
    return ok;
  };
}
