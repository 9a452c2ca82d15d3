import { once } from 'node:events';
import { get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { BRANDS } from '@kavru/domain/brands';
import { catalogueRoutes } from '@kavru/till-server/catalogue/catalogue-routes';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { newSyncStatus } from '@kavru/till-server/sync/sync-status';
import { createTillServer } from '@kavru/till-server/till-server';
import type { BenchShop } from './shop.ts';

export interface CatalogueRequests {
  /** Resolves when the whole answer has come. It is not read: a browser would do that in its own process. */
  get(path: string): Promise<void>;
  close(): Promise<void>;
}

const HOST = '127.0.0.1';

/** The shop's till on a free port, with just what a measurement needs of it. */
export async function serveShop(
  { engine, device, staffId, path }: BenchShop,
  offered: Pick<Parameters<typeof createTillServer>[0], 'routes' | 'staticDir'>,
): Promise<{ url: string; close(): Promise<void> }> {
  const server = createTillServer({
    engine,
    config: {
      ...device,
      staffId,
      taxCategoryId: '',
      dbPath: path,
      lastSyncAt: null,
      activeSessionId: null,
      activeSessionExpiresAt: null,
    },
    storeName: 'Banc de mesure',
    brand: BRANDS.kavru,
    sync: newSyncStatus(null),
    cloudUrl: '',
    ...offered,
    recordError: console.error,
  });
  server.listen(0, HOST);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://${HOST}:${port}`,
    async close() {
      server.close();
      server.closeAllConnections();
      await server.backgroundStopped;
    },
  };
}

/** A browser at the shop's till. */
export async function openCatalogue(shop: BenchShop): Promise<CatalogueRequests> {
  const { url, close } = await serveShop(shop, { routes: [catalogueRoutes] });
  const headers = { cookie: `${COOKIE}=${shop.sessionId}` };
  return {
    async get(path) {
      const [response] = await once(get(url + path, { headers }), 'response');
      if (response.statusCode !== 200) throw new Error(`GET ${path} was refused: ${response.statusCode}`);
      await once(response.resume(), 'end');
    },
    close,
  };
}
