/*
 * Tests the list of recent sales on one small shop: order, day, limit and search through the
 * engine, then the query plans of the function itself. The shop is filled once and the tests only
 * read it, so they do not depend on each other's order.
 */
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeAll, describe, expect, it, test } from 'vitest';
import { type ListRecentSales, listRecentSales } from './recent-sales.ts';

let shop: TestShop;
beforeAll(() => {
  shop = openTestShop();
  // Ids are eight characters, a dash and a name, which lets find cut them at 9. Hours before 12
  // fall on the first business day, later ones on the second.
  const add = (saleId: string, hour: string, number: string | null, tenantId = shop.tenantId) =>
    insertRow(shop.db, 'sale', {
      sale_id: saleId,
      checkout_id: saleId,
      tenant_id: tenantId,
      business_date: hour < '12' ? '2026-03-01' : '2026-03-02',
      posted_at: `2026-03-01T${hour}:00:00.000Z`,
      receipt_number: number,
      register_id: saleId,
    });
  add('abcdef01-first', '08', 'T-000001');
  add('ABCDEF02-second', '13', 'T-000042');
  add('12345678-third', '14', 'T-1234567');
  // Shares its number and id prefix with sales of the shop, so a search that forgot the tenant
  // would show it.
  add('abcdef03-elsewhere', '15', 'T-000042', 'another tenant');
  insertRow(shop.db, 'sale_line', { sale_id: 'abcdef01-first' });
});

const find = (options?: ListRecentSales) =>
  shop.engine.listRecentSales(shop.tenantId, options).map((sale) => sale.saleId.slice(9));

test('the newest sales come first, or those of one day', () => {
  expect(find()).toEqual(['third', 'second', 'first']);
  // A search of blanks counts as none, so the day still applies.
  expect(find({ businessDate: '2026-03-01', search: '  ' })).toEqual(['first']);
  expect(shop.engine.listRecentSales(shop.tenantId, { businessDate: '2026-03-01' })).toMatchObject([
    { receiptNumber: 'T-000001', customerId: null, lineCount: 1 },
  ]);
});

// Zero is raised to 1 and 2.9 cut to 2; the values that are not finite still give all three sales.
test.each([
  [0, 1],
  [2.9, 2],
  [1000, 3],
  [Number.NaN, 3],
  [Number.POSITIVE_INFINITY, 3],
])('a limit of %s gives %s sales', (limit, count) => {
  expect(find({ limit })).toHaveLength(count);
});

describe('a ticket is found', () => {
  // '123456' finds the third sale by the start of its id, since its ticket number has one digit
  // more. '%' is not a wildcard.
  test.each([
    ['T-1', ['first']],
    ['t42', ['second']],
    ['000042', ['second']],
    ['-42', ['second']],
    ['1234567', ['third']],
    ['aBcDeF', ['second', 'first']],
    ['123456', ['third']],
    ['abc', []],
    ['1234567890', []],
    ['%', []],
  ])('by %s', (search, found) => {
    // No sale has this day, so a hit shows that a search looks past the date.
    expect(find({ search, businessDate: '1999-01-01' })).toEqual(found);
  });
});

it('takes as long in an old shop as in a new one', () => {
  const plansOf = (options: ListRecentSales) =>
    queryPlansOf(shop.engine, (db) => listRecentSales(db, shop.tenantId, options)).join('\n');
  for (const options of [{}, { businessDate: '2026-03-01' }]) {
    // SCAN would mean reading a whole table, ORDER BY a separate sort; both grow with the number
    // of sales.
    expect(plansOf(options)).not.toMatch(/SCAN|ORDER BY/);
  }
  const search = plansOf({ search: '123456' });
  // An index used by tenant alone would still walk through all of the shop's sales.
  expect(search).not.toMatch(/SCAN|\(tenant_id=\?\)/);
  expect(search).toContain('SEARCH s USING INDEX sqlite_autoindex_sale_1 (sale_id=?)');
});
