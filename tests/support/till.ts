import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { BRANDS } from '@kavru/domain/brands';
import { dismissOnboarding } from '@kavru/till-server/first-day/onboarding';
import type { RouteModule } from '@kavru/till-server/http/route';
import { sessionRoutes } from '@kavru/till-server/staff/session-routes';
import { createTillServer, type TillServer, type TillServerOptions } from '@kavru/till-server/till-server';
import { afterAll } from 'vitest';
import { clientAt, type Screen, screenAt, type TillClient } from './screen.ts';
import { TEST_PIN, type TestShop } from './shop.ts';

export interface TestTill extends TillClient {
  server: TillServer;
  port: number;
  /** What would stand in the error log. */
  errors: { where: string; error: unknown }[];
  /** How often the sync loop was woken. */
  nudges: number;
  /** One more browser, with nobody signed in. */
  openScreen(): Screen;
  /** A browser in which the person signed in. Who has to have a second factor gets one. */
  signIn(person: { staffId: string }): Promise<Screen>;
}

const open = new Set<TillServer>();

afterAll(async () => {
  for (const server of open) {
    server.close();
    server.closeAllConnections();
    await server.backgroundStopped;
  }
});

/**
 * The till's server on a free port, with the given routes and those of signing in, until the end of the test file.
 * A test of single requests sends them for whoever the shop has signed in already:
 *
 * ```ts
 * const till = await openTill(shop, [shiftRoutes]);
 * const { status } = await till.call(shop.owner, 'POST /api/shift/open', { openingFloat: '100' });
 * ```
 *
 * A test of the work at the counter signs people in at a screen:
 *
 * ```ts
 * const cashier = await till.signIn(shop.cashier);
 * const { sale } = await cashier.post<{ sale: Sale }>('/api/checkout', { checkoutId, lines, tenders });
 * ```
 */
export async function openTill(
  shop: TestShop,
  routes: readonly RouteModule[] = [],
  options: Partial<TillServerOptions> = {},
): Promise<TestTill> {
  // A real browser would lead the owner of a new shop into the setup wizard.
  if (options.staticDir) dismissOnboarding(shop.config.dbPath, new Date().toISOString());
  const errors: TestTill['errors'] = [];
  const nudge = new EventTarget();
  const server = createTillServer({
    engine: shop.engine,
    config: shop.config,
    storeName: 'Épicerie du Port',
    brand: BRANDS.kavru,
    sync: { lastAttemptAt: null, lastSuccessAt: null, connection: 'idle', rejectedReason: null, nudge },
    cloudUrl: '',
    bindHost: '127.0.0.1',
    routes: [...new Set([sessionRoutes, ...routes])],
    recordError: (where, error) => errors.push({ where, error }),
    ...options,
  });
  open.add(server);
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;

  const till: TestTill = {
    ...clientAt(port),
    server,
    port,
    errors,
    nudges: 0,
    openScreen: () => screenAt(port),
    async signIn({ staffId }) {
      const screen = screenAt(port);
      const credentials = { staffId, pin: TEST_PIN };
      const { staff } = await screen.post<{ staff: { mfaPending: boolean } }>('/api/login', credentials);
      if (staff.mfaPending) await screen.post('/api/mfa/enroll');
      return screen;
    },
  };
  nudge.addEventListener('nudge', () => {
    till.nudges += 1;
  });
  return till;
}
