/*
 * Feeds pages of claims and holds to the engine and reads back what counts against one sale line.
 * Claims pile up, once per return and line, while each page replaces the holds. The cursor is read
 * separately, to show that it moves only to a valid position and that a bad entry does not stop
 * it.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import { remoteReturnsForLine } from './return-claims.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/**
 * Two calls without a change give the same return and line, hence a duplicate.
 */
const claim = (change: Record<string, unknown> = {}) => ({
  returnId: 'return',
  originalLineId: 'line',
  originalSaleId: 'sale',
  deviceId: 'till',
  quantity: '1.5',
  lineTotal: '15.00',
  taxAmount: '2.50',
  ...change,
});
const hold = (quantity: unknown) => ({ originalSaleId: 'sale', originalLineId: 'line', quantity });
const receive = (page: { claims?: unknown[]; reservations?: unknown[]; cursor?: unknown }) =>
  shop.engine.applyReturnClaims(shop.tenantId, { claims: [], reservations: [], cursor: '0', ...page })
    .inserted;
const returned = () => remoteReturnsForLine(shop.db, 'line');
const cursor = () => shop.engine.multiTillState(shop.tenantId).claimsCursor;

it('what another till returned counts once and for good', () => {
  expect(receive({ claims: [claim()], cursor: '12' })).toBe(1);
  // The repeated claim meets its stored row and is skipped, so only 'second' is new. 'x' is no
  // feed position and leaves the cursor at '12'.
  expect(receive({ claims: [claim(), claim({ returnId: 'second', quantity: '1' })], cursor: 'x' })).toBe(1);
  expect(returned().claims).toEqual([
    { quantity: '1.5', line_total: '15.00', tax_amount: '2.50' },
    { quantity: '1', line_total: '15.00', tax_amount: '2.50' },
  ]);
  expect(cursor()).toBe('12');
});

it('what another till is about to return is held until the next page', () => {
  // Only the first two are well formed: 1 + 0.25 gives 1.250, with three decimals.
  receive({ reservations: [hold('1'), hold('0.25'), hold('-1'), hold(2), null, { quantity: '1' }] });
  expect(returned().heldQty.toString()).toBe('1.250');
  receive({});
  expect(returned().heldQty.toString()).toBe('0.000');
});

it('a return of this till does not count twice when the cloud sends it back', () => {
  insertRow(shop.db, 'sale', { sale_id: 'sale', tenant_id: shop.tenantId });
  // Shares its id with the claim below, which is what makes the insert skip it.
  insertRow(shop.db, 'return', { return_id: 'return', original_sale_id: 'sale', tenant_id: shop.tenantId });
  expect(receive({ claims: [claim()] })).toBe(0);
  expect(returned().claims).toEqual([]);
});

it.each([null, { deviceId: undefined }, { quantity: '1.2345' }, { lineTotal: 15 }, { taxAmount: '' }])(
  'a claim with %o does not hold up the others',
  (change) => {
    // A null case stays null, to try an entry that is no object; the others spoil one field of a
    // good claim.
    const malformed = change && claim(change);
    expect(receive({ claims: [malformed, claim({ returnId: 'good' })], cursor: '3' })).toBe(1);
    expect(cursor()).toBe('3');
  },
);
