/*
 * Checks how products are read back: the price for an outlet at a moment, which articles are
 * listed, what becomes of unreadable stored values, and how lists are fetched. `add` writes
 * through `upsertProduct` and not through the editor, so it can store values that the editor
 * refuses. `outletPrice` and `schedule` both act on the product with id A, which is why the tests
 * of prices use that id. Each test opens its own shop, and prices are read for that shop's outlet.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { ProductNotListedError } from './errors.ts';
import { listProducts, listProductsInParts, productsByIds } from './product-record.ts';
import type { ProductValues } from './product-writes.ts';
import { applyScheduledPricesInTx } from './scheduled-prices.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/**
 * The SKU doubles as product id and French name unless `more` says otherwise; the listing test
 * further down relies on that.
 */
const add = (sku: string, more: Partial<ProductValues> = {}) =>
  shop.engine.upsertProduct({
    productId: sku,
    tenantId: shop.tenantId,
    sku,
    barcode: null,
    nameFr: sku,
    nameAr: null,
    unit: 'piece',
    unitPrice: '10.00',
    taxCategoryId: 'tax',
    active: true,
    cartonSize: null,
    reorderThreshold: null,
    costBasis: null,
    ...more,
  });
const outletPrice = (unitPrice: string | null, version: number, listed = true) =>
  shop.engine.applyOutletOverrides(shop.tenantId, shop.device.deviceId, [
    { productId: 'A', outletId: shop.device.outletId, version, listed, unitPrice },
  ]);
/**
 * A null outlet plans the base price, and a null price for an outlet plans the end of its own
 * price. The id is built from all three values, so different plans in one test do not collide.
 */
const schedule = (unitPrice: string | null, outletId: string | null, effectiveLocal = '2026-03-01T08:00') =>
  withTransaction(shop.db, () =>
    applyScheduledPricesInTx(shop.engine.db, shop.tenantId, shop.device.deviceId, [
      {
        scheduleId: `${unitPrice} ${outletId} ${effectiveLocal}`,
        productId: 'A',
        outletId,
        unitPrice,
        effectiveLocal,
        status: 'scheduled',
        version: 1,
      },
    ]),
  );
/**
 * Gives the price that applies, then the base price, then the outlet's own, all at the given
 * moment.
 */
const prices = (at: string) => {
  const { unitPrice, basePrice, outletPrice } = shop.engine.getProduct('A', shop.tenantId, Date.parse(at));
  return [unitPrice, basePrice, outletPrice];
};

describe('the price of a product', () => {
  it('is the outlet’s where there is one, else the base price, each as planned', () => {
    // One moment on either side of the start that `schedule` uses by default.
    const [before, after] = ['2026-02-28T12:00Z', '2026-03-01T12:00Z'];
    add('A');
    schedule('11', null);
    expect(prices(before)).toEqual(['10.00', '10.00', null]);
    expect(prices(after)).toEqual(['11.00', '11.00', null]);
    outletPrice('9.5', 1);
    expect(prices(before)).toEqual(['9.50', '10.00', '9.50']);
    // The base price still moves to 11.00 as planned, but the outlet's 9.50 stays the one that
    // applies.
    expect(prices(after)).toEqual(['9.50', '11.00', '9.50']);
    // Planned without a price: the outlet goes back to the base price.
    schedule(null, shop.device.outletId);
    expect(prices(after)).toEqual(['11.00', '11.00', null]);
  });

  it('can be sold in a currency without decimals', () => {
    // With no decimals in the currency, a stored '500.00' has to read as '500'.
    shop.db.run(
      `INSERT INTO locale_setting (tenant_id, time_zone, currency, updated_at)
        VALUES (?, 'Africa/Dakar', 'XOF', '2026-01-01')`,
      shop.tenantId,
    );
    add('A', { unitPrice: '500.00' });
    expect(prices('2026-02-28T12:00Z')).toEqual(['500', '500', null]);
    outletPrice('449.50', 1);
    schedule('600.00', null);
    expect(prices('2026-03-02T12:00Z')).toEqual(['450', '600', '450']);
    // The 449.50 was already rounded to 450 when it was stored, not just when it was read.
    expect(shop.db.get('SELECT unit_price FROM outlet_product_override')).toEqual({ unit_price: '450' });
    // One unreadable price must not hide the catalogue.
    add('B', { unitPrice: 'free' });
    // A price that cannot be read comes back as it was stored, and the other product keeps its
    // proper price.
    expect(listProducts(shop.db, shop.tenantId).map((product) => product.unitPrice)).toEqual(['450', 'free']);
  });
});

