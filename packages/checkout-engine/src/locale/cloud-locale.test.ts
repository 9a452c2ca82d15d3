import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { engineContext } from '../contexts.ts';
import { withTransaction } from '../store/transaction.ts';
import type { CloudLocaleReport } from './cloud-locale.ts';
import { applyPendingZone } from './zone-changes.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const settings = () => shop.engine.getLocaleSettings(shop.tenantId);
const report = (more: Partial<CloudLocaleReport> = {}) =>
  shop.engine.applyCloudLocale(shop.tenantId, shop.device.deviceId, {
    outletId: shop.device.outletId,
    outletTimeZone: null,
    outletVersion: 0,
    ...more,
  });
const trail = () =>
  shop.engine
    .listAuditEvents(shop.tenantId)
    .map((event) => event.action)
    .reverse();

const openShift = () =>
  insertRow(shop.db, 'register_shift', { tenant_id: shop.tenantId, register_id: shop.device.registerId });
const closeShift = () =>
  withTransaction(shop.db, () => {
    shop.db.run(`UPDATE register_shift SET status = 'closed'`);
    applyPendingZone(engineContext(shop.engine), shop.tenantId, shop.device.deviceId);
  });

describe('the outlet’s time zone', () => {
  it('counts at once while no shift is open, and older reports change nothing', () => {
    expect(report({ outletTimeZone: 'Europe/Paris', outletVersion: 2 })).toEqual({
      applied: true,
      deferred: false,
      timeZone: 'Europe/Paris',
      countryApplied: false,
    });
    expect(report({ outletTimeZone: 'Africa/Dakar', outletVersion: 1 }).applied).toBe(false);
    expect(report({ outletId: 'another', outletTimeZone: 'Africa/Dakar', outletVersion: 9 }).applied).toBe(
      false,
    );
    expect(settings()).toMatchObject({ timeZone: 'Europe/Paris', tenantTimeZone: 'Africa/Casablanca' });
    expect(report({ outletVersion: 3 }).timeZone).toBe('Africa/Casablanca');
    expect(trail()).toEqual(['settings.time_zone_applied', 'settings.time_zone_applied']);
  });

  it('never moves the business date of an open shift', () => {
    openShift();
    const paris = { outletTimeZone: 'Europe/Paris', outletVersion: 1 };
    const waiting = { applied: false, deferred: true, timeZone: 'Africa/Casablanca', countryApplied: false };
    expect(report(paris)).toEqual(waiting);
    expect(report(paris)).toEqual(waiting);
    expect(settings()).toMatchObject({ timeZone: 'Africa/Casablanca', pendingTimeZone: 'Europe/Paris' });
    closeShift();
    expect(settings()).toMatchObject({ timeZone: 'Europe/Paris', pendingTimeZone: null });
    expect(trail()).toEqual(['settings.time_zone_received', 'settings.time_zone_applied']);
  });

  it('is no longer that of a till that moved to another outlet', () => {
    report({ outletTimeZone: 'Europe/Paris', outletVersion: 1 });
    shop.addDevice({ outletId: 'moved', enrolledAt: '2026-02-01T08:00:00.000Z' });
    expect(settings().timeZone).toBe('Africa/Casablanca');
  });
});

