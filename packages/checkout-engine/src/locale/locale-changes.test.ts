/*
 * Drives the locale methods through a test shop's engine and checks what they leave in the
 * settings, the audit trail and the outbox. Each test gets a newly opened shop, so neither
 * settings nor sales carry over. A sale row put straight into the database is enough to make the
 * till count as one with posted documents, which is what the refusals depend on.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import { PermissionDeniedError } from '../errors.ts';
import { CountryImmutableError, CurrencyImmutableError, InvalidTimeZoneError } from './errors.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const settings = () => shop.engine.getLocaleSettings(shop.tenantId);
/**
 * The owner acts unless another person is given, and the change is spread last.
 */
const set = (change: { timeZone?: string; currency?: string }, who = shop.owner) =>
  shop.engine.setLocaleSettings({ ...who, ...change });
const sell = () => insertRow(shop.db, 'sale', { tenant_id: shop.tenantId });

it('starts every shop in Morocco', () => {
  expect(settings()).toEqual({
    timeZone: 'Africa/Casablanca',
    currency: 'MAD',
    configured: false,
    tenantTimeZone: 'Africa/Casablanca',
    outletTimeZone: null,
    pendingTimeZone: null,
    country: 'MA',
    moneyScale: 2,
  });
  expect(shop.engine.getCountryPack(shop.tenantId).defaultVatRate).toBe('20');
});

it('reads amounts at the new scale as soon as the currency has changed', () => {
  // Read before the change, so that a remembered scale of 2 would show up in the next reading.
  expect(shop.engine.moneyScaleOf(shop.tenantId)).toBe(2);
  expect(set({ currency: 'xof' })).toEqual({ timeZone: 'Africa/Casablanca', currency: 'XOF' });
  expect(shop.engine.moneyScaleOf(shop.tenantId)).toBe(0);

  // A change that fails half-way leaves neither the currency nor a stale scale.
  shop.db.run(
    `CREATE TEMP TRIGGER broken BEFORE INSERT ON outbox BEGIN SELECT RAISE(ABORT, 'disk trouble'); END`,
  );
  // The outbox insert comes after the locale row is written, so this failure shows that the row is
  // rolled back with it.
  expect(() => set({ currency: 'MAD' })).toThrow('disk trouble');
  // Still the scale of XOF: the row says XOF again, and 0 is read from it.
  expect(shop.engine.moneyScaleOf(shop.tenantId)).toBe(0);
});

it('tells the cloud and the audit trail who changed what', () => {
  set({ timeZone: 'Africa/Dakar' });
  const locale = { timeZone: 'Africa/Dakar', currency: 'MAD' };
  expect(shop.engine.listAuditEvents(shop.tenantId)[0]).toMatchObject({
    action: 'settings.locale_changed',
    staffId: shop.owner.staffId,
    detail: { from: { timeZone: 'Africa/Casablanca', currency: 'MAD' }, to: locale },
  });
  const [event] = shop.engine.listPendingOutbox();
  // The payload's changedAt equals the event's own creation time because one instant is used for
  // both.
  expect(event).toMatchObject({
    eventType: 'tenant.locale_set',
    aggregateId: shop.tenantId,
    payload: { locale: { ...locale, staffId: shop.owner.staffId, changedAt: event!.createdAt } },
  });
});

it('never changes the currency of money that was already taken', () => {
  sell();
  expect(() => set({ currency: 'XOF' })).toThrow(
    new CurrencyImmutableError(
      'the currency is MAD and 1 document(s) were already posted in it; it cannot be changed',
    ),
  );
  // "mad" becomes MAD before it is compared, so it is no change of currency and the zone may still
  // move despite the sale.
  expect(set({ currency: 'mad', timeZone: 'Africa/Dakar' }).timeZone).toBe('Africa/Dakar');
});

it('refuses wrong values and people without the right', () => {
  // The currency is wrong as well, which pins the order: the right is checked before the values.
  expect(() => set({ currency: 'nonsense' }, shop.cashier)).toThrow(PermissionDeniedError);
  expect(() => set({ timeZone: 'Mars/Base' })).toThrow(
    new InvalidTimeZoneError('unknown IANA time zone "Mars/Base"'),
  );
  // The message quotes the code as it was typed, not in upper case.
  expect(() => set({ currency: 'dh' })).toThrow(
    new RangeError('currency must be an ISO 4217 code, got "dh"'),
  );
  // Every refusal came before the first write, so the tenant still has no locale row.
  expect(settings().configured).toBe(false);
});

it('takes the locale of a joined shop only on a till that has sold nothing', () => {
  const { engine, tenantId } = shop;
  // Lower case is refused here, whereas setLocaleSettings would turn it into XOF.
  expect(() => engine.applyJoinLocale(tenantId, 'Africa/Dakar', 'xof', 'SN')).toThrow(
    'invalid locale from the cloud',
  );
  expect(() => engine.applyJoinLocale(tenantId, 'Africa/Dakar', 'XOF', 'FR')).toThrow(
    'unknown country pack: "FR"',
  );
  engine.applyJoinLocale(tenantId, 'Africa/Dakar', 'XOF', 'SN');
  expect(settings()).toMatchObject({
    timeZone: 'Africa/Dakar',
    currency: 'XOF',
    country: 'SN',
    moneyScale: 0,
  });
  // A joined locale is marked as known to the cloud without an event being queued.
  expect(engine.countPendingOutbox()).toBe(0);

  sell();
  // Even the very same locale is refused after a sale; with the country unchanged, the currency
  // error is the one thrown.
  expect(() => engine.applyJoinLocale(tenantId, 'Africa/Dakar', 'XOF', 'SN')).toThrow(CurrencyImmutableError);
  expect(() => engine.applyJoinLocale(tenantId, 'Africa/Dakar', 'XOF', 'CI')).toThrow(CountryImmutableError);
});

it('sends a locale from before the cloud was told about it, once', () => {
  const { engine, db, tenantId, device, owner } = shop;
  const backfill = () => engine.backfillLocaleSync(tenantId, device.deviceId);
  // Nothing is sent for a shop that still runs on the defaults.
  expect(backfill()).toBe(false);
  set({ currency: 'XOF' });
  // Setting the currency recorded the locale as sent; without that row the till looks like one
  // that set its locale earlier.
  db.run('DELETE FROM locale_sync_state');
  expect(backfill()).toBe(true);
  expect(backfill()).toBe(false);
  const locale = { timeZone: 'Africa/Casablanca', currency: 'XOF', staffId: owner.staffId };
  // The first event comes from the change itself and the second from the backfill, which finds the
  // same staff member in the audit trail.
  expect(engine.listPendingOutbox().map((event) => event.payload)).toMatchObject([{ locale }, { locale }]);
});
