/*
 * Exercises the product editor through the engine of a real test shop, then reads the outcome back
 * through `getProduct`, the audit list or plain SQL. Each test starts from a fresh shop that has
 * one tax category, since a save without a known category is refused. `save` sends the smallest
 * valid edit plus overrides, so a field missing from a call is truly left out of the request.
 * Repeated calls with the same SKU change one product, which lets a test follow it through several
 * edits.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { SetProduct } from './product-editor.ts';
import { findProductIdBySku } from './product-record.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  // `save` asks for this category as 'tva 20 %', so every successful save also depends on the name
  // lookup ignoring case.
  shop.engine.setTaxCategory({
    ...shop.owner,
    name: 'TVA 20 %',
    ratePercent: '20',
    inclusive: true,
    effectiveFrom: '2026-01-01',
  });
});

const save = (more: Partial<SetProduct> = {}) =>
  shop.engine.setProduct({
    ...shop.owner,
    sku: 'THE-1',
    nameFr: 'Thé vert',
    unit: 'piece',
    unitPrice: '12.50',
    taxCategoryName: 'tva 20 %',
    ...more,
  });
const read = (sku = 'THE-1') =>
  shop.engine.getProduct(findProductIdBySku(shop.engine.db, shop.tenantId, sku)!, shop.tenantId);
/**
 * There is no WHERE clause, so this is only meaningful while the shop holds a single product.
 */
const flags = () =>
  shop.db.get(
    'SELECT catalogue_rev AS rev, catalogue_synced_rev AS synced, serial_settings_local AS serials FROM product',
  );

describe('the product editor', () => {
  it('clears base data that is left out and keeps the rest', () => {
    // Padding, blanks and a repeated code are sent on purpose: ' b ', '', 'a', 'b' must come back
    // as a and b.
    save({
      nameAr: 'شاي',
      barcode: ' 611 ',
      costBasis: ' 8.1234 ',
      cartonSize: 12,
      reorderThreshold: '2.5',
      active: false,
      categoryName: ' Thés ',
      extraBarcodes: [' b ', '', 'a', 'b'],
      scaleCode: ' 0042 ',
      brand: '  Sultan   du Sud ',
      unitLabel: 'Boîte',
    });
    const kept = {
      categoryName: 'Thés',
      extraBarcodes: ['a', 'b'],
      scaleCode: '0042',
      brand: 'Sultan du Sud',
      unitLabel: 'Boîte',
    };
    expect(read()).toMatchObject({
      ...kept,
      barcode: '611',
      costBasis: '8.1234',
      cartonSize: 12,
      active: false,
    });
    // Leaves out both groups of optional fields at once: the base data turns null and `active`
    // returns to true, while everything in `kept` survives.
    save();
    expect(read()).toMatchObject({
      ...kept,
      nameAr: null,
      barcode: null,
      costBasis: null,
      cartonSize: null,
      reorderThreshold: null,
      active: true,
    });
    // Extras go away only when an empty value is sent explicitly, be it '', blanks, an empty list
    // or null.
    save({ categoryName: '', extraBarcodes: [], scaleCode: '  ', brand: null });
    expect(read()).toMatchObject({ categoryName: null, extraBarcodes: [], scaleCode: null });
    expect(read()).not.toHaveProperty('brand');
    // Three saves give revision 3. The serial mark stays 0 because none of them mentioned serial
    // settings.
    expect(flags()).toEqual({ rev: 3, synced: 0, serials: 0 });
  });

  it('makes another product of another SKU', () => {
    const first = save();
    // SKUs are compared with their case, so 'the-1' does not find THE-1.
    expect(save({ sku: 'the-1' }).productId).not.toBe(first.productId);
    expect(save().productId).toBe(first.productId);
  });

  // Each of these would refuse every basket that holds the product, or falsify reports.
  it.each<[Partial<SetProduct>, string]>([
    [{ unitPrice: '12,50' }, 'unitPrice is not a valid exact decimal: "12,50"'],
    [{ unitPrice: '12.505' }, 'unitPrice is not a valid exact decimal: "12.505"'],
    [{ unitPrice: '-1' }, 'unitPrice cannot be negative: -1'],
    [{ unitPrice: '6111234500026' }, 'unitPrice is too large: 6111234500026'],
    [{ cartonSize: 0 }, 'cartonSize must be a positive integer: "0"'],
    [{ cartonSize: 2.5 }, 'cartonSize must be a positive integer: "2.5"'],
    [{ cartonSize: Number.NaN }, 'cartonSize must be a positive integer: "NaN"'],
    [{ reorderThreshold: '-2' }, 'reorderThreshold cannot be negative: -2'],
    [{ reorderThreshold: 'few' }, 'reorderThreshold is not a valid exact decimal: "few"'],
    [{ costBasis: '8 DH' }, 'costBasis is not a valid exact decimal: "8 DH"'],
    [{ unit: 'metre' as 'piece' }, 'unit must be piece|kg|litre, got "metre"'],
    [{ scaleCode: '4A' }, 'scale code must be 1 to 12 digits, got "4A"'],
    [{ brand: 'x'.repeat(61) }, 'a brand is at most 60 characters'],
    [{ unitLabel: 'x'.repeat(21) }, 'a unit name is at most 20 characters'],
  ])('refuses %j', (wrong, message) => {
    // An error object makes the whole message count, where a plain string would also match a part
    // of it.
    expect(() => save(wrong)).toThrow(new RangeError(message));
    // Archived products are included, so the empty list proves that nothing at all was written.
    expect(shop.engine.listProducts(shop.tenantId, { includeArchived: true })).toEqual([]);
  });

  it('asks for a known tax category and for the right to edit', () => {
    expect(() => save({ taxCategoryName: 'TVA 7 %' })).toThrow(
      "no tax category named 'TVA 7 %' for this tenant",
    );
    // Spread after the owner's fields, the cashier's replace them in the request.
    expect(() => save(shop.cashier)).toThrow('add or update a product');
  });
});

