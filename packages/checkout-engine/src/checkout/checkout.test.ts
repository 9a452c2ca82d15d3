import { of } from '@kavru/tests/support/catalogue';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { everyRow, insertRow } from '@kavru/tests/support/rows';
import { cash, openSellingShop, type SellingShop } from '@kavru/tests/support/selling-shop';
import type { TestStaff } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { SaleRequest } from '../basket/requests.ts';
import { CafePackDisabledError } from '../cafe/pack-switch.ts';
import { CustomerGroupPricingError } from '../customers/price-groups.ts';
import { TenantIsolationError } from '../errors.ts';
import { CafeOrderNotFoundError } from '../order-book/order-errors.ts';
import { DraftClosedError, DraftNotFoundError } from '../sales/errors.ts';
import { getDraft } from '../sales/parked-baskets.ts';
import { TipsDisabledError } from '../sales/tips.ts';
import { NoOpenShiftError } from '../shifts/errors.ts';
import { SessionInvalidError } from '../staff/errors.ts';

let shop: SellingShop;
beforeEach(() => {
  shop = openSellingShop({ tea: '10.00', cake: '25.00' });
});

const tea = [of('tea', '1')];
const closeShift = () => shop.engine.closeShift({ ...shop.owner, scope: shop.device, countedCash: '0' });

describe('a checkout that is sent again', () => {
  it('gets the first sale, whatever it now says and whether or not the till still sells', () => {
    const request = shop.saleRequest(tea, [cash('10')]);
    const sale = shop.engine.checkout(request);
    closeShift();
    const before = everyRow(shop.db);
    const changed = { ...request, lines: [of('cake', '4')], tenders: [], draftId: 'unknown' };
    expect(shop.engine.checkout(changed)).toEqual(sale);
    expect(everyRow(shop.db)).toEqual(before);
    expect(() => shop.sell(tea, [cash('10')])).toThrow(NoOpenShiftError);
  });

  it('is refused from a cloned till or an ended session, as the first one would have been', () => {
    const request = shop.saleRequest(tea, [cash('10')]);
    shop.engine.checkout(request);
    expect(() => shop.engine.checkout({ ...request, deviceEpoch: 'clone' })).toThrow(TenantIsolationError);
    shop.db.run('UPDATE staff_session SET revoked_at = created_at');
    expect(() => shop.engine.checkout(request)).toThrow(SessionInvalidError);
  });
});

describe('a parked basket', () => {
  const park = () => shop.engine.parkBasket({ ...shop.owner, lines: tea });

  it('is closed by its sale, once', () => {
    const { draftId } = park();
    const sale = shop.sell(tea, [cash('10')], { draftId });
    expect(getDraft(shop.engine.db, shop.tenantId, shop.device.deviceId, draftId)).toMatchObject({
      status: 'converted',
      convertedSaleId: sale.saleId,
    });
    expect(() => shop.sell(tea, [cash('10')], { draftId })).toThrow(DraftClosedError);
    expect(() => shop.sell(tea, [cash('10')], { draftId: 'x' })).toThrow(DraftNotFoundError);
  });

  it('stays when its sale fails', () => {
    const { draftId } = park();
    const before = everyRow(shop.db);
    expect(() => shop.sell(tea, [cash('9')], { draftId })).toThrow('do not cover');
    expect(everyRow(shop.db)).toEqual(before);
  });
});

it('takes no tip in a shop that takes none', () => {
  shop.engine.setTipSetting({ ...shop.owner, enabled: false });
  const tip = { amount: '1', method: 'cash' } as const;
  expect(() => shop.sell(tea, [cash('11')], { tip })).toThrow(TipsDisabledError);
});

it.each<[string, Partial<SaleRequest>, new (...args: never[]) => Error]>([
  ['made and paid at once', { cafeOrder: { mode: 'emporter', requestId: 'r' } }, CafePackDisabledError],
  ['sent before', { cafeOrderId: 'order', cafeOrderRevision: 1, lines: [] }, CafeOrderNotFoundError],
  ['paid before', { cafeAddition: { orderId: 'order', baseRevision: 1 } }, CafePackDisabledError],
])('a till that is no café takes no order %s', (_when, order, refusal) => {
  const before = everyRow(shop.db);
  expect(() => shop.sell(tea, [cash('10')], order)).toThrow(refusal);
  expect(() => shop.sell(tea, [cash('10')], { ...order, priceCustomerId: 'awa' })).toThrow(
    CustomerGroupPricingError,
  );
  expect(everyRow(shop.db)).toEqual(before);
});

it('says beforehand who can take the payment of what another till gave on the house', () => {
  const restaurant = openRestaurant();
  const { engine, db, tenantId, seat, on, item, current, cashier } = restaurant;
  const cafeOrderId = seat([of('salad', '1'), of('coffee', '1')]);
  engine.compCheckLine({ ...on(cafeOrderId), ...item(cafeOrderId, 'coffee'), reason: 'Attente' });
  const quote = () => engine.quoteCafeOrder(tenantId, cafeOrderId);
  expect(quote()).not.toHaveProperty('needsDiscountRight');

  // As after taking back a drink that was on another till's check: the gift was still given here.
  db.run("UPDATE cafe_order SET taken_over_at = '2026-01-15T11:00:00.000Z'");
  expect(quote()).not.toHaveProperty('needsDiscountRight');

  // The log of the till that gave it stays there.
  db.run("DELETE FROM audit_event WHERE action = 'restaurant.line_comped'");
  expect(quote()).toMatchObject({ total: '35.00', needsDiscountRight: true });
  const payment = { cafeOrderId, cafeOrderRevision: current(cafeOrderId).revision };
  const payAs = (staff: TestStaff) => restaurant.sell([], [cash('35')], { ...payment, ...staff });
  expect(() => payAs(cashier)).toThrow('requires permission sale.discount');
  expect(payAs(restaurant.owner).total).toBe('35.00');
});

describe("the tax authority's answer", () => {
  const at = '2026-01-16T09:30:00Z';
  const report = (id: string, result: object, type = 'sale') =>
    shop.engine.recordFiscalResult(
      shop.tenantId,
      shop.device.deviceId,
      { type, id },
      { state: 'issued', at, ...result },
    );

  it('replaces the one before on the sale, and the cloud hears of each', () => {
    const { saleId } = shop.sell(tea, [cash('10')]);
    report(saleId, { state: 'pending' });
    report(saleId, { reference: 'x'.repeat(200) });
    const { fiscal } = shop.engine.getSaleById(shop.tenantId, saleId)!;
    expect(fiscal).toEqual({ state: 'issued', at, reference: 'x'.repeat(200) });
    const events = shop.engine.listPendingOutbox().slice(-2);
    expect(events.map(({ eventType, createdAt }) => [eventType, createdAt])).toEqual([
      ['fiscal.recorded', at],
      ['fiscal.recorded', at],
    ]);
    expect(events[1]?.payload).toEqual({ subject: { type: 'sale', id: saleId }, fiscal });
  });

  it('to nothing that this shop issued is refused', () => {
    const { saleId } = shop.sell(tea, [cash('10')]);
    insertRow(shop.db, 'sale', { sale_id: 'foreign', tenant_id: 'other shop' });
    const before = everyRow(shop.db);
    expect(() => report('foreign', {})).toThrow('sale foreign not found');
    expect(() => report(saleId, {}, 'invoice')).toThrow(`invoice ${saleId} not found`);
    expect(() => report(saleId, { at: '2026-01-16' })).toThrow('fiscal.at must be an ISO instant');
    expect(everyRow(shop.db)).toEqual(before);
  });
});
