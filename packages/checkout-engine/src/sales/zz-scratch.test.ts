import { it } from 'vitest';
import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct, of } from '@kavru/tests/support/priced-shop';
import { addCustomer, cash, credit, openSellingShop, usePoints } from '@kavru/tests/support/selling-shop';

it('grows', () => {
  const shop = openSellingShop({ tea: '10.00', coat: '50.00' });
  delete process.env.KAVRU_ASSERT_PRICING;
  addCustomer(shop, 'awa', { credit_ceiling: '100000000' });
  usePoints(shop, 'awa', 9000);
  const time = (n: number, what: () => void) => { const t = performance.now(); for (let i = 0; i < n; i++) what(); return ((performance.now() - t) / n).toFixed(2); };
  let last: any;
  for (let round = 0; round < 16; round++) {
    const ms = time(1000, () => { last = shop.sell([of('tea', '3'), of('coat', '2')], [cash('130')]); });
    if (round % 5 === 0) {
      const carnet = time(20, () => { last = shop.sell([of('tea', '3')], [credit('10'), cash('20')], { customerId: 'awa', loyaltyCustomerId: 'awa' }); });
      const back = time(1, () => shop.takeBack(last, [[0, '1']]));
      console.log(round, 'sale', ms, 'carnet', carnet, 'return', back);
    }
  }
}, 300000);

it('lots', () => {
  const shop = openSellingShop({ tea: '10.00' });
  delete process.env.KAVRU_ASSERT_PRICING;
  addProduct(shop, 'milk', { unitPrice: '8', track_lots: 1 });
  const { db, tenantId, device } = shop;
  db.run('BEGIN');
  const cols = db.all<any>('PRAGMA table_info(stock_movement)');
  console.log(cols.map((c) => `${c.name}${c.notnull ? '!' : ''}`).join(' '));
  for (let lot = 0; lot < 1000; lot++) {
    const lotId = newId();
    db.run('INSERT INTO stock_lot (lot_id, tenant_id, outlet_id, product_id, lot_number, expiry_date, received_at) VALUES (?,?,?,?,?,?,?)', lotId, tenantId, device.outletId, 'milk', `L${lot}`, null, new Date(1.7e12 + lot * 8.64e7).toISOString());
    for (let m = 0; m <= 50; m++) {
      db.run('INSERT INTO stock_movement (movement_id, tenant_id, outlet_id, product_id, reason, quantity_delta, lot_id, occurred_at) VALUES (?,?,?,?,?,?,?,?)', newId(), tenantId, device.outletId, 'milk', m ? 'sale' : 'received', m ? '-1.000' : '50.000', lotId, new Date().toISOString());
    }
  }
  db.run('COMMIT');
  const t = performance.now();
  for (let i = 0; i < 5; i++) shop.sell([of('milk', '1')], [cash('8')]);
  console.log('lot-tracked sale with 1000 empty lots', (performance.now() - t) / 5);
}, 300000);
