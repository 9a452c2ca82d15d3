import { addProduct } from '@kavru/tests/support/catalogue';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';

function openDairy() {
  const shop = openTestShop();
  const { engine, tenantId, device, owner } = shop;
  addProduct(shop, 'milk', { unitPrice: '10.00', track_lots: 1 });
  const receive = (lotNumber?: string, expiryDate?: string, quantity = '1') =>
    engine.receiveStock({ ...owner, scope: device, productId: 'milk', quantity, lotNumber, expiryDate })
      .lotId!;
  const place = { tenantId, outletId: device.outletId };
  return { ...shop, place, receive };
}

test('one lot number is one lot, and its expiry date is given once', () => {
  const { engine, place, receive } = openDairy();
  const first = receive(' L1 ');
  expect(receive('L1', '2025-06-30')).toBe(first);
  expect(receive('L1')).toBe(first);
  expect(() => receive('L1', '2025-07-31')).toThrow('lot L1 already has expiry 2025-06-30');
  expect(receive('l1')).not.toBe(first);
  const lots = engine.listLots({ ...place, productId: 'milk', today: '2025-06-01' });
  expect(lots.map((lot) => [lot.lotNumber, lot.expiryDate, lot.onHand, lot.status])).toEqual([
    ['L1', '2025-06-30', '3.000', 'expiring'],
    ['l1', null, '1.000', 'ok'],
  ]);
});

test.each([
  [undefined, undefined, 'product SKU-milk is lot-tracked: a lot number is required to receive it'],
  ['  ', '2025-06-30', 'product SKU-milk is lot-tracked: a lot number is required to receive it'],
  ['L'.repeat(65), undefined, 'lot number too long'],
  ['L1', '2025-02-30', 'invalid expiry date 2025-02-30 (YYYY-MM-DD)'],
  ['L1', '30/06/2025', 'invalid expiry date 30/06/2025 (YYYY-MM-DD)'],
])('lot number %s with expiry %s is refused', (lotNumber, expiryDate, refusal) => {
  const { db, receive } = openDairy();
  expect(() => receive(lotNumber, expiryDate)).toThrow(refusal);
  expect(db.all('SELECT 1 FROM stock_lot')).toEqual([]);
});

test('alerts name the lots with goods left that expired, will expire or were recalled', () => {
  const { engine, place, owner, device, receive } = openDairy();
  receive('expired', '2025-05-31');
  receive('today', '2025-06-01');
  receive('last-day', '2025-06-08');
  receive('later', '2025-06-09');
  receive('no-date');
  const recalled = receive('recalled');
  const emptied = receive('emptied', '2025-05-01');
  engine.adjustStock({
    ...owner,
    scope: device,
    productId: 'milk',
    quantityDelta: '-1',
    reason: 'waste',
    lotId: emptied,
  });
  engine.recallLot({ ...owner, lotId: recalled, reason: ' Listeria ' });

  const alerts = (withinDays: number) => {
    const lists = engine.expiryAlerts({ ...place, today: '2025-06-01', withinDays });
    return Object.entries(lists).map(([list, lots]) => [
      list,
      ...lots.map((lot: { lotNumber: string }) => lot.lotNumber),
    ]);
  };
  expect(alerts(7)).toEqual([
    ['expired', 'expired'],
    ['expiring', 'today', 'last-day'],
    ['recalled', 'recalled'],
  ]);
  expect(alerts(0)[1]).toEqual(['expiring', 'today']);
});

test('a recall needs a reason and a right, and is written once', () => {
  const { engine, db, owner, cashier, receive } = openDairy();
  const lotId = receive('L1');
  expect(() => engine.recallLot({ ...cashier, lotId, reason: 'x' })).toThrow('recall a lot');
  expect(() => engine.recallLot({ ...owner, lotId, reason: ' ' })).toThrow('a recall needs a reason');
  expect(() => engine.recallLot({ ...owner, lotId: 'x', reason: 'x' })).toThrow('unknown lot x');
  engine.recallLot({ ...owner, lotId, reason: 'Listeria' });
  engine.recallLot({ ...owner, lotId, reason: 'Another' });
  expect(db.get('SELECT recall_reason FROM stock_lot')).toEqual({ recall_reason: 'Listeria' });
  expect(db.all("SELECT 1 FROM audit_event WHERE action = 'stock.lot_recalled'")).toHaveLength(1);
});