describe('codes', () => {
  it('never name two products', () => {
    save({ barcode: '111', extraBarcodes: ['222'], scaleCode: '42' });
    const other = { sku: 'CAFE' };
    // Codes clash across roles and after trimming: 222 is an extra barcode of THE-1 but is tried
    // as a main one, and ' 111' the other way round.
    for (const codes of [
      { barcode: '111' },
      { barcode: '222' },
      { extraBarcodes: ['333', ' 111'] },
      { scaleCode: '42 ' },
    ]) {
      expect(() => save({ ...other, ...codes })).toThrow(/^code .* already belongs to product THE-1$/);
    }
    // A barcode may look like a scale code or a SKU, and leading zeros make another scale code.
    save({ ...other, barcode: '42', extraBarcodes: ['THE-1'], scaleCode: '0042' });
  });

  it('stand once in a product, those it keeps included', () => {
    save({ barcode: '111', extraBarcodes: ['222'] });
    // The edit does not send the extra barcodes, yet the stored 222 still counts against the new
    // main barcode.
    expect(() => save({ barcode: '222' })).toThrow('code 222 already belongs to product (same product)');
    expect(read()).toMatchObject({ barcode: '111', extraBarcodes: ['222'] });
  });
});

describe('serial numbers', () => {
  // Writes the unit straight into the table, so the tests need no goods receipt to have one in
  // stock.
  const addUnit = (productId: string) =>
    insertRow(shop.db, 'product_serial', {
      tenant_id: shop.tenantId,
      product_id: productId,
      serial: '351204770021460',
      status: 'in_stock',
      outlet_id: shop.device.outletId,
    });

  it('follow the unit and the lots of the product', () => {
    const { productId } = save({ serialTracking: 'imei', warrantyMonths: 12 });
    expect(flags()).toMatchObject({ serials: 1 });
    // The edit says nothing of serial numbers, but the stored tracking still binds the product to
    // its unit.
    expect(() => save({ unit: 'kg' })).toThrow('only a product sold by the piece');
    addUnit(productId);
    // The same change of unit passes once tracking ends in the same edit. The 12 months of
    // warranty go with it, though they were not sent.
    save({ unit: 'kg', serialTracking: null });
    expect(read()).not.toHaveProperty('serialTracking');
    expect(read()).not.toHaveProperty('warrantyMonths');
    expect(shop.db.get('SELECT status FROM product_serial')).toEqual({ status: 'gone' });

    // Lot tracking is switched on directly in the table. The next save returns to 'piece', so the
    // unit rule cannot be what refuses it.
    shop.db.run('UPDATE product SET track_lots = 1');
    expect(() => save({ serialTracking: 'serial' })).toThrow(
      'this product is tracked by lot: turn lot tracking off before tracking it by serial number',
    );
  });

  it('settings that stay the same are no local change of them, and leave the units in stock', () => {
    const { productId } = save({ serialTracking: 'serial', warrantyMonths: 6 });
    addUnit(productId);
    // The first save raised the mark; lowering it lets the checks below show which later edit
    // raises it again.
    shop.db.run('UPDATE product SET serial_settings_local = 0');
    // Only the tracking is repeated here; the 6 months come from the stored product.
    expect(save({ serialTracking: 'serial' })).toMatchObject({ serialTracking: 'serial', warrantyMonths: 6 });
    save();
    expect(read()).toMatchObject({ serialTracking: 'serial', warrantyMonths: 6 });
    expect(shop.db.get('SELECT status FROM product_serial')).toEqual({ status: 'in_stock' });
    expect(flags()).toMatchObject({ serials: 0 });
    // A warranty sent alone keeps the stored tracking, and going from 6 to 12 months is enough to
    // raise the mark.
    save({ warrantyMonths: 12 });
    expect(flags()).toMatchObject({ serials: 1 });
  });
});

