import { once } from 'node:events';
import { request } from 'node:http';
import { type AddressInfo, createServer, type Server } from 'node:net';
import type { ScreenKind } from '@kavru/checkout-engine/kitchen/routing/screen-shape';
import type { Till } from '@kavru/till-server/http/route-context';
import { ROUTE_MODULES } from '@kavru/till-server/route-modules';
import type { TillServerOptions } from '@kavru/till-server/till-server';
import { onTestFinished, vi } from 'vitest';
import { type CafeShop, openCafeShop } from '../cafe-shop.ts';
import { freePort } from '../free-port.ts';
import { type Answer, answerOf } from '../screen.ts';
import { openTill, type TestTill } from '../till.ts';
import { type Peer, pairTablet, type Tablet } from './sealed-tablet.ts';

export interface ShopNetwork extends Pick<Till, 'shopNetwork' | 'kitchen'> {
  shop: CafeShop;
  till: TestTill;
  /** The listener's. */
  port: number;
  hubId: string;
  /** A request of the owner at the till. */
  manage(route: string, body?: object): Promise<Answer>;
  issueCode(kind: ScreenKind): Promise<string>;
  /** A device on the shop's Wi-Fi, at 127.0.0.`number`. */
  peer(number: number): Peer;
  /** Paired and confirmed. A kitchen screen shows "cuisine". */
  addTablet(kind?: ScreenKind, number?: number): Promise<Tablet>;
}

/** A café whose till listens for screens on a loopback port, and sends the tickets of "cuisine" to them. */
export async function openShopNetwork(options: Partial<TillServerOptions> = {}): Promise<ShopNetwork> {
  const shop = openCafeShop();
  let inside!: Till;
  const peek = (running: Till) => {
    inside = running;
    return [];
  };
  const till = await openTill(shop, [...ROUTE_MODULES, peek], options);
  const { shopNetwork, kitchen } = inside;
  const manage: ShopNetwork['manage'] = (route, body) => till.call(shop.owner, route, body);
  const port = await freePort();
  await manage('POST /api/kds/settings', { enabled: true, port });
  await manage('POST /api/kds/routes', { station: 'cuisine', route: 'screen' });
  onTestFinished(() => shopNetwork.stop());

  const peer = (number: number): Peer => peerAt(`127.0.0.${number}`, port);
  const issueCode = async (kind: ScreenKind): Promise<string> => {
    const stations = kind === 'kitchen' ? ['cuisine'] : [];
    return (await manage('POST /api/kds/pairing-codes', { kind, stations, label: 'Chaud' })).body.code;
  };
  const addTablet: ShopNetwork['addTablet'] = async (kind = 'kitchen', number = 21) => {
    const tablet = await pairTablet(peer(number), await issueCode(kind));
    await manage(`POST /api/kds/screens/${tablet.screenId}/confirm`);
    return tablet;
  };
  const hubId = shop.engine.lanIdentity(shop.tenantId).fingerprint;
  return { shop, till, shopNetwork, kitchen, port, hubId, manage, issueCode, peer, addTablet };
}

export function peerAt(localAddress: string, port: number): Peer {
  return (route, body, more = {}) =>
    new Promise((resolve, reject) => {
      const [method, path] = route.split(' ');
      const headers = { ...(method === 'POST' && { 'content-type': 'application/json' }), ...more };
      const to = { host: '127.0.0.1', port, localAddress, agent: false };
      request({ ...to, method, path, headers }, (response) => resolve(answerOf(response)))
        .on('error', reject)
        .end(typeof body === 'string' ? body : JSON.stringify(body));
    });
}

/** Holds a loopback port, as another program would. */
export async function occupyPort(): Promise<{ port: number; server: Server }> {
  const server = createServer().unref();
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return { port: (server.address() as AddressInfo).port, server };
}

/** Stops the monotonic clock until the end of the test, and gives the function that moves it on. */
export function holdMonotonicClock(): (ms: number) => void {
  let now = Math.ceil(performance.now());
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => clock.mockRestore());
  return (ms) => {
    now += ms;
  };
}