describe('the tenant’s time zone', () => {
  const dakar = { tenantTimeZone: 'Africa/Dakar', tenantChangedAt: '2026-03-07T10:00:00Z' };
  const setHere = (timeZone: string) => shop.engine.setLocaleSettings({ ...shop.owner, timeZone });
  const cloudHasIt = () => {
    for (const event of shop.engine.listPendingOutbox())
      shop.engine.markOutboxOutcome(event.eventId, 'accepted');
  };

  it('follows the latest decision, wherever it was taken', () => {
    expect(report(dakar)).toMatchObject({ applied: true, timeZone: 'Africa/Dakar' });
    expect(shop.engine.countPendingOutbox()).toBe(0);
    setHere('Africa/Abidjan');
    const later = { tenantTimeZone: 'Europe/Paris', tenantChangedAt: '2999-01-01T00:00:00Z' };
    expect(report(later).timeZone).toBe('Africa/Abidjan');
    cloudHasIt();
    expect(report(dakar).timeZone).toBe('Africa/Abidjan');
    expect(report(later).timeZone).toBe('Europe/Paris');
    // It came from a clock that is ahead. What is decided here now is later all the same.
    setHere('Africa/Abidjan');
    cloudHasIt();
    expect(report(later).timeZone).toBe('Africa/Abidjan');
  });

  it('keeps what a person set on this till while an older change waited', () => {
    openShift();
    expect(report(dakar).deferred).toBe(true);
    expect(settings().pendingTimeZone).toBe('Africa/Dakar');
    setHere('Africa/Abidjan');
    expect(settings().pendingTimeZone).toBeNull();
    closeShift();
    expect(settings()).toMatchObject({ timeZone: 'Africa/Abidjan', tenantTimeZone: 'Africa/Abidjan' });
  });

  it('stays when the change is taken back while it waits', () => {
    setHere('Africa/Casablanca');
    cloudHasIt();
    openShift();
    expect(report({ ...dakar, tenantChangedAt: '2998-01-01T00:00:00Z' }).deferred).toBe(true);
    const back = { tenantTimeZone: 'Africa/Casablanca', tenantChangedAt: '2999-01-01T00:00:00Z' };
    expect(report(back)).toMatchObject({ deferred: false, timeZone: 'Africa/Casablanca' });
    closeShift();
    expect(settings().timeZone).toBe('Africa/Casablanca');
  });

  it('is not lost when the outlet’s zone is taken back during the same shift', () => {
    report({ outletTimeZone: 'Africa/Dakar', outletVersion: 1 });
    openShift();
    expect(report({ ...dakar, outletTimeZone: 'Europe/Paris', outletVersion: 2 }).deferred).toBe(true);
    // The outlet follows the tenant again, whose new zone is the one that counts already.
    expect(report({ ...dakar, outletVersion: 3 })).toMatchObject({
      deferred: false,
      timeZone: 'Africa/Dakar',
    });
    expect(settings()).toMatchObject({ tenantTimeZone: 'Africa/Dakar', outletTimeZone: null });
  });
});

describe('the country', () => {
  it('brings its currency and its zone to a shop that has sold nothing', () => {
    expect(shop.engine.moneyScaleOf(shop.tenantId)).toBe(2);
    expect(report({ tenantCountry: 'SN' })).toMatchObject({ countryApplied: true, timeZone: 'Africa/Dakar' });
    expect(settings()).toMatchObject({ country: 'SN', currency: 'XOF', moneyScale: 0, configured: true });
    expect(shop.engine.moneyScaleOf(shop.tenantId)).toBe(0);
    expect(trail()).toEqual(['settings.country_applied', 'settings.time_zone_applied']);
  });

  it('leaves a zone alone that somebody chose', () => {
    shop.engine.applyJoinLocale(shop.tenantId, 'Europe/Paris', 'MAD');
    expect(report({ tenantCountry: 'SN' })).toMatchObject({ countryApplied: true, timeZone: 'Europe/Paris' });
  });

  it('never changes once something was sold, and each refusal is told once', () => {
    insertRow(shop.db, 'sale', { tenant_id: shop.tenantId });
    for (const tenantCountry of ['SN', 'SN', 'CI', 'SN']) {
      expect(report({ tenantCountry }).countryApplied).toBe(false);
    }
    expect(settings()).toMatchObject({ country: 'MA', currency: 'MAD' });
    expect(trail()).toEqual(Array(3).fill('settings.country_refused'));
  });
});

it('refuses a report that makes no sense, whole', () => {
  const wrong: [Partial<CloudLocaleReport>, string][] = [
    [{ outletTimeZone: 'Mars/Base' }, 'invalid outlet time zone from the cloud: "Mars/Base"'],
    [{ tenantTimeZone: '' }, 'invalid tenant time zone from the cloud: ""'],
    [{ outletVersion: -1 }, 'invalid outlet zone version'],
    [{ outletVersion: 1.5 }, 'invalid outlet zone version'],
    [{ outletTimeZone: 'Europe/Paris', tenantCountry: 'FR' }, 'unknown country pack: "FR"'],
  ];
  for (const [fields, message] of wrong) expect(() => report(fields)).toThrow(message);
  expect(settings().configured).toBe(false);
  expect(trail()).toEqual([]);
});

it('turns a till into a depot only for its own outlet', () => {
  const { engine, tenantId, device } = shop;
  const apply = (kind: string, outletId = device.outletId) =>
    engine.applyOutletKind(tenantId, outletId, kind);
  expect(apply('warehouse', 'another')).toEqual({ applied: false });
  expect(engine.getOutletKind(tenantId)).toBe('store');
  expect([apply('warehouse'), apply('warehouse')]).toEqual([{ applied: true }, { applied: false }]);
  expect(engine.getOutletKind(tenantId)).toBe('warehouse');
  expect(() => apply('shop')).toThrow(new RangeError('invalid outlet kind: "shop"'));
});
