/*
 * Runs the reports against small shops, a new one for each test, and compares them with figures
 * worked out by hand. Data comes in through the engine, by selling, taking back, receiving and
 * importing, or as bare rows where a case needs exact columns. Dates are counted back from one
 * fixed day, so ages and period edges do not depend on the clock. The last test also runs the
 * report generators directly, to count their slices and read their query plans.
 */
import { addDays } from '@kavru/domain/time/local-time';
import { addProduct, addTax, of } from '@kavru/tests/support/catalogue';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { insertRow } from '@kavru/tests/support/rows';
import { addCustomer, cash, openSellingShop, type SellingShop } from '@kavru/tests/support/selling-shop';
import { expect, it } from 'vitest';
import { atOnce, type Sliced } from '../slices.ts';
import type { Db, SqlValue } from '../store/db.ts';
import { ensureTotals, outdateTotals } from '../store/totals/kept-totals.ts';
import { LAST_SALE_DATES } from '../store/totals/last-sale-dates.ts';
import { customerActivityReport } from './customer-activity.ts';
import { discountSummaryReport } from './discounts.ts';
import { marginReport } from './gross-margin.ts';
import { mobileMoneyPayments } from './mobile-money-payments.ts';
import { salesHistoryReport } from './sales-history.ts';
import { inventoryValuationReport } from './stock-value.ts';

const today = '2026-06-30';
/**
 * `ago(29)` is 1 June, the first day of `juneOf`; `ago(30)` is 31 May, just before it.
 */
const ago = (days: number) => addDays(today, -days);
const juneOf = ({ tenantId }: SellingShop) => ({ tenantId, from: '2026-06-01', to: today });

function sell(shop: SellingShop, businessDate: string, productId: string, quantity = '1') {
  return shop.sell([of(productId, quantity)], [cash('1000')], { businessDate });
}

/**
 * Writes the sale row alone, without lines or payments. `values` is spread last, so a caller can
 * replace the defaults, as the copies under another `tenant_id` do.
 */
function saleRow(shop: SellingShop, date: string, values: Record<string, SqlValue>): void {
  const sale = { tenant_id: shop.tenantId, business_date: date, checkout_id: crypto.randomUUID() };
  insertRow(shop.db, 'sale', { ...sale, ...values });
}

it('rounds costs line by line, and keeps goods without a cost out of the margin', async () => {
  const shop = openSellingShop({ inconnu: '12', rendu: '6', ancien: '1', Zeste: '1', Épice: '1' });
  addProduct(shop, 'vrac', { unitPrice: '120', unit: 'kg', cost_basis: '1.00' });
  addProduct(shop, 'archivé', { unitPrice: '1', active: 0 });
  // Each sale is 0.50 without tax. Its cost of 0.005 rounds to 0.01, so three lines cost 0.03,
  // where the summed 0.015 kg would give 0.02.
  for (const day of [1, 1, 2]) sell(shop, ago(day), 'vrac', '0.005');
  sell(shop, ago(1), 'inconnu');
  // Sold in May and taken back in June, so only the return falls into the period.
  shop.takeBack(sell(shop, ago(40), 'rendu'), [[0, '1']], { businessDate: ago(2) });
  for (const day of [50, 70]) sell(shop, ago(day), 'ancien');

  const report = await shop.engine.marginReport(juneOf(shop));
  // Revenue is 1.50 for vrac, 10.00 for inconnu and -5.00 for rendu. The last two have no cost, so
  // their 5.00 stands apart and the margin is 1.50 - 0.03 = 1.47. Goods never sold lead the unsold
  // list; the inactive archivé is not in it.
  expect(report).toMatchObject({
    totals: {
      revenue: '6.50',
      cost: '0.03',
      margin: '1.47',
      marginPercent: '98.0',
      revenueWithoutCost: '5.00',
      saleCount: 4,
    },
    byProduct: [
      { productId: 'inconnu', margin: '0.00', marginPercent: null, costSource: null },
      { productId: 'vrac', quantity: '0.015', cost: '0.03', costSource: 'declared' },
      { productId: 'rendu', quantity: '-1.000', revenue: '-5.00' },
    ],
    byCategory: [{ categoryName: null, quantityLines: 4 }],
    byDay: [{ businessDate: ago(2) }, { businessDate: ago(1) }],
    unsold: [
      { nameFr: 'Épice', lastSaleDate: null },
      { nameFr: 'Zeste' },
      { nameFr: 'ancien', lastSaleDate: ago(50) },
    ],
  });

  // As in a file from before the dates of last sales were kept.
  outdateTotals(shop.db, LAST_SALE_DATES);
  shop.db.exec('DROP TABLE product_last_sale');
  // With the table gone, the dates must be worked out anew, and the report must come out the same.
  ensureTotals(shop.db, LAST_SALE_DATES);
  expect(await shop.engine.marginReport(juneOf(shop))).toEqual(report);
});

