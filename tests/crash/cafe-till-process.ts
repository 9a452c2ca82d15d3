import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { orderPayload, storedOrder } from '@kavru/checkout-engine/cafe-tills/replica-rows';
import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { SqlParams } from '@kavru/checkout-engine/store/db';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { BRANDS } from '@kavru/domain/brands';
import { route } from '@kavru/till-server/http/route';
import type { Till } from '@kavru/till-server/http/route-context';
import { ROUTE_MODULES } from '@kavru/till-server/route-modules';
import { newSyncStatus } from '@kavru/till-server/sync/sync-status';
import { createTillServer } from '@kavru/till-server/till-server';

// A whole till as a process of its own, on loopback and without a cloud. It can be told at which moment to die.

// The code is loaded by now, and the till opens when it is told to.
await once(process.stdin, 'data');

const config: DeviceConfig = JSON.parse(process.argv[2]!);
const db = openDatabase(config.dbPath);

/** A moment is the instant before or after a commit that brings news. The idle rounds in between bring none. */
let momentsLeft = 0;

function passMoment(): void {
  if (momentsLeft === 1) process.kill(process.pid, 'SIGKILL');
  momentsLeft -= 1;
}

const PROGRESS = `SELECT (SELECT last_seq FROM cafe_change_counter) AS changes,
  (SELECT group_concat(status) FROM cafe_handover) AS handovers,
  (SELECT cursor_in || ' ' || cursor_out FROM cafe_link) AS cursors`;
let progress = '';

function hasNews(): boolean {
  const before = progress;
  progress = JSON.stringify(db.get(PROGRESS));
  return progress !== before;
}

const { run } = db;
db.run = (sql: string, ...params: SqlParams) => {
  const commitsNews = sql === 'COMMIT' && hasNews();
  if (commitsNews) passMoment();
  const result = run(sql, ...params);
  // A statement outside a transaction is a commit of its own.
  if (commitsNews || (!db.inTransaction && hasNews())) passMoment();
  return result;
};

const ALL_ORDERS = 'SELECT order_id AS orderId FROM cafe_order ORDER BY order_id';
const ALL_SALES = 'SELECT sale_id AS saleId, cafe_order_id AS orderId FROM sale';

const testRoutes = ({ engine, hubLink }: Till) => [
  route('POST /api/test/die-at/:moment', 'public', ({ params }) => {
    momentsLeft = Number(params.moment);
  }),
  route('POST /api/test/tick', 'public', () => hubLink.kick()),
  route('GET /api/test/orders', 'public', () =>
    db
      .all<{ orderId: string }>(ALL_ORDERS)
      .map(({ orderId }) => orderPayload(db, storedOrder(db, orderId)!, config.deviceId)),
  ),
  route('GET /api/test/books', 'public', () => ({
    sales: db.all(ALL_SALES),
    breaks: engine.verifyAuditChain(config.deviceId).breaks,
  })),
];

const server = createTillServer({
  engine: new CheckoutEngine(db),
  config,
  storeName: 'Café de la Gare',
  brand: BRANDS.kavru,
  sync: newSyncStatus(null),
  cloudUrl: '',
  bindHost: '127.0.0.1',
  routes: [...ROUTE_MODULES, testRoutes],
  recordError: (where, error) => console.log('failed:', where, error),
});
server.listen(0, '127.0.0.1', () => console.log(`open at ${(server.address() as AddressInfo).port}.`));
