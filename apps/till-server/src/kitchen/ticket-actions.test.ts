import { newId } from '@kavru/domain/ids-and-hashes';
import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { openTill } from '@kavru/tests/support/till';
import { expect, it, onTestFinished } from 'vitest';
import { ROUTE_MODULES } from '../route-modules.ts';

/** Neither the kitchen nor the bar has a printer, until the kitchen gets the one at hand. */
async function openCafe() {
  const shop = openCafeShop();
  const till = await openTill(shop, ROUTE_MODULES);
  const printer = await startReceiptPrinter();
  onTestFinished(() => printer.turnOff());
  const { host, port } = printer;
  const ask = (route: string, body?: object) => till.call(shop.owner, route, body);
  const done = async (route: string, body?: object) => {
    const answer = await ask(route, body ?? (route.startsWith('GET') ? undefined : {}));
    expect(answer, JSON.stringify(answer.body)).toMatchObject({ status: 200 });
    return answer.body;
  };
  const kitchenHasPrinter = (enabled: boolean) =>
    done('POST /api/settings/kitchen', { stations: { cuisine: { enabled, host, port } } });
  const order = (...dishes: string[]) =>
    done('POST /api/cafe/orders', {
      requestId: newId(),
      mode: 'emporter',
      lines: dishes.map((dish) => of(dish, '1')),
    });
  return { shop, printer, ask, done, kitchenHasPrinter, order };
}

it('sends a further copy that did not come out to the same printer again, or forgets it', async () => {
  const { printer, ask, done, kitchenHasPrinter, order } = await openCafe();
  const { tickets } = await order('tajine');
  const ticket = `/api/cafe/tickets/${tickets[0].ticketId}`;
  const listed = async () => (await done('GET /api/print-jobs')).jobs[0];
  const cancel = async () => ask(`POST /api/print-jobs/${(await listed()).jobId}/cancel`, {});
  expect(await listed()).toMatchObject({ status: 'failed', inKitchenAlert: true });
  expect(await cancel()).toMatchObject({ status: 409, body: { error: 'kitchen_ticket_use_cafe_actions' } });

  await done(`POST ${ticket}/confirm`);
  await done(`POST ${ticket}/reprint`);
  expect(await listed()).toMatchObject({ status: 'failed', copy: 'duplicate' });
  expect(await listed()).not.toHaveProperty('inKitchenAlert');
  await kitchenHasPrinter(true);
  const again = { status: 'printed', copy: 'duplicate', destination: 'cuisine' };
  expect((await done(`POST ${ticket}/retry`)).job).toMatchObject(again);
  expect((await done(`POST ${ticket}/retry`)).job).toBeNull();

  await done('POST /api/settings/printer', { host: printer.host, port: printer.port });
  await printer.turnOff();
  expect((await done(`POST ${ticket}/reprint?to=receipt`)).job).toMatchObject({ status: 'queued' });
  await printer.turnOn();
  expect((await done(`POST ${ticket}/retry`)).job).toMatchObject({ ...again, destination: 'receipt' });

  await kitchenHasPrinter(false);
  await done(`POST ${ticket}/reprint`);
  expect(await cancel()).toMatchObject({ status: 200, body: { status: 'cancelled' } });
});

it('takes the word of one person for all that a station waited for, and for nothing later', async () => {
  const { shop, ask, done, order } = await openCafe();
  const { db, tenantId } = shop;
  const [{ tickets: seen }, { tickets: since }] = [await order('coffee', 'tajine'), await order('coffee')];
  const copied = (table: string, changes: Record<string, string>) => {
    const names = db.all<{ name: string }>('SELECT name FROM pragma_table_info(?)', table);
    const values = names.map(({ name }) => changes[name] ?? `row.${name}`);
    db.run(`WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 600)
      INSERT INTO ${table} SELECT ${values.join(', ')} FROM n, ${table} row WHERE row.order_id = '${seen[0].orderId}'`);
  };
  const old = { order_id: "'old' || i", created_at: "'2020'" };
  copied('cafe_order', {
    ...old,
    order_number: '-i',
    status: "'paid'",
    replica_of: "iif(i = 1, 'other', NULL)",
  });
  copied('kitchen_ticket', { ...old, ticket_id: "'old' || i || row.station" });
  const waiting = () =>
    db.all(`SELECT station, count(*) AS n FROM kitchen_ticket WHERE delivery = 'failed' GROUP BY station`);

  expect(await waiting()).toEqual([
    { station: 'bar', n: 602 },
    { station: 'cuisine', n: 601 },
  ]);
  let requests = 0;
  const confirmStation = async (ticketId: string) => {
    for (let next = ticketId; next; requests += 1) {
      ({ next } = await done(`POST /api/cafe/tickets/${next}/confirm`, { andEarlier: true }));
    }
  };
  await confirmStation(seen.find(({ station }: { station: string }) => station === 'bar').ticketId);
  expect([requests, waiting()]).toEqual([
    2,
    [
      { station: 'bar', n: 2 },
      { station: 'cuisine', n: 601 },
    ],
  ]);
  await confirmStation(since[0].ticketId);
  await confirmStation(seen.find(({ station }: { station: string }) => station === 'cuisine').ticketId);
  expect(shop.engine.listKitchenAttention(tenantId)).toEqual([]);
  db.run("UPDATE cafe_order SET status = 'paid'");
  expect((await ask('POST /api/cafe', { enabled: false })).body).toEqual({ enabled: false });
});

it('leaves to the screens what they have still to show', async () => {
  const { shop, done, order } = await openCafe();
  shop.engine.setKdsSetting({ ...shop.atTill, enabled: true });
  shop.engine.setKdsStationRoute({ ...shop.atTill, station: 'cuisine', route: 'screen' });
  const [{ tickets: onScreen }, { tickets: onPaper }] = [await order('tajine'), await order('tajine')];
  await done(`POST /api/cafe/tickets/${onPaper[0].ticketId}/retry`);
  await done(`POST /api/cafe/tickets/${onPaper[0].ticketId}/confirm`, { andEarlier: true });
  const { delivery, fallbackAt } = shop.engine.getKitchenTicket(shop.tenantId, onScreen[0].ticketId);
  expect({ delivery, fallbackAt }).toEqual({ delivery: 'pending', fallbackAt: null });
  expect(shop.engine.listKitchenAttention(shop.tenantId)).toEqual([]);
});

it('speaks of paper in place of a screen only once there is some', async () => {
  const { shop, done, kitchenHasPrinter, order } = await openCafe();
  shop.engine.setKdsSetting({ ...shop.atTill, enabled: true });
  shop.engine.setKdsStationRoute({ ...shop.atTill, station: 'cuisine', route: 'screen' });
  const sent = await order('tajine');
  const ticket = `POST /api/cafe/tickets/${sent.tickets[0].ticketId}`;
  const status = async () => (await done(`GET /api/cafe/orders/${sent.order.orderId}`)).kitchenStatus[0];
  await done(`${ticket}/confirm`);
  expect(await status()).toMatchObject({ status: 'sent', deliveredVia: 'staff', fallback: false });
  await kitchenHasPrinter(true);
  await done(`${ticket}/reprint`);
  expect(await status()).toMatchObject({ fallback: true });
});
