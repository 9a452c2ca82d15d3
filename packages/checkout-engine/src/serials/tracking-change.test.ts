/*
 * Checks what a decision of the cloud's catalogue about serial tracking does to the units, the
 * stock quantity, the outbox and the audit trail. Rows are inserted directly, so units can stand
 * in states and outlets that no till action has to produce first.
 */
import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { engineContext } from '../contexts.ts';
import { withTransaction } from '../store/transaction.ts';
import { applyCloudSerialTransition } from './tracking-change.ts';

test('turning tracking off forgets which units are in stock, not how many, and leaves sold ones alone', () => {
  const shop = openTestShop();
  const { engine, db, tenantId, device } = shop;
  addProduct(shop, 'phone', { unitPrice: '3000.00', serial_tracking: 'imei' });
  const units = { tenant_id: tenantId, product_id: 'phone', outlet_id: device.outletId };
  // Inserted out of order, so that the A, B, C expected in the message shows the units being
  // sorted.
  for (const serial of ['B', 'A', 'C']) {
    insertRow(db, 'product_serial', { ...units, serial, status: 'in_stock' });
  }
  insertRow(db, 'product_serial', { ...units, serial: 'SOLD', status: 'sold' });
  // Same product at another outlet: it is to be forgotten too, but without an event from this
  // device.
  insertRow(db, 'product_serial', { ...units, serial: 'AWAY', status: 'in_stock', outlet_id: 'other' });
  // The quantity lives in stock movements, apart from the unit records. It reads 4.000 here
  // although three units are named at this outlet, and must read the same afterwards.
  insertRow(db, 'stock_movement', { ...units, quantity_delta: '4.000', reason: 'receipt' });

  withTransaction(db, () =>
    applyCloudSerialTransition(engineContext(engine), {
      tenantId,
      deviceId: device.deviceId,
      productId: 'phone',
      before: 'imei',
      after: null,
    }),
  );

  const left = db.all('SELECT serial, status FROM product_serial ORDER BY serial');
  expect(left).toEqual([
    { serial: 'A', status: 'gone' },
    { serial: 'AWAY', status: 'gone' },
    { serial: 'B', status: 'gone' },
    { serial: 'C', status: 'gone' },
    { serial: 'SOLD', status: 'sold' },
  ]);
  expect(engine.getStockOnHand(tenantId, device.outletId, 'phone')).toBe('4.000');
  // One message carries all the events. AWAY and SOLD are missing from it, since the first is
  // changed by a plain update and the second not at all.
  const [sent, ...more] = engine.listPendingOutbox();
  expect(more).toEqual([]);
  const removed = { kind: 'count_removed', note: 'Suivi par numéro de série désactivé', documentId: null };
  expect(sent?.payload).toMatchObject({
    serialEvents: ['A', 'B', 'C'].map((serial) => ({ ...removed, serial })),
  });
});

test('the cloud wins over lot tracking when it turns serial numbers on', () => {
  const shop = openTestShop();
  const { engine, db, tenantId, device } = shop;
  addProduct(shop, 'phone', { unitPrice: '3000.00', track_lots: 1 });
  // The first pass turns lot tracking off. The second finds `track_lots` at 0 already, changes no
  // row and therefore writes no audit event.
  for (const before of [null, 'imei'] as const) {
    applyCloudSerialTransition(engineContext(engine), {
      tenantId,
      deviceId: device.deviceId,
      productId: 'phone',
      before,
      after: 'serial',
    });
  }
  expect(db.get('SELECT track_lots FROM product')).toEqual({ track_lots: 0 });
  const changes = engine
    .listAuditEvents(tenantId)
    .filter((event) => event.action === 'catalogue.stock_settings_updated');
  // The array must match in length as well, so a second audit event would fail here.
  expect(changes).toMatchObject([{ detail: { trackLots: false, reason: 'serial_tracking' }, staffId: null }]);
});
