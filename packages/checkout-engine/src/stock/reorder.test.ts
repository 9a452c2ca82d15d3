/*
 * Checks what the engine proposes to order and what it prints on shelf labels. Receipts are
 * written directly as movements with a chosen supplier and day, so that stock levels and the last
 * supplier can be set up exactly. The order tests cover the quantity first and then the grouping
 * by supplier, and the final test turns to prices for one unit of measure.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { writeMovementInTx } from './movements.ts';

function openShop() {
  const shop = openTestShop();
  const { tenantId, db } = shop;
  const place = { tenantId, outletId: shop.device.outletId };
  const receive = (
    productId: string,
    quantity: string,
    supplierId: string | null = null,
    at = '2026-01-05',
  ) =>
    writeMovementInTx(db, {
      ...place,
      productId,
      supplierId,
      reason: 'receipt',
      occurredAt: `${at}T10:00:00.000Z`,
      quantityDelta: Fixed.fromString(quantity, 3),
    });
  return { ...shop, place, receive };
}

test.each([
  ['3', '12.000', '9.000'],
  ['5', '12.000', '7.000'],
  ['5.001', '12.000', undefined],
  ['5', null, undefined],
  ['2', null, '3.000'],
  ['-2', null, '7.000'],
])('minimum 5, %s in stock and maximum %s: order %s', (onHand, stockMax, suggested) => {
  const shop = openShop();
  addProduct(shop, 'tea', { unitPrice: '1.00', stock_min: '5.000', stock_max: stockMax });
  shop.receive('tea', onHand);
  expect(shop.engine.reorderSuggestions(shop.place)[0]?.lines[0]?.suggested).toBe(suggested);
});

test('orders go to the preferred supplier, else to the last one, and come in the order of French names', () => {
  const shop = openShop();
  const { db, tenantId, engine, place, receive } = shop;
  for (const name of ['Zahra', 'Épices', 'Fès']) {
    insertRow(db, 'supplier', { supplier_id: name, tenant_id: tenantId, display_name: name });
  }
  const short = { unitPrice: '1.00', stock_min: '5.000' };
  addProduct(shop, 'preferred', { ...short, preferred_supplier_id: 'Fès' });
  addProduct(shop, 'last', short);
  addProduct(shop, 'unknown', short);
  addProduct(shop, 'made-here', short);
  // Below its minimum like the others, yet left out as an active preparation.
  insertRow(db, 'cafe_preparation', { product_id: 'made-here', tenant_id: tenantId, active: 1 });
  // The preferred supplier Fès wins although Zahra made the delivery.
  receive('preferred', '1', 'Zahra');
  receive('last', '1', 'Épices', '2026-01-06');
  // Written after the receipt from Épices but dated a day earlier, so the date decides and not the
  // order of writing. The receipt after it is the newest, but names no supplier and is passed
  // over.
  receive('last', '1', 'Zahra', '2026-01-05');
  receive('last', '1', null, '2026-01-07');
  const groups = engine.reorderSuggestions(place);
  // Épices comes before Fès because the accent does not push it behind the plain letters; the
  // group without a supplier closes the list.
  expect(groups.map((group) => [group.supplierName, ...group.lines.map((line) => line.productId)])).toEqual([
    ['Épices', 'last'],
    ['Fès', 'preferred'],
    [null, 'unknown'],
  ]);
});

// 10.00 / 0.75 is rounded to 13.33, and 1000 / 0.75 to 1333, as XOF has no decimals.
test.each([
  ['MAD', '10.00', '13.33'],
  ['XOF', '1000', '1333'],
])('in %s, a bottle of 0.75 L at %s costs %s a litre', (currency, unitPrice, referencePrice) => {
  const shop = openShop();
  const { engine, db, tenantId } = shop;
  insertRow(db, 'locale_setting', { tenant_id: tenantId, currency });
  addProduct(shop, 'oil', { unitPrice, content_qty: '0.750', content_unit: 'L' });
  addProduct(shop, 'olives', { unitPrice, unit: 'kg', variant_attrs: '{"Taille":"M","Couleur":"Rouge"}' });
  addProduct(shop, 'milk', { unitPrice, unit: 'litre' });
  // The labels follow the order asked for, not the order in which the products were added.
  expect(engine.labelData(tenantId, ['olives', 'oil', 'milk'])).toMatchObject([
    { productId: 'olives', referencePrice: unitPrice, referenceUnit: 'kg', variant: 'M / Rouge' },
    { productId: 'oil', referencePrice, referenceUnit: 'L', variant: null },
    { productId: 'milk', referencePrice: unitPrice, referenceUnit: 'L' },
  ]);
});