it('ages stock from its last delivery, and calls it dead after so many days without a sale', async () => {
  const shop = openSellingShop();
  const { tenantId, outletId } = shop.device;
  const move = (productId: string, reason: string, days: number, quantity: string) =>
    insertRow(shop.db, 'stock_movement', {
      tenant_id: tenantId,
      outlet_id: outletId,
      product_id: productId,
      reason,
      quantity_delta: quantity,
      occurred_at: `${ago(days)}T12:00:00.000Z`,
    });
  // These days lie on both sides of the bucket limits 30 and 90. The count 200 days ago must not
  // set the age, because a delivery followed it.
  for (const days of [30, 31, 90, 91]) {
    addProduct(shop, `d${days}`, { unitPrice: '10', cost_basis: days === 91 ? null : `${days / 10}` });
    move(`d${days}`, 'count', 200, '1');
    move(`d${days}`, 'receipt', days, '2');
  }
  addProduct(shop, 'counted', { unitPrice: '1' });
  move('counted', 'count', 61, '1');
  // Leaves less than nothing on hand, so this product must not show up in the rows.
  move('gone', 'waste', 5, '-1');
  // A sale exactly 60 days ago is not dead yet, one 61 days ago is, even though d30 was delivered
  // since. Each sale leaves 2 of the 3 pieces.
  sell(shop, ago(60), 'd91');
  sell(shop, ago(61), 'd30');

  const report = await shop.engine.inventoryValuationReport({ tenantId, outletId, today, deadDays: 60 });
  // Highest cost value first: 3 x 9, 3 x 3.10, 2 x 3. Without a cost, d91 and counted come last,
  // ordered by their retail values of 20.00 and 1.00.
  expect(
    report.rows.map((row) => [row.productId, row.costValue, row.ageDays, row.ageBucket, row.dead]),
  ).toEqual([
    ['d90', '27.00', 90, '61-90', true],
    ['d31', '9.30', 31, '31-60', false],
    ['d30', '6.00', 30, '0-30', true],
    ['d91', null, 91, '90+', false],
    ['counted', null, 61, '61-90', true],
  ]);
  // Retail is 30 + 30 + 20 + 20 + 1. Only the three products with a cost enter the margin: 66.67 -
  // 42.30 = 24.37.
  expect(report.totals).toEqual({
    productsInStock: 5,
    productsWithoutCost: 2,
    costValue: '42.30',
    retailValue: '101.00',
    // 80 with a fifth of tax in it are 66.67.
    potentialMargin: '24.37',
    deadCount: 3,
    deadCostValue: '33.00',
  });
  expect(report.aging[2]).toEqual({ bucket: '61-90', products: 2, costValue: '27.00' });
});

it('values stock at what customers pay for it, also where the tax comes on top of the price', async () => {
  const shop = openSellingShop();
  const { tenantId, outletId } = shop.device;
  addTax(shop, 'on top', '20', false);
  addProduct(shop, 'lamp', { unitPrice: '10', cost_basis: '4', tax_category_id: 'on top' });
  shop.engine.receiveStock({
    ...shop.owner,
    scope: shop.device,
    productId: 'lamp',
    quantity: '2',
    unitCost: '4',
  });
  const { totals } = await shop.engine.inventoryValuationReport({ tenantId, outletId, today, deadDays: 60 });
  // Two lamps at 10 ask for 20, and customers pay 24. The margin is taken before tax: 20 - 8 = 12.
  expect(totals).toMatchObject({ costValue: '8.00', retailValue: '24.00', potentialMargin: '12.00' });
});