describe('the picture', () => {
  // These eleven bytes are enough for the inspection, which reports them as image/png.
  const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 1, 2, 3]);
  const lastDetail = () => shop.engine.listAuditEvents(shop.tenantId, { limit: 1 })[0]?.detail;

  it('is stored once under its hash, kept when left out, and removed by null', () => {
    const { imageHash, productId } = save({ image: PNG.toString('base64') });
    expect(lastDetail()).toEqual({ sku: 'THE-1', imageHash: { from: null, to: imageHash } });
    // A data URL and bare base64 of the same bytes give the same hash, so the audit entry that
    // follows names no picture change.
    expect(save({ image: `data:image/png;base64,${PNG.toString('base64')}` }).imageHash).toBe(imageHash);
    expect(lastDetail()).toEqual({ sku: 'THE-1' });
    save();
    expect(read().imageHash).toBe(imageHash);
    expect(shop.engine.getProductImage(shop.tenantId, productId)).toMatchObject({ contentType: 'image/png' });
    save({ image: null });
    expect(read().imageHash).toBeNull();
    expect(shop.engine.getProductImage(shop.tenantId, productId)).toBeNull();
    expect(() => save({ image: 'no picture' })).toThrow(expect.objectContaining({ code: 'image_invalid' }));
  });

  it('is shown once its bytes have arrived, and only under their own hash', () => {
    const { imageHash } = save({ image: PNG.toString('base64') });
    // Only the bytes go; the product row keeps its hash, as on a till that has not downloaded the
    // picture yet.
    shop.db.run('DELETE FROM product_image');
    expect(read().imageHash).toBeNull();
    // An edit in this state must not lose the hash, although the record now shows null; the list
    // of missing pictures proves that it is still there.
    save();
    expect(shop.engine.listMissingProductImages(shop.tenantId)).toEqual([imageHash]);
    // One extra byte still makes an acceptable picture, so the refusal comes from the hash
    // comparison alone.
    const wrong = Buffer.concat([PNG, Buffer.from([4])]);
    expect(() => shop.engine.storeProductImage(shop.tenantId, imageHash!, wrong)).toThrow(
      `image bytes do not match their hash ${imageHash}`,
    );
    expect(read().imageHash).toBeNull();
    shop.engine.storeProductImage(shop.tenantId, imageHash!, PNG);
    expect(read().imageHash).toBe(imageHash);
    expect(shop.engine.listMissingProductImages(shop.tenantId)).toEqual([]);
  });
});
