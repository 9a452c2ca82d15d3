import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { SetTaxCategory } from './tax-categories.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const set = (more: Partial<SetTaxCategory> = {}) =>
  shop.engine.setTaxCategory({
    ...shop.owner,
    name: 'TVA 20 %',
    ratePercent: '20',
    inclusive: true,
    effectiveFrom: '2026-01-01',
    ...more,
  });
const setRates = (taxCategoryId: string, rates: unknown) =>
  shop.engine.setTaxCategoryModeRates({ ...shop.owner, taxCategoryId, rates });
const stored = () => shop.engine.listTaxCategories(shop.tenantId);

describe('a VAT category', () => {
  it.each(['20.00', '020', '7', '0.0'])('takes the legal rate %s and keeps it as written', (ratePercent) => {
    set({ ratePercent });
    expect(stored()[0]?.ratePercent).toBe(ratePercent);
  });

  it.each(['20.', '.5', '-7', '1000', '15', '20.00000', ''])('never gets the rate "%s"', (ratePercent) => {
    expect(() => set({ ratePercent })).toThrow(new RangeError('a VAT rate of MA is one of 0, 7, 10, 14, 20'));
    expect(stored()).toEqual([]);
  });

  it('is changed by its name, whatever the case of A to Z', () => {
    const { taxCategoryId } = set({ name: 'Café TVA' });
    set({ name: 'café tva', ratePercent: '10' });
    expect(stored()).toMatchObject([{ taxCategoryId, name: 'café tva', ratePercent: '10' }]);
    set({ name: 'CAFÉ TVA' });
    expect(stored()).toHaveLength(2);
  });

  it('is not stored when its audit event cannot be', () => {
    shop.db.exec(
      `CREATE TRIGGER no_audit BEFORE INSERT ON audit_event BEGIN SELECT RAISE(ABORT, 'no room'); END`,
    );
    expect(() => set()).toThrow('no room');
    expect(stored()).toEqual([]);
  });

  it('is for whoever may set taxes', () => {
    expect(() => set(shop.cashier)).toThrow('add or update a tax category');
  });
});

describe('VAT rates by order mode', () => {
  it('are kept in the order of the modes and in their shortest form', () => {
    const { taxCategoryId } = set();
    setRates(taxCategoryId, { livraison: '100.0000', emporter: '5.50', sur_place: '10.0000' });
    set({ ratePercent: '14' });
    expect(JSON.stringify(stored()[0]?.rateByMode)).toBe(
      '{"sur_place":"10","emporter":"5.5","livraison":"100"}',
    );
    for (const none of [null, undefined, {}]) {
      setRates(taxCategoryId, { emporter: '7' });
      expect(setRates(taxCategoryId, none)).not.toHaveProperty('rateByMode');
    }
    const [cleared] = shop.engine.listAuditEvents(shop.tenantId, { limit: 1 });
    expect(cleared?.detail).toEqual({ name: 'TVA 20 %', rateByMode: null });
  });

  it.each([
    [{ emporter: '100.0001' }, 'rate'],
    [{ emporter: '5.12345' }, 'rate'],
    [{ emporter: 5 }, 'rate'],
    [{ drive: '5', sur_place: 'ten' }, 'rate'],
    [{ drive: '5', sur_place: '10' }, 'mode'],
    [['10'], 'mode'],
  ])('refuse %j', (rates, reason) => {
    const { taxCategoryId } = set();
    expect(() => setRates(taxCategoryId, rates)).toThrow(expect.objectContaining({ reason }));
    expect(stored()[0]).not.toHaveProperty('rateByMode');
  });

  it('never change what customers pay: they exclude a tax on top of the price', () => {
    const { taxCategoryId } = set();
    setRates(taxCategoryId, { emporter: '10' });
    const notInclusive = expect.objectContaining({ reason: 'not_inclusive' });
    expect(() => set({ inclusive: false })).toThrow(notInclusive);
    setRates(taxCategoryId, null);
    set({ inclusive: false });
    expect(() => setRates(taxCategoryId, { emporter: '10' })).toThrow(notInclusive);
  });
});