it('sees no loss in the ingredients of a kitchen, only their value', async () => {
  const shop = openSellingShop();
  const { tenantId, outletId } = shop.device;
  // The second is another till's: only its number tells.
  const prices = { flour: '0', 'ING-0001': '0', lemon: '12', cake: '12' };
  for (const [productId, unitPrice] of Object.entries(prices)) {
    addProduct(shop, productId, { sku: productId, unitPrice, cost_basis: '4' });
    shop.engine.receiveStock({ ...shop.owner, scope: shop.device, productId, quantity: '2', unitCost: '4' });
  }
  // Lemon is an ingredient that is also sold, so it stays in the margin. ING-0001 gets no row and
  // must be recognised without one.
  for (const [productId, sellable] of Object.entries({ flour: 0, lemon: 1 })) {
    insertRow(shop.db, 'cafe_ingredient', { tenant_id: tenantId, product_id: productId, sellable });
  }
  const { totals } = await shop.engine.inventoryValuationReport({ tenantId, outletId, today, deadDays: 60 });
  // Lemon and cake bring 48 with tax, 40 without, and cost 16, which leaves 24. Counting the other
  // two would take off another 16.
  expect(totals).toMatchObject({
    productsInStock: 4,
    costValue: '32.00',
    retailValue: '48.00',
    potentialMargin: '24.00',
  });
});

it("finds the best customers and those who stay away, also through a return of another till's sale", async () => {
  const shop = openSellingShop();
  for (const name of ['loyal', 'borderline', 'lapsed', 'elsewhere']) addCustomer(shop, name);
  addCustomer(shop, 'forgotten', { anonymized_at: '2026-01-01T00:00:00.000Z' });
  // `customer_id` goes before `loyalty_customer_id`: this visit is loyal's, not lapsed's.
  saleRow(shop, ago(1), { customer_id: 'loyal', loyalty_customer_id: 'lapsed', total: '10.00' });
  saleRow(shop, ago(2), { loyalty_customer_id: 'loyal', total: '20.01' });
  saleRow(shop, ago(2), { customer_id: 'forgotten', total: '99.00' });
  saleRow(shop, ago(60), { customer_id: 'borderline', total: '1.00' });
  saleRow(shop, ago(61), { sale_id: 'old', customer_id: 'lapsed', total: '8.00' });
  // With 0 points the sale does not count for lapsed, who would otherwise have been back 4 days
  // ago.
  saleRow(shop, ago(4), { loyalty_customer_id: 'lapsed', loyalty_points: 0, total: '0.50' });
  // These copies add neither visits nor turnover. They only tell whose sale was returned.
  for (const name of ['loyal', 'elsewhere']) {
    saleRow(shop, ago(3), {
      sale_id: `copy of ${name}`,
      tenant_id: `${shop.tenantId}#ref`,
      customer_id: name,
      total: '50.00',
    });
  }
  for (const saleId of ['old', 'copy of loyal', 'copy of elsewhere']) {
    insertRow(shop.db, 'return', {
      tenant_id: shop.tenantId,
      business_date: today,
      original_sale_id: saleId,
      refund_total: '5.00',
    });
  }

  // For loyal, 10.00 + 20.01 - 5.00 = 25.01, and half of it, 12.505, rounds to 12.51. At 60 days
  // borderline is not inactive yet. The anonymised forgotten and elsewhere, who has only a return,
  // are in neither list.
  expect(
    await shop.engine.customerActivityReport({ ...juneOf(shop), today, inactiveDays: 60 }),
  ).toMatchObject({
    best: [
      { customerId: 'loyal', visits: 2, net: '25.01', averageBasket: '12.51', lastPurchaseDate: ago(1) },
    ],
    inactive: [{ customerId: 'lapsed', daysSince: 61, visits: 1, lifetimeNet: '3.00' }],
  });
});

it('counts a changed price without a reason, also when it was changed to nothing', async () => {
  const shop = openSellingShop();
  // The discounts and the subtotal are all zero, so a report that looked for amounts above zero
  // would miss this line.
  saleRow(shop, today, { sale_id: 'sale', basket_discount_total: '0.00' });
  insertRow(shop.db, 'sale_line', {
    sale_id: 'sale',
    override_reason: '',
    discount_amount: '0.00',
    line_subtotal: '0.00',
  });
  const { byReason } = await shop.engine.discountSummaryReport(juneOf(shop));
  expect(byReason).toEqual([{ kind: 'price_override', reason: '—', count: 1, amount: '0.00' }]);
});