it('another till’s ingredient is no article for nothing here; a gift is, and so is what has a price', () => {
  const free = { unitPrice: '0.00' };
  for (const sku of ['ING-0001', 'ING-0002', 'ING-CAKE', 'Sachet']) add(sku, free);
  add('ING-0003');
  // The id has to be A for the outlet price below to reach it: free by its base price, but sold at
  // 5 here.
  add('A', { ...free, sku: 'ING-0004' });
  outletPrice('5', 1);
  // This till knows it as an ingredient of its own, and decides itself whether it is sold.
  insertRow(shop.db, 'cafe_ingredient', { product_id: 'ING-0002', tenant_id: shop.tenantId });
  const sold = listProducts(shop.db, shop.tenantId).filter((product) => product.listed);
  // Only ING-0001 is left out: numbered like an ingredient, without any price and not this till's
  // own. ING-CAKE and Sachet are free too but lack such a number. ING-0004 comes first because
  // `add` named it A.
  expect(sold.map(({ sku }) => sku)).toEqual(['ING-0004', 'ING-0002', 'ING-0003', 'ING-CAKE', 'Sachet']);
  expect(() => shop.engine.resolveScan(shop.tenantId, 'ING-0001')).toThrow(ProductNotListedError);
});

describe('reading products', () => {
  it('counts as none what an earlier version stored and nobody can read', () => {
    // Each value is unreadable in its own way: a decimal comma, empty text and a fraction of a
    // carton.
    add('A', { reorderThreshold: '5,5', costBasis: '', cartonSize: 1.5 });
    add('B', { reorderThreshold: ' 5.5 ', costBasis: '8.12345', cartonSize: 6 });
    expect(listProducts(shop.db, shop.tenantId)).toMatchObject([
      { reorderThreshold: null, costBasis: null, cartonSize: null },
      { reorderThreshold: '5.5', costBasis: '8.12345', cartonSize: 6 },
    ]);
    // With its threshold read as null, A cannot be below it; B has no stock and is under 5.5.
    const low = shop.engine.listProductsBelowReorderThreshold(shop.tenantId, shop.device.outletId);
    expect(low.map(({ sku }) => sku)).toEqual(['B']);
  });

  it('refuses an unknown product and another shop’s', () => {
    add('A');
    expect(() => shop.engine.getProduct('B', shop.tenantId)).toThrow('product B not found');
    // The product exists, so the message differs from that for an unknown id.
    expect(() => shop.engine.getProduct('A', 'other')).toThrow('product A belongs to a different tenant');
  });

  it('takes as many queries for a hundred products as for one', () => {
    let queries = 0;
    // Counts single-row and list reads and passes them on to the real store; everything else is
    // taken over unchanged.
    const counting: Db = {
      ...shop.db,
      get: (sql, ...params) => {
        queries += 1;
        return shop.db.get(sql, ...params);
      },
      all: (sql, ...params) => {
        queries += 1;
        return shop.db.all(sql, ...params);
      },
    };
    const queriesOfList = () => {
      queries = 0;
      listProducts(counting, shop.tenantId);
      return queries;
    };
    add('A');
    schedule('11', null);
    const forOne = queriesOfList();
    // Every product has a barcode of its own, and nine categories are shared among them, so a
    // query per product or per category would raise the count.
    withTransaction(shop.db, () => {
      for (let n = 0; n < 100; n++)
        add(`B${n}`, { extraBarcodes: [`x${n}`], categoryName: `Rayon ${n % 9}` });
    });
    expect(queriesOfList()).toBe(forOne);
  });

  it('finds products by their ids in groups of 500', () => {
    withTransaction(shop.db, () => {
      for (const sku of ['C', 'B', 'A']) add(sku, { active: sku !== 'B' });
    });
    // The 500 unknown ids push B to place 503, beyond the first group of 500.
    const ids = ['C', 'A', ...Array.from({ length: 500 }, (_, n) => `none ${n}`), 'B'];
    // Unknown ids are skipped without an error, and B is found although it is archived.
    expect(productsByIds(shop.db, shop.tenantId, ids).map((product) => product.sku)).toEqual(['A', 'C', 'B']);
    expect(productsByIds(shop.db, 'other', ids)).toEqual([]);
    expect(listProducts(shop.db, shop.tenantId).map((product) => product.sku)).toEqual(['A', 'C']);
  });

  it('gives the whole list in parts too, in the same order', () => {
    withTransaction(shop.db, () => {
      // Adding from 1200 down keeps the order of insertion from passing for the order of the list.
      // Every third product is archived, which leaves 800 active.
      for (let n = 1200; n > 0; n--) add(`A${n}`, { active: n % 3 > 0 });
    });
    // In parts of 500, the 800 active products need two and all 1200 need three.
    for (const [includeArchived, parts] of [
      [false, 2],
      [true, 3],
    ] as const) {
      const read = [...listProductsInParts(shop.db, shop.tenantId, { includeArchived })];
      expect(read).toHaveLength(parts);
      expect(read.flat()).toEqual(listProducts(shop.db, shop.tenantId, { includeArchived }));
    }
  });
});
