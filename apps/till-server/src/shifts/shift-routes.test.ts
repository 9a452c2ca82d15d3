/*
 * Follows the cash drawer through its routes: opening, cash movements, tips and the closing count,
 * with the refusals in between. Each test opens a shop of its own, so no shift, movement or order
 * reaches the next one. That shop comes with a shift already open, which the tests after the first
 * rely on.
 */
import type { Shift } from '@kavru/checkout-engine/shifts/shift-record';
import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { shiftRoutes } from './shift-routes.ts';

async function openShop() {
  const shop = openSellingShop({ savon: '25' });
  return { ...shop, till: await openTill(shop, [shiftRoutes]) };
}

test('the drawer opens, takes cash and is counted', async () => {
  const { till, owner } = await openShop();
  const ask = async (route: string, body?: object) => (await till.call(owner, route, body)).body;
  const close = (countedCash: string) => ask('POST /api/shift/close', { countedCash });
  // Closes the shift that the shop starts with, since the test needs a drawer without one.
  await close('0');
  expect(await ask('GET /api/shift')).toEqual({ shift: null });

  const { shift }: { shift: Shift } = await ask('POST /api/shift/open', { openingFloat: 100 });
  expect(shift).toMatchObject({ status: 'open', openingFloat: '100.00' });
  expect(await ask('GET /api/shift')).toEqual({ shift });
  // An empty `accountId` is accepted like none. As no `movementId` is sent, the answer is a bare
  // `ok`.
  const movement = { kind: 'paid_in', amount: '20', note: 'monnaie', accountId: '' };
  expect(await ask('POST /api/shift/cash', movement)).toEqual({ ok: true });
  // The float of 100 and the 20 paid in make 120.00 expected; 119 counted is 1.00 short.
  expect(await close('119')).toEqual({
    shift: expect.objectContaining({ status: 'closed', expectedCash: '120.00', variance: '-1.00' }),
  });
});

test('a cash movement that is sent again is booked once, and answered as it was booked', async () => {
  const { till, owner, db } = await openShop();
  const first = { kind: 'paid_in', amount: '20', note: 'monnaie', movementId: crypto.randomUUID() };
  const send = (change = {}) => till.call(owner, 'POST /api/shift/cash', { ...first, ...change });
  const { body } = await send();
  expect(body).toMatchObject({ ok: true, movement: { amount: '20.00', note: 'monnaie' } });
  // The id decides, not the amount: 200 under the same id returns the booking of 20.00 and changes
  // nothing. Another kind under that id is refused.
  expect((await send({ amount: '200' })).body).toEqual(body);
  expect((await send({ kind: 'paid_out' })).status).toBe(422);
  await till.call(owner, 'POST /api/shift/close', { countedCash: '20' });
  // The repeat is still answered after the shift was closed, when a new movement would have no
  // open shift to go to.
  expect((await send()).body).toEqual(body);
  // The float is a row of the same table and is left out of the comparison.
  expect(db.all("SELECT amount FROM cash_movement WHERE kind <> 'opening_float'")).toEqual([
    { amount: '20.00' },
  ]);
});

test('who counts the drawer does not see the tips in it before', async () => {
  const { till, owner, cashier, sell } = await openShop();
  // The soap costs 25 and the tip is 5, so the 30 in cash covers both and is what lies in the
  // drawer.
  sell([of('savon', '1')], [cash('30')], { tip: { amount: '5', method: 'cash' } });
  const tips = expect.objectContaining({ cash: '5.00' });
  expect((await till.call(cashier, 'GET /api/shift')).body).not.toHaveProperty('tips');
  expect((await till.call(owner, 'GET /api/shift')).body).toMatchObject({ tips });
  const closed = await till.call(owner, 'POST /api/shift/close', { countedCash: '30' });
  expect(closed.body).toMatchObject({ shift: { cashTips: '5.00' }, tips });
});

// An unknown kind or a missing note is stopped by the field readers with 400. The ids `x` and
// `caisse` pass them as text and are refused with 422.
test.each([
  [{ kind: 'paid_in', amount: '5', note: 'pain', movementId: 'x' }, 422, 'invalid_value'],
  [{ kind: 'gift' }, 400, 'bad_field'],
  [{ kind: 'paid_in', amount: '5' }, 400, 'missing_field'],
  [{ kind: 'paid_out', amount: '5', note: 'pain', accountId: 'caisse' }, 422, 'invalid_value'],
])('the cash movement %o is refused', async (movement, status, error) => {
  const { till, owner } = await openShop();
  expect(await till.call(owner, 'POST /api/shift/cash', movement)).toMatchObject({ status, body: { error } });
});

test('orders that still have to be paid are overlooked only by somebody who says so', async () => {
  const { till, owner, db, tenantId, device } = await openShop();
  const { registerId } = device;
  const order = { tenant_id: tenantId, register_id: registerId, order_number: 7, status: 'open' };
  insertRow(db, 'cafe_order', { ...order, mode: 'emporter', payment: 'pickup' });
  const close = (acknowledgeOpenOrders: unknown) =>
    till.call(owner, 'POST /api/shift/close', { countedCash: '0', acknowledgeOpenOrders });
  // The text `'true'` does not count as consent, only the boolean does. The refusal names the
  // orders, so that the caller knows what is being overlooked.
  expect(await close('true')).toMatchObject({
    status: 409,
    body: { error: 'cafe_open_orders', count: 1, numbers: [7] },
  });
  expect(await close(true)).toMatchObject({ status: 200 });
});
