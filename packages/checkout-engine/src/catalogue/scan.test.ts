/*
 * Checks how a scanned code turns into a product, with a quantity when it is a label from a scale,
 * and which label profiles are accepted. A shop opened anew before each test keeps products and
 * profiles from carrying over. The helpers hold valid defaults and take the deviations, so a test
 * shows just what matters to it. Products and profiles go in through the engine and have to be
 * there before the scan, since a code that matches no product and no active profile gives null.
 */
import { ean13CheckDigit } from '@kavru/domain/check-digits';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { BarcodeProfileError, type SetBarcodeProfile } from './barcode-profiles.ts';
import { findCodeConflict, type ProductValues } from './product-writes.ts';
import { priceCheckDigit } from './scale-labels.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/**
 * The SKU doubles as product id and French name, which is why a refusal can read "product A (A)".
 * Fields in `more` are spread last and win over the defaults.
 */
const add = (sku: string, more: Partial<ProductValues> = {}) =>
  shop.engine.upsertProduct({
    productId: sku,
    tenantId: shop.tenantId,
    sku,
    barcode: null,
    nameFr: sku,
    nameAr: null,
    unit: 'kg',
    unitPrice: '25.00',
    taxCategoryId: 'tax',
    active: true,
    cartonSize: null,
    reorderThreshold: null,
    costBasis: null,
    ...more,
  });
type Profile = SetBarcodeProfile['profile'];
/**
 * Positions count from 0: prefix at 0 to 1, item code at 2 to 6, price check digit at 7, price at
 * 8 to 11, and the EAN-13 check digit at 12. In 2100042312500 that gives item 00042, check digit 3
 * and 1250, read as 12.50.
 */
const PRICE: Profile = {
  name: 'Prix',
  prefix: '21',
  itemStart: 2,
  itemLength: 5,
  valueKind: 'price',
  valueStart: 8,
  valueLength: 4,
  valueDecimals: 2,
  priceCheckDigit: true,
  active: true,
};
/**
 * The value has five digits and starts at 7, where the price profile keeps its check digit, so
 * that digit must be switched off here. In 2200042012506 the value 01250 with three decimals is
 * 1.250 kg.
 */
const WEIGHT: Profile = {
  ...PRICE,
  name: 'Poids',
  prefix: '22',
  valueKind: 'weight',
  valueStart: 7,
  valueLength: 5,
  valueDecimals: 3,
  priceCheckDigit: false,
};
const setProfile = (profile: Profile) => shop.engine.setBarcodeProfile({ ...shop.owner, profile });
const scan = (code: string) => shop.engine.resolveScan(shop.tenantId, code);
/**
 * A code that stands for nothing gives undefined, while a refusal still throws.
 */
const scannedSku = (code: string) => scan(code)?.product.sku;
const ean = (first12: string) => `${first12}${ean13CheckDigit(first12)}`;

describe('a scanned code', () => {
  // Code 611 is both the barcode of A and the SKU of another product, and the barcode wins. SKU
  // case is folded for A to Z alone: "THé" finds "thé", but "THÉ" does not. Where b-1 and B-1 both
  // exist, the exact spelling ranks first. The archived "thé" is still found, because a direct
  // match does not look at `active`; a label does.
  it('finds the product by its barcodes, then by its SKU', () => {
    add('611', { barcode: '700' });
    add('A', { barcode: '611', extraBarcodes: ['612'] });
    add('thé', { active: false });
    add('b-1');
    add('B-1');
    expect(['611', ' 612 ', 'a', '700', 'THé', 'b-1', 'B-1', 'THÉ', '  '].map(scannedSku)).toEqual([
      'A',
      'A',
      'A',
      '611',
      'thé',
      'b-1',
      'B-1',
      undefined,
      undefined,
    ]);
  });

  it('finds a barcode that an earlier version stored with blanks, and lets no other product have it', () => {
    add('A', { barcode: '\t611 ' });
    expect([scannedSku('611'), scan('611')?.product.barcode]).toEqual(['A', '611']);
    const codes = { barcodes: ['611'] };
    // The question is asked on behalf of product B, so A counts as another product. The code has
    // to match although A was given it with a tab and a blank around it.
    expect(findCodeConflict(shop.db, shop.tenantId, 'B', codes)).toEqual({
      code: '611',
      productId: 'A',
      sku: 'A',
    });
  });

  it('is refused when this outlet does not sell the product', () => {
    add('A');
    // The override takes the product off sale for this outlet alone. The look-up still finds it,
    // and the listing check then throws instead of giving null, so the till can say why.
    shop.engine.applyOutletOverrides(shop.tenantId, shop.device.deviceId, [
      { productId: 'A', outletId: shop.device.outletId, version: 1, listed: false, unitPrice: null },
    ]);
    expect(() => scan('A')).toThrow('product A (A) is not listed at this outlet and cannot be sold here');
  });
});