it('sets each month beside the same days of the year before, imported sales included', async () => {
  const shop = openSellingShop({ savon: '60' });
  const { engine, owner, tenantId } = shop;
  // The 999 rows lie one day outside the compared span, 28 February to 10 April 2023, and would
  // show in the totals. B and b are one ticket, but the two rows without a number are one each, so
  // 1 March has 3.
  const csvText = `date;ticket;produit;qte;prix;tva
    27/02/2023;A;savon;1;999;20
    28/02/2023;A;savon;1;100;20
    11/04/2023;A;savon;1;999;20
    01/03/2024;B;Thé  vert;1;6;20
    01/03/2024;b;THE VERT;1;6;20
    01/03/2024;;savon;1;6;20
    01/03/2024;;savon;1;6;20
    29/02/2024;C;savon;1;120;20`;
  const file = { csvText, sourceName: 'ventes.csv', sourcePath: null, today, brandName: 'Kavru' };
  const { batchId } = await engine.previewSalesImport({ ...owner, ...file });
  engine.postSalesImport({ ...owner, importId: batchId });
  shop.takeBack(sell(shop, '2024-03-31', 'savon', '2'), [[0, '1']], { businessDate: '2024-04-02' });

  // Live sales give 120 - 60 and imports 120 + 4 x 6, together 204.00 against 100.00. March 2023
  // has no sales, so its change is null.
  expect(await engine.salesHistoryReport({ tenantId, from: '2024-02-29', to: '2024-04-10' })).toMatchObject({
    totals: {
      ttc: '204.00',
      ht: '170.00',
      previousYearTtc: '100.00',
      changePercent: '104.0',
      imported: { tickets: 4 },
    },
    byMonth: [
      { month: '2024-02', previousYearTtc: '100.00', changePercent: '20.0' },
      {
        month: '2024-03',
        live: { tickets: 1, ttc: '120.00' },
        imported: { tickets: 3 },
        changePercent: null,
      },
      { month: '2024-04', live: { tickets: 0, ttc: '-60.00', ht: '-50.00' }, previousYearTtc: '0.00' },
    ],
    byProduct: [
      { productId: 'savon', liveQuantity: '1.000', importedQuantity: '3.000', ttc: '192.00' },
      { productId: null, name: 'Thé  vert', importedTtc: '12.00' },
    ],
  });
});

it('reads day by day and through indexes, so that no slice grows with the history', () => {
  const shop = openSellingShop({ savon: '1', dormant: '1' });
  const DAYS = 20;
  for (let day = 0; day < DAYS; day += 1) sell(shop, ago(day), 'savon');
  shop.engine.receiveStock({ ...shop.owner, scope: shop.device, productId: 'savon', quantity: '99' });
  const asked = { ...juneOf(shop), outletId: shop.device.outletId, today, inactiveDays: 60, deadDays: 60 };
  const mobileMoney = (db: Db) => mobileMoneyPayments(db, shop.tenantId, asked);
  const overDays = [
    marginReport,
    salesHistoryReport,
    customerActivityReport,
    discountSummaryReport,
    mobileMoney,
  ];

  // Spreading keeps one item for each `yield`, so a report that read the whole period in one go
  // would fail here.
  for (const report of overDays) expect([...report(shop.db, asked)].length).toBeGreaterThanOrEqual(DAYS);
  const plans = [...overDays, inventoryValuationReport].flatMap((report) =>
    queryPlansOf(shop.engine, (db) => atOnce(report(db, asked) as Sliced<unknown>)),
  );
  // SQLite says SCAN when it walks through a whole table or index. Let through are subqueries in
  // brackets, constant rows and JSON lists, also under the alias `id`.
  expect(plans.filter((step) => /^SCAN (?!\(|id |json_each|CONSTANT)/.test(step))).toEqual([]);
  // The check above would pass with other indexes too, so these are asked for by name.
  for (const index of ['idx_stock_movement_inbound', 'idx_sale_named_day', 'idx_ledger_mobile_money']) {
    expect(plans.join('\n')).toContain(index);
  }
});
