/*
 * Checks the gross margin on small shops filled by hand: first which cost a product gets, then how
 * the cost of alike lines is rounded. The engine method is the usual way in; the first test also
 * calls the function directly, to pass dish costs of its own. Each test opens its own shop.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { periodGrossMargin } from './period-margin.ts';

it('takes what goods cost today from what they brought, and says how many have no known cost', () => {
  const { db, engine, tenantId } = openTestShop();
  // With `average` the product also gets a valuation, which wins over its declared cost.
  const product = (productId: string, costBasis: string | null, average?: string) => {
    const mine = { tenant_id: tenantId, product_id: productId };
    insertRow(db, 'product', { ...mine, sku: productId, unit: 'piece', cost_basis: costBasis });
    if (average) insertRow(db, 'product_valuation', { ...mine, average_cost: average });
  };
  // Counts at 2.005, not at 9.
  product('received', '9', '2.005');
  product('declared', '3');
  // A declared cost of 0 is treated as unknown.
  product('unknown', '0');
  const sale = { tenant_id: tenantId, business_date: '2026-01-31' };
  insertRow(db, 'sale', { ...sale, sale_id: 'sale', outlet_id: 'here' });
  const line = (productId: string, quantity: string, subtotal: string) =>
    insertRow(db, 'sale_line', {
      sale_id: 'sale',
      line_id: productId,
      product_id: productId,
      quantity,
      line_subtotal: subtotal,
    });
  line('received', '3.000', '10.00');
  line('declared', '1.000', '5.00');
  line('unknown', '1.000', '1.00');
  // Undoes the sale of `declared`, 5.00 of revenue and 3.00 of cost.
  insertRow(db, 'return', { ...sale, return_id: 'return', original_sale_id: 'sale', outlet_id: 'here' });
  insertRow(db, 'return_line', {
    return_id: 'return',
    original_line_id: 'declared',
    product_id: 'declared',
    quantity: '1.000',
    line_subtotal: '5.00',
  });

  const january = { tenantId, from: '2026-01-01', to: '2026-01-31' };
  // Sales are 10 + 5 + 1 - 5 = 11.00. The cost is 3 x 2.005 = 6.015, rounded to 6.02. The margin
  // of 4.98 still contains the 1.00 of unknown cost.
  const margin = { salesHt: '11.00', cogs: '6.02', grossMargin: '4.98', costUnknownLines: 1 };
  expect(engine.periodGrossMargin(january)).toEqual(margin);
  expect(engine.periodGrossMargin({ ...january, outletId: 'elsewhere' }).salesHt).toBe('0.00');
  // A dish costs what its ingredients cost, unless it was received ready-made.
  const recipes = new Map([
    ['received', '100'],
    ['unknown', '0.5'],
  ]);
  // `unknown` now costs 0.50, so 6.02 becomes 6.52; the 100 for `received` is ignored because it
  // has a valuation.
  expect(periodGrossMargin(db, january, recipes)).toMatchObject({ cogs: '6.52', costUnknownLines: 0 });
});

it('rounds the cost of lines that are alike one by one, and counts each whose cost is unknown', () => {
  const { db, engine, tenantId } = openTestShop();
  insertRow(db, 'product', { tenant_id: tenantId, product_id: 'tea', unit: 'piece' });
  insertRow(db, 'product_valuation', { tenant_id: tenantId, product_id: 'tea', average_cost: '2.005' });
  for (const saleId of ['first', 'second', 'third']) {
    insertRow(db, 'sale', {
      tenant_id: tenantId,
      business_date: '2026-01-31',
      sale_id: saleId,
      checkout_id: saleId,
    });
    // `unknown` has neither a product row nor a valuation.
    for (const productId of ['tea', 'unknown']) {
      const line = { line_id: saleId + productId, sale_id: saleId, product_id: productId };
      insertRow(db, 'sale_line', { ...line, quantity: '1.000', line_subtotal: '5.00', line_total: '6.00' });
    }
  }
  // Each tea rounds from 2.005 to 2.01, and three make 6.03; rounding the sum of 6.015 would give
  // 6.02. The margin is 30.00 - 6.03 = 23.97.
  expect(engine.periodGrossMargin({ tenantId, from: '2026-01-01', to: '2026-01-31' })).toEqual({
    salesHt: '30.00',
    cogs: '6.03',
    grossMargin: '23.97',
    costUnknownLines: 3,
  });
});
