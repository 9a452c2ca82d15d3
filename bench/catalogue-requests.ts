import { once } from 'node:events';
import { get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { BRANDS } from '@kavru/domain/brands';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { catalogueRoutes } from '@kavru/till-server/routes/catalogue';
import { newSyncStatus } from '@kavru/till-server/sync-status';
import { createTillServer } from '@kavru/till-server/till-server';
import type { BenchShop } from './shop.ts';

export interface CatalogueRequests {
  /** Resolves when the whole answer has come. It is not read: a browser would do that in its own process. */
  get(path: string): Promise<void>;
  close(): Promise<void>;
}

const HOST = '127.0.0.1';

/** A browser at the shop's till. */
export async function openCatalogue({
  engine,
  device,
  staffId,
  path,
  sessionId,
}: BenchShop): Promise<CatalogueRequests> {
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
    routes: [catalogueRoutes],
    recordError: console.error,
  });
  server.listen(0, HOST);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const headers = { cookie: `${COOKIE}=${sessionId}` };
  return {
    async get(path) {
      const [response] = await once(get({ host: HOST, port, path, headers }), 'response');
      if (response.statusCode !== 200) throw new Error(`GET ${path} was refused: ${response.statusCode}`);
      await once(response.resume(), 'end');
    },
    async close() {
      server.close();
      server.closeAllConnections();
      await server.backgroundStopped;
    },
  };
}
