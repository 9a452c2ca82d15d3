import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { DayMemory } from './day-memory.ts';

test('a past day that a report has read is read again after another sale or return, and when a product is counted otherwise', async () => {
  const { db, engine, tenantId } = openTestShop();
  insertRow(db, 'product', { tenant_id: tenantId, product_id: 'tea', unit: 'piece', cost_basis: '2' });
  const sell = (saleId: string, outletId: string) => {
    const sale = { sale_id: saleId, checkout_id: saleId, cafe_order_id: saleId, outlet_id: outletId };
    const day = { tenant_id: tenantId, business_date: '2026-01-15' };
    insertRow(db, 'sale', { ...sale, ...day, subtotal: '10.00', total: '12.00' });
    const line = { line_id: saleId, sale_id: saleId, product_id: 'tea', quantity: '3.000' };
    insertRow(db, 'sale_line', { ...line, line_subtotal: '10.00', line_total: '12.00' });
  };
  const figures = async () => {
    const aWeekLater = { tenantId, from: '2026-01-22', to: '2026-01-22' };
    const { previous } = await engine.cafeReport({ ...aWeekLater, compare: 'previous' });
    const { net, itemsPerOrder } = previous!.summary;
    const day = { tenantId, from: '2026-01-15', to: '2026-01-15' };
    const cogs = [null, 'here'].map((outletId) => engine.periodGrossMargin({ ...day, outletId }).cogs);
    return [net, itemsPerOrder, ...cogs];
  };

  sell('first', 'here');
  for (const _ of ['read', 'remembered']) {
    expect(await figures()).toEqual(['12.00', '3.00', '6.00', '6.00']);
  }
  sell('second', 'elsewhere');
  expect(await figures()).toEqual(['24.00', '3.00', '12.00', '6.00']);
  const back = { return_id: 'back', quantity: '1.000', line_subtotal: '3.33', line_total: '4.00' };
  insertRow(db, 'return', {
    return_id: 'back',
    tenant_id: tenantId,
    business_date: '2026-01-15',
    outlet_id: 'here',
    original_sale_id: 'first',
    refund_total: '4.00',
  });
  insertRow(db, 'return_line', { ...back, original_line_id: 'first', product_id: 'tea' });
  expect(await figures()).toEqual(['20.00', '3.00', '10.00', '4.00']);
  db.run("UPDATE product SET unit = 'kg', cost_basis = '1'");
  expect(await figures()).toEqual(['20.00', '1.00', '5.00', '2.00']);
});

test('busy days take no more room together than they may', () => {
  const { db, tenantId } = openTestShop();
  const memory = new DayMemory<string>(5, (lines) => lines.length);
  const on = (date: string) => memory.of(db, { tenantId, date, sales: 1, returns: 0 }, null);
  for (const [date, lines] of Object.entries({ first: 'aaa', second: 'bb', third: 'cc' }))
    on(date).keep(lines);
  expect(['first', 'second', 'third'].map((date) => on(date).found)).toEqual([undefined, 'bb', 'cc']);
});
