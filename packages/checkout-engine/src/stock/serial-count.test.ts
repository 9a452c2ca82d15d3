import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { ImeiCheckDigitError } from '../serials/errors.ts';
import { stockIn, stockOut } from '../serials/units.ts';
import type { CountSerials } from './serial-count.ts';

const MISTYPED = '351204770021461';

function openCounter(serials: string[], onHand = serials.length) {
  const shop = openTestShop();
  const { engine, db, tenantId, device, owner } = shop;
  addProduct(shop, 'bread', { unitPrice: '2.00' });
  addProduct(shop, 'drill', { unitPrice: '500.00', serial_tracking: 'serial' });
  addProduct(shop, 'phone', { unitPrice: '3000.00', serial_tracking: 'imei' });
  const drill = { tenantId, outletId: device.outletId, productId: 'drill', staffId: owner.staffId };
  const units = { ...drill, at: '2026-01-31T10:00:00.000Z' };
  stockIn(db, { ...units, kind: 'received', serials });
  insertRow(db, 'stock_movement', {
    tenant_id: tenantId,
    outlet_id: device.outletId,
    product_id: 'drill',
    quantity_delta: `${onHand}.000`,
    reason: 'receipt',
  });
  const count = (listed: unknown, more: Partial<CountSerials> = {}) =>
    engine.countSerials({ ...owner, scope: device, productId: 'drill', serials: listed, ...more });
  /** What was recorded since the shop opened. */
  const trail = () => ({
    audit: engine
      .listAuditEvents(tenantId)
      .map((event) => event.action)
      .reverse(),
    events: engine.listPendingOutbox().flatMap((message) => {
      const { serialEvents } = message.payload as { serialEvents: Record<string, unknown>[] };
      return serialEvents.map(({ kind, serial, documentId }) => [
        kind,
        serial,
        documentId,
        message.aggregateId,
      ]);
    }),
  });
  const nothing = trail();
  return { ...shop, units, count, trail, nothing };
}

test('a count that finds everything in its place writes nothing', () => {
  const { count, trail, nothing } = openCounter(['A1', 'A2']);
  expect(count(['a2', 'a1'])).toMatchObject({ onHandAfter: '2.000', added: [], removed: [], movement: null });
  expect(trail()).toEqual(nothing);
});

test('the quantity in stock becomes the number of units listed', () => {
  const { count, trail, engine, tenantId, device } = openCounter(['A1', 'A2'], 7);
  const result = count(['A1', 'A2']);
  expect(result).toMatchObject({
    onHandBefore: '7.000',
    onHandAfter: '2.000',
    added: [],
    removed: [],
    movement: { quantityDelta: '-5.000', reason: 'count', note: 'Inventaire des numéros de série' },
  });
  expect(engine.getStockOnHand(tenantId, device.outletId, 'drill')).toBe('2.000');
  expect(trail().audit.slice(-2)).toEqual(['stock.count', 'stock.serial_count']);
  expect(trail().events).toEqual([]);
});

test('one unit swapped for another moves no quantity, but both units', () => {
  const { count, trail, units, db } = openCounter(['A1', 'A3', 'A2'], 2);
  stockOut(db, { ...units, kind: 'written_off', serials: ['A3'] });
  const rowOf = () => db.get("SELECT serial_id FROM product_serial WHERE serial = 'A3'");
  const before = rowOf();
  expect(count(['A1', 'A3'])).toMatchObject({ added: ['A3'], removed: ['A2'], movement: null });
  expect(rowOf()).toEqual(before);
  const { events } = trail();
  const countId = events[0]?.[3];
  expect(countId).toEqual(expect.any(String));
  expect(events).toEqual([
    ['count_removed', 'A2', countId, countId],
    ['count_added', 'A3', countId, countId],
  ]);
});

test('an empty shelf empties the stock', () => {
  const { count, trail } = openCounter(['B', 'A']);
  const { movement, removed } = count([], { note: '  volés ' });
  expect(removed).toEqual(['A', 'B']);
  expect(movement).toMatchObject({ quantityDelta: '-2.000', note: 'volés' });
  expect(trail().events).toEqual(
    ['A', 'B'].map((serial) => ['count_removed', serial, movement!.movementId, movement!.movementId]),
  );
});

test('a refused count changes nothing', () => {
  const { count, trail, nothing, units, db } = openCounter(['A1', 'SOLD']);
  stockOut(db, { ...units, kind: 'sold', serials: ['SOLD'] });
  const refused: [unknown, Partial<CountSerials>, string][] = [
    [['A1'], { productId: 'bread' }, 'is not tracked by serial number: count it with a stock adjustment'],
    ['A1', {}, 'serials must be a list'],
    [Array(10_001).fill(1), {}, 'at most 10000 serial numbers per count'],
    [['A1', 'a1'], {}, 'serial number A1 is given twice'],
    [['SOLD'], {}, "serial number SOLD was sold: take it back through its sale's return"],
  ];
  for (const [listed, more, message] of refused) expect(() => count(listed, more)).toThrow(message);
  expect(trail()).toEqual(nothing);
});

test('a phone with a false IMEI is counted in only with an override, which is recorded', () => {
  const { count, trail } = openCounter([]);
  const phone = { productId: 'phone' };
  expect(() => count([MISTYPED], phone)).toThrow(ImeiCheckDigitError);
  const { movement } = count([MISTYPED], { ...phone, imeiOverride: { reason: 'vu sur la boîte' } });
  expect(movement).toMatchObject({ quantityDelta: '1.000' });
  expect(trail().audit.slice(-3)).toEqual(['stock.count', 'serial.imei_override', 'stock.serial_count']);
  expect(count([MISTYPED], phone).movement).toBeNull();
});
