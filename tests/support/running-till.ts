import { once } from 'node:events';
import { type IncomingHttpHeaders, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { BRANDS } from '@kavru/domain/brands';
import type { RouteModule } from '@kavru/till-server/http/route-context';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { createTillServer, type TillServer, type TillServerOptions } from '@kavru/till-server/till-server';
import { afterAll } from 'vitest';
import { configOf } from './linked-till.ts';
import type { TestShop } from './shop.ts';

export interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  /** Parsed when it is JSON, else the text. */
  // biome-ignore lint/suspicious/noExplicitAny: a test says with its expectations what it reads.
  body: any;
}

export interface RunningTill {
  server: TillServer;
  port: number;
  /** What would stand in the error log. */
  errors: { where: string; error: unknown }[];
  /** How often the sync loop was woken. */
  nudges: number;
  /** A request as the browser sends it, signed in as `caller` or as nobody. */
  call(caller: { sessionId: string } | null, route: string, body?: unknown): Promise<Answer>;
  /** A request to the letter. */
  send(
    method: string,
    path: string,
    headers?: Record<string, string>,
    body?: string | Buffer,
  ): Promise<Answer>;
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
 * The till's server on a free port, with the given routes: `await till.call(shop.owner, 'POST /api/shift/open',
 * { openingFloat: '100' })`. It is closed at the end of the test file.
 */
export async function startTestTill(
  shop: TestShop,
  routes: readonly RouteModule[],
  options: Partial<TillServerOptions> = {},
): Promise<RunningTill> {
  const errors: RunningTill['errors'] = [];
  const nudge = new EventTarget();
  const server = createTillServer({
    engine: shop.engine,
    config: configOf(shop),
    storeName: 'Épicerie du Port',
    brand: BRANDS.kavru,
    sync: { lastAttemptAt: null, lastSuccessAt: null, connection: 'idle', rejectedReason: null, nudge },
    cloudUrl: '',
    routes,
    recordError: (where, error) => errors.push({ where, error }),
    ...options,
  });
  open.add(server);
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;

  const till: RunningTill = {
    server,
    port,
    errors,
    nudges: 0,
    ...clientAt(port),
  };
  nudge.addEventListener('nudge', () => {
    till.nudges += 1;
  });
  return till;
}

/** Asks whatever till listens at this port. */
export function clientAt(port: number): Pick<RunningTill, 'send' | 'call'> {
  const send: RunningTill['send'] = (method, path, headers = {}, body = '') =>
    new Promise((resolve, reject) => {
      const sent = request({ host: '127.0.0.1', port, method, path, headers }, async (response) => {
        const chunks: Buffer[] = [];
        for await (const chunk of response) chunks.push(chunk);
        const text = Buffer.concat(chunks).toString('utf8');
        const isJson = response.headers['content-type']?.startsWith('application/json') && text !== '';
        resolve({
          status: response.statusCode ?? 0,
          headers: response.headers,
          body: isJson ? JSON.parse(text) : text,
        });
      });
      sent.on('error', reject).end(body);
    });

  return {
    send,
    call(caller, route, body) {
      const [method = '', path = ''] = route.split(' ');
      const headers = {
        ...(caller && { cookie: `${COOKIE}=${caller.sessionId}` }),
        ...(method !== 'GET' && { 'content-type': 'application/json' }),
      };
      return send(method, path, headers, body === undefined ? '' : JSON.stringify(body));
    },
  };
}