describe('a label of the scale', () => {
  beforeEach(() => {
    setProfile(PRICE);
    setProfile(WEIGHT);
  });

  // The weight label carries its quantity directly. The price label says 12.50, which at the
  // default 25.00 per kg makes 0.500.
  it('gives the quantity, by its weight or by its price', () => {
    add('Olives', { scaleCode: '42' });
    expect(scan('2200042012506')).toMatchObject({
      kind: 'variable',
      product: { sku: 'Olives' },
      quantity: '1.250',
      labelPrice: null,
      valueKind: 'weight',
      profileName: 'Poids',
    });
    expect(scan('2100042312500')).toMatchObject({
      quantity: '0.500',
      labelPrice: '12.50',
      valueKind: 'price',
    });
  });

  // The label carries 00042. Without an exact match the shortest stored spelling wins, so 42 comes
  // before 0042; once 00042 exists it goes first, although it was added last and is the longest.
  it('finds the exact scale code before the one without zeros', () => {
    add('short', { scaleCode: '42' });
    add('longer', { scaleCode: '0042' });
    expect(scannedSku('2200042012506')).toBe('short');
    add('exact', { scaleCode: '00042' });
    expect(scannedSku('2200042012506')).toBe('exact');
  });

  it('is never sold when it was misread or fits no product', () => {
    add('Pain', { scaleCode: '42', unit: 'piece' });
    add('Figues', { scaleCode: '43', active: false });
    // Apart from the first row, the EAN-13 digit is right, so that the refusal comes from a later
    // check. The second row has 4 where the price 1250 needs the check digit 3. The zero weight
    // carries the item code of Pain, yet the message is about the weight: the value is checked
    // before the product is looked up.
    const refusals: [string, string][] = [
      ['2100042312501', 'invalid EAN-13 check digit in 2100042312501'],
      [ean('210004241250'), `invalid price/weight check digit in ${ean('210004241250')}`],
      [ean(`2100042${priceCheckDigit('0000')}0000`), 'zero price in'],
      [ean('220004200000'), 'zero weight in'],
      ['2200042012506', 'weight label for Pain, which is sold by piece, not kg'],
      [ean('220004301250'), 'product Figues is archived and cannot be sold'],
      [ean('220004401250'), 'no product has scale code 00044 (label'],
    ];
    for (const [code, message] of refusals) expect(() => scan(code)).toThrow(message);
    // Twelve digits are no complete EAN-13, so the code is not read as a label: null, not a
    // refusal. The same goes below for the prefix of an inactive profile.
    expect(scan('210004231250')).toBeNull();
    setProfile({ ...WEIGHT, prefix: '23', active: false });
    expect(scan(ean('230004201250'))).toBeNull();
    // A product's own barcode may begin like a label.
    add('Own', { barcode: '2100042312501' });
    // This very code was refused above for its check digit. As a product's own barcode it is found
    // before any reading as a label, so the digit no longer matters.
    expect(scannedSku('2100042312501')).toBe('Own');
  });

  // Prefixes 2 and 22 may be active together, as they are not equal, and both fit this code. Both
  // profiles read the same item and weight here, so the profile name is what tells them apart.
  it('is read with the longest prefix', () => {
    add('Olives', { scaleCode: '42' });
    setProfile({ ...WEIGHT, prefix: '2', name: 'Court' });
    expect(scan('2200042012506')).toMatchObject({ profileName: 'Poids' });
  });

  // With prefix 21 the label still has two decimals: 1200 is 12.00, which becomes 12 and buys
  // 0.012 at 1000 per kg, while 1250 would be 12.50 and is refused. Prefix 23 has no decimals, so
  // 1250 stays 1250 and gives 1.250.
  it('works in a currency without decimals', () => {
    shop.db.run(
      `INSERT INTO locale_setting (tenant_id, time_zone, currency, updated_at)
        VALUES (?, 'Africa/Dakar', 'XOF', '2026-01-01')`,
      shop.tenantId,
    );
    add('Olives', { scaleCode: '42', unitPrice: '1000.00' });
    const price = (digits: string) => ean(`2100042${priceCheckDigit(digits)}${digits}`);
    setProfile({ ...PRICE, prefix: '23', valueDecimals: 0 });
    expect(scan(price('1200'))).toMatchObject({ labelPrice: '12', quantity: '0.012' });
    expect(() => scan(price('1250'))).toThrow('more precision than scale 0');
    expect(scan(ean(`2300042${priceCheckDigit('1250')}1250`))).toMatchObject({ quantity: '1.250' });
  });
});

