/*
 * Exercises productions and formulas through the engine of a test café. `openKitchen` gives each
 * test its own shop with a syrup formula, and the tests then check booking, expiry, nesting and
 * stale formulas.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { afterEach, expect, test, vi } from 'vitest';
import { openRecipeCafe } from '../../../../../tests/support/recipe-cafe.ts';
import { refusalOf } from '../../../../../tests/support/refusals.ts';

// Runs after a failed test too, so a faked date cannot leak into the next one.
afterEach(() => vi.useRealTimers());

/**
 * One batch gives 2.5 of syrup from 1 of sugar and 0.5 of milk and keeps three days. `produce`
 * draws a new request id unless one is passed, so repeats must name theirs.
 */
function openKitchen() {
  const shop = openRecipeCafe();
  shop.saveFormula('syrup', '2.5', { sugar: '1', milk: '0.5' }, 3);
  const produce = (batches: string, produced: string, requestId = newId()) =>
    shop.engine.postProduction({ ...shop.atTill, requestId, productId: 'syrup', batches, produced });
  return {
    ...shop,
    produce,
    syrup: () => shop.engine.getPreparation(shop.tenantId, shop.outletId, 'syrup')!,
  };
}

test('a batch is booked once, and its real cost takes over from the estimate', () => {
  const { produce, syrup, stock } = openKitchen();
  expect(syrup()).toMatchObject({ batchCost: '10.0000', cost: { cost: '4.0000', source: 'estimate' } });
  expect(refusalOf(() => produce('0.75', '1')).reason).toBe('batches');
  expect(() => produce('1.5', '7.501')).toThrow('at most twice the expected 3.750');
  const batch = produce('1.500', '1', 'p');
  expect(batch).toMatchObject({ number: 'PR-000001', batches: '1.5', ecart: '2.750', ecartPercent: '73.3' });
  expect(produce('1.500', '1', 'p')).toEqual(batch);
  expect(refusalOf(() => produce('1.500', '2', 'p')).kind).toBe('ProductionRequestConflictError');
  // Still the second number: the repeat and the refusals before it used none up.
  expect(produce('20', '49')).toMatchObject({ number: 'PR-000002', batches: '20' });
  // Sugar lost 1.5 + 20 = 21.5, and 1 + 49 = 50 of syrup came in. The batches cost 21.5 × 10 =
  // 215, and 215 / 50 gives the average of 4.3.
  expect(stock('sugar', 'syrup')).toEqual(['-16.500', '50.000']);
  expect(syrup().cost).toEqual({ cost: '4.3000', source: 'average' });
});

test('what is on hand comes from the newest batches, and is good on the day of its date', () => {
  const { engine, atTill, produce, syrup } = openKitchen();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-30T11:00Z') });
  produce('1', '4');
  vi.setSystemTime('2027-01-02T11:00Z');
  produce('1', '3');
  // Of the 5 counted, 3 belong to the batch of 2 January and 2 to the older one, which expires
  // first.
  engine.postIngredientCount({ ...atTill, requestId: 'c', lines: [{ productId: 'syrup', counted: '5' }] });
  expect(syrup().expiry).toEqual({ expiresOn: '2027-01-02', expired: false, expiredQuantity: '0.000' });
  vi.setSystemTime('2027-01-03T11:00Z');
  expect(syrup().expiry).toMatchObject({ expired: true, expiredQuantity: '2.000' });
  // The two batches made only 7, so one of the 8 comes from no batch and no date can be given.
  engine.postIngredientCount({ ...atTill, requestId: 'd', lines: [{ productId: 'syrup', counted: '8' }] });
  expect(syrup().expiry).toBeNull();
});

test('formulas close no circle and nest three deep at most, whichever of them is saved', () => {
  const { addIngredient, saveFormula } = openKitchen();
  addIngredient('cream', 'kg');
  addIngredient('filling', 'kg');
  saveFormula('cream', '1', { syrup: '1' });
  expect(saveFormula('filling', '1', { cream: '2' }).cost).toEqual({ cost: '8.0000', source: 'estimate' });
  // Filling already leads to sugar through cream and syrup.
  expect(() => saveFormula('sugar', '1', { filling: '1' })).toThrow('(cycle) {"productId":"sugar"}');
  // No cycle, but sugar becomes a level of its own and filling reaches 4.
  expect(() => saveFormula('sugar', '1', { beans: '1' })).toThrow('(depth) {"productId":"filling","max":3}');
});

test('a formula whose component changed its unit is not made, and goes with its ingredient', () => {
  const { engine, db, owner, tenantId, outletId, produce, syrup } = openKitchen();
  db.run("UPDATE product SET unit = 'piece' WHERE product_id = 'sugar'");
  expect(refusalOf(() => produce('1', '1')).reason).toBe('stale');
  expect(engine.listPreparations(tenantId, outletId, { costs: false })).toEqual([]);
  engine.setIngredient({ ...owner, productId: 'syrup', ingredient: false });
  expect(syrup()).toMatchObject({ active: false, version: 2 });
});
