/*
 * Compares a large catalogue with a small one through real HTTP requests. Each shop gets its own
 * server on a free local port, both stay up while the requests take turns, and both are closed at
 * the end. Starting a server for a shop is also offered to other measurements, which choose their
 * routes or static files.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { BRANDS } from '@kavru/domain/brands';
import { catalogueRoutes } from '@kavru/till-server/catalogue/catalogue-routes';
import { codeRoutes } from '@kavru/till-server/catalogue/code-routes';
import { newSyncStatus } from '@kavru/till-server/sync/sync-status';
import { createTillServer } from '@kavru/till-server/till-server';
import { compare } from './comparison.ts';
import { count, printRatio } from './figures.ts';
import { askAt } from './running-till.ts';
import { type BenchShop, barcodeOf, configOf, openShop } from './shop.ts';

const SMALL_CATALOGUE = 1000;
const LARGE_CATALOGUE = 20_000;

const HOST = '127.0.0.1';

/** The shop's till on a free port, with just what a measurement needs of it. */
export async function serveShop(
  shop: BenchShop,
  offered: Pick<Parameters<typeof createTillServer>[0], 'routes' | 'staticDir'>,
): Promise<{ url: string; close(): Promise<void> }> {
  const server = createTillServer({
    engine: shop.engine,
    config: configOf(shop),
    storeName: 'Banc de mesure',
    brand: BRANDS.kavru,
    sync: newSyncStatus(null),
    cloudUrl: '',
    ...offered,
    recordError: console.error,
  });
  // Port 0 lets the system choose, so two shops can be served at once. The real port is known only
  // after 'listening'.
  server.listen(0, HOST);
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return {
    url: `http://${HOST}:${port}`,
    // Stopping begins first and is awaited last: connections that browsers or clients keep open
    // are cut in between, so it need not wait for them.
    async close() {
      const stopped = server.stop();
      server.closeAllConnections();
      await stopped;
    },
  };
}

/** A browser at the shop's till. */
async function openCatalogue(shop: BenchShop) {
  const { url, close } = await serveShop(shop, { routes: [catalogueRoutes, codeRoutes] });
  return { ask: askAt(url, shop), close };
}

export async function measureCatalogue(): Promise<void> {
  const shops = [openShop(LARGE_CATALOGUE), openShop(SMALL_CATALOGUE)] as const;
  const [large, small] = await Promise.all([openCatalogue(shops[0]), openCatalogue(shops[1])]);
  const counts = `${count(LARGE_CATALOGUE)} products, against ${count(SMALL_CATALOGUE)}`;

  const whole = await compare(
    () => large.ask('/api/catalogue'),
    () => small.ask('/api/catalogue'),
    { rounds: 20, warmUp: 3 },
  );
  // The large shop has 20 times the products: if its answer takes 15 times as long, the ratio for
  // each product is 0.75.
  const perProduct = { ...whole, ratio: (whole.ratio * SMALL_CATALOGUE) / LARGE_CATALOGUE };
  printRatio(`The catalogue, for each of ${counts}`, perProduct);
  // The small shop's last product, number 999 counted from 0, is within the range of both
  // catalogues.
  const scan = `/api/scan?code=${barcodeOf(SMALL_CATALOGUE - 1)}`;
  printRatio(
    `A scan among ${counts}`,
    await compare(
      () => large.ask(scan),
      () => small.ask(scan),
    ),
  );
  await Promise.all([large.close(), small.close()]);
}
