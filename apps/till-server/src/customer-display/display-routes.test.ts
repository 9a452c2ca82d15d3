import { insertRow } from '@kavru/tests/support/rows';
import { pairTablet } from '@kavru/tests/support/shop-network/sealed-tablet';
import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { expect, test } from 'vitest';

const API = 'POST /api/customer-display';

/** A shop that is no café, with a tablet that waits to be confirmed. */
async function openCounter() {
  const network = await openShopNetwork();
  const { manage, till, shop } = network;
  await manage('POST /api/cafe', { enabled: false });
  await manage(`${API}/lan`, { enabled: true });
  const { code } = (await manage(`${API}/pairing-codes`, { label: 'Client' })).body;
  const publish = (body: object) => till.call(shop.cashier, `${API}/state`, body);
  return { ...network, publish, tablet: await pairTablet(network.peer(21), code) };
}

test('the tablet shows what the cashier publishes, and gets only the pictures that are on it', async () => {
  const { shop, manage, publish, tablet } = await openCounter();
  const picture = {
    tenant_id: shop.tenantId,
    image_hash: 'h',
    content_type: 'image/png',
    bytes: Buffer.from('png'),
  };
  insertRow(shop.db, 'product_image', picture);
  shop.db.run("UPDATE product SET image_hash = 'h'");
  await manage(`${API}/screens/${tablet.screenId}/confirm`);
  const read = async (path: string) => (await tablet.call(`GET /kds/api/customer${path}`)).body;
  expect(await read('')).toEqual({ rev: 0, state: null, context: null });

  const shown = {
    state: { phase: 'idle' },
    context: { featured: [{ image: '/api/products/tea/image?v=h' }] },
  };
  expect((await publish(shown)).body).toEqual({ rev: 1 });
  expect(await read('?rev=0')).toEqual({ rev: 1, ...shown });
  expect(await read('?rev=1')).toEqual({ rev: 1, unchanged: true });
  expect(await read('/images/tea')).toEqual({ contentType: 'image/png', base64: 'cG5n' });
  expect(await read('/images/coffee')).toEqual({ error: 'not_found' });
  await publish({ state: { phase: 'basket', lines: [{ image: '/api/products/tea/images' }] } });
  expect(await read('/images/tea')).toEqual({ error: 'not_found' });

  // Switched off, while the listener still runs.
  await publish(shown);
  shop.engine.setCustomerDisplayLan({ ...shop.atTill, enabled: false });
  expect([await read(''), await read('/images/tea')]).toEqual([{ off: true }, { error: 'not_found' }]);
});

test("whoever signs out leaves no customer's ticket on the tablet, but does not take a colleague's", async () => {
  const { shop, till, publish, manage, tablet } = await openCounter();
  await manage(`${API}/screens/${tablet.screenId}/confirm`);
  const context = { storeName: 'Al Amal' };
  const shown = async () => (await tablet.call('GET /kds/api/customer')).body;
  await publish({ state: { phase: 'basket' }, context });
  await till.call(shop.owner, 'POST /api/logout');
  expect(await shown()).toMatchObject({ state: { phase: 'basket' } });
  await till.call(shop.cashier, 'POST /api/logout');
  expect(await shown()).toEqual({ rev: 2, state: { phase: 'idle' }, context });
});

test('a state without a phase, or one byte too large, is not published', async () => {
  const { publish } = await openCounter();
  const ofBytes = (bytes: number) => ({ state: { phase: 'idle', x: 'x'.repeat(bytes - 33) } });
  const statuses = [];
  for (const body of [{}, { state: { phase: 'closed' } }, ofBytes(65_537)])
    statuses.push((await publish(body)).status);
  expect(statuses).toEqual([400, 400, 413]);
  expect((await publish(ofBytes(65_536))).body).toEqual({ rev: 1 });
});

test('a tablet that nobody confirmed leaves the list although no watchdog runs', async () => {
  const { shop, manage, shopNetwork } = await openCounter();
  const listed = async () => (await manage('GET /api/customer-display/lan')).body;
  expect(await listed()).toMatchObject({ enabled: true, listening: true, screens: [{ status: 'pending' }] });
  shop.db.run('UPDATE kds_screen SET pending_expires_at = ?', new Date().toISOString());
  expect([(await listed()).screens, shopNetwork.watchdog.running]).toEqual([[], false]);
});

test('a kitchen screen cannot be managed as a customer display', async () => {
  const { manage, addTablet } = await openShopNetwork();
  const { screenId } = await addTablet();
  expect((await manage(`${API}/screens/${screenId}/revoke`)).body.error).toBe('kds_screen_not_found');
  expect((await manage('GET /api/customer-display/lan')).body).toMatchObject({ screens: [], code: null });
});
