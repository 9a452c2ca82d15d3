import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { addProduct } from '@kavru/tests/support/catalogue';
import { refusalOf } from '@kavru/tests/support/refusals';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';
import { ProductNotFoundError } from '../catalogue/errors.ts';
import { PermissionDeniedError } from '../errors.ts';
import { CafeMenuCloudManagedError } from './menu-lock.ts';

it('changes only the settings that are given', () => {
  const { engine, owner, sizes, extras } = openBreakfastCafe();
  const save = (change: object) =>
    engine.saveCafeProductSettings({ ...owner, productId: 'coffee', ...change });
  save({ allergensFr: ' lait ', allergensAr: 'حليب', station: 'bar' });
  expect(save({ allergensFr: ' ', groupIds: [extras.groupId, sizes.groupId] })).toEqual({
    productId: 'coffee',
    allergensFr: null,
    allergensAr: 'حليب',
    station: 'bar',
    groupIds: [extras.groupId, sizes.groupId],
    soldOut: false,
  });
  expect(save({ station: null, groupIds: [] })).toMatchObject({ station: null, groupIds: [] });

  expect(() => save({ allergensFr: 'x'.repeat(301) })).toThrow(
    'allergens (fr) must be at most 300 characters',
  );
  expect(() => save({ station: 'grill' })).toThrow('unknown station "grill" (expected cuisine, bar, none)');
  expect(() => save({ groupIds: [sizes.groupId, sizes.groupId] })).toThrow('a group is linked twice');
  expect(() => save({ productId: 'nobody' })).toThrow(ProductNotFoundError);
});

it('lets a product keep an inactive group, but gives that group no new product', () => {
  const { engine, owner, sizes } = openBreakfastCafe();
  engine.saveModifierGroup({ ...owner, group: { ...sizes, active: false } });
  const link = (productId: string) =>
    engine.saveCafeProductSettings({ ...owner, productId, groupIds: [sizes.groupId] });
  expect(link('coffee').groupIds).toEqual([sizes.groupId]);
  expect(refusalOf(() => link('juice'))).toMatchObject({ reason: 'unknown_group' });
});

it("sends a product to its own station, else to its category's, else to the default", () => {
  const shop = openBreakfastCafe();
  const { engine, db, owner, tenantId } = shop;
  insertRow(db, 'category', { category_id: 'drinks', tenant_id: tenantId });
  addProduct(shop, 'water', { unitPrice: '6', category_id: 'drinks' });
  const route = (station: string | null, categoryId = 'drinks') =>
    engine.setCafeCategoryStation({ ...owner, categoryId, station });
  const station = () => engine.resolveCafeStation(tenantId, 'water', 'cuisine');

  route('bar');
  expect(station()).toBe('bar');
  route(null);
  expect(station()).toBe('cuisine');
  route('bar');
  engine.saveCafeProductSettings({ ...owner, productId: 'water', station: 'none' });
  expect(station()).toBe('none');

  expect(() => route('bar', 'nobody')).toThrow('unknown category nobody');
  expect(() => engine.resolveCafeStation(tenantId, 'water', 'receipt')).toThrow('unknown default station');
});

it('locks a menu of the back office, except for what has run out today', () => {
  const { engine, db, owner, cashier, tenantId, sizes, breakfast } = openBreakfastCafe();
  insertRow(db, 'cafe_cloud_menu', { tenant_id: tenantId, source: 'cloud', applied_version: 7 });
  for (const [who, refusal] of [
    [owner, CafeMenuCloudManagedError],
    [cashier, PermissionDeniedError],
  ] as const) {
    expect(() => engine.saveModifierGroup({ ...who, group: sizes })).toThrow(refusal);
    expect(() => engine.saveCombo({ ...who, combo: breakfast })).toThrow(refusal);
    expect(() => engine.saveCafeProductSettings({ ...who, productId: 'cake' })).toThrow(refusal);
    expect(() => engine.setCafeCategoryStation({ ...who, categoryId: 'x', station: null })).toThrow(refusal);
  }

  const mark = (businessDate: string, soldOut = true) =>
    engine.setProductSoldOut({ ...cashier, productId: 'cake', soldOut, businessDate });
  const soldOutOn = (businessDate: string) => engine.isProductSoldOut(tenantId, 'cake', businessDate);
  mark('2026-01-15');
  expect([soldOutOn('2026-01-15'), soldOutOn('2026-01-16')]).toEqual([true, false]);
  mark('2026-01-15', false);
  expect(engine.getCafeProductSettings(tenantId, 'cake', '2026-01-15').soldOut).toBe(false);
  expect(() => mark('2025-02-30')).toThrow('invalid business date "2025-02-30"');
});