describe('a label profile', () => {
  // Each row changes the valid price profile just enough to break a rule. A value that starts at 9
  // with four digits would run through position 12; an item of seven digits covers 2 to 8 and
  // meets the value at 8.
  it.each<[Partial<Profile>, string]>([
    [{ prefix: '2134' }, 'prefix must be 1 to 3 digits'],
    [{ name: ' ' }, 'name required'],
    [{ itemStart: 2.5 }, 'positions must be non-negative integers'],
    [{ itemLength: 0 }, 'item and value fields must have at least one digit'],
    [{ prefix: '2', itemStart: 0 }, 'item field overlaps the prefix'],
    [{ valueStart: 9 }, 'fields must end before the EAN-13 check digit (position 12)'],
    [{ itemLength: 7 }, 'item and value fields overlap'],
    [{ itemStart: 7, valueStart: 1, valueLength: 4 }, 'value field overlaps the prefix'],
    [{ valueDecimals: 5 }, 'more decimals than value digits'],
    [{ valueDecimals: 3 }, 'price values have at most 2 decimals'],
    [{ valueKind: 'weight', valueDecimals: 4 }, 'weight values have at most 3 decimals (grams)'],
    [{ valueStart: 7, valueLength: 5 }, 'the price check digit is only supported for 4-digit value fields'],
    [{ valueStart: 7 }, 'no room for the price check digit before the value field'],
  ])('with %j is refused', (wrong, message) => {
    // Given an error object, toThrow compares the whole message; a string would also match a part
    // of it.
    expect(() => setProfile({ ...PRICE, ...wrong })).toThrow(new BarcodeProfileError(message));
    expect(shop.engine.listBarcodeProfiles(shop.tenantId)).toEqual([]);
  });

  it('has its prefix for itself while it is active', () => {
    const first = setProfile({ ...PRICE, name: ' Balance ' });
    expect(first.name).toBe('Balance');
    const taken = 'prefix 21 is already used by profile "Balance"';
    expect(() => setProfile(PRICE)).toThrow(taken);
    const second = setProfile({ ...PRICE, active: false });
    // Inactive profiles may share a prefix, so the clash shows up on activation. The first profile
    // has to be switched off before the second can take over. Spreading a returned profile updates
    // that same profile, which is why two remain in the list.
    expect(() => setProfile({ ...second, active: true })).toThrow(taken);
    setProfile({ ...first, active: false });
    setProfile({ ...second, active: true });
    expect(shop.engine.listBarcodeProfiles(shop.tenantId)).toEqual([
      { ...first, active: false },
      { ...second, active: true },
    ]);
  });

  it('is not stored when its audit event cannot be', () => {
    // The trigger makes the audit insert fail. The profile must then be gone too, which holds only
    // if both are written in one transaction.
    shop.db.exec(
      `CREATE TRIGGER no_audit BEFORE INSERT ON audit_event BEGIN SELECT RAISE(ABORT, 'no room'); END`,
    );
    expect(() => setProfile(PRICE)).toThrow('no room');
    expect(shop.engine.listBarcodeProfiles(shop.tenantId)).toEqual([]);
  });
});
