import { newId } from '@kavru/domain/ids-and-hashes';
import { openTestShop, TEST_PIN, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { StaffInactiveError } from '../staff/errors.ts';
import { hashPin } from '../staff/pins.ts';

const ROLE_ID = 'aaaaaaaa-0000-4000-8000-000000000001';
const NEW_PIN = '90817263';
const newPin = hashPin(NEW_PIN);

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const cashierRow = () => shop.engine.getStaffRow(shop.cashier.staffId, shop.tenantId);
const isSignedIn = () => {
  const { sessionId, tenantId, deviceId } = shop.cashier;
  return shop.engine.describeSession(sessionId, tenantId, deviceId) !== null;
};
/** The cashier as the cloud would send them back unchanged, in version 5. */
const record = (change: Record<string, unknown> = {}) => {
  const row = cashierRow();
  return {
    staffId: row.staff_id,
    displayName: row.display_name,
    role: row.role,
    roleId: row.role_id,
    active: row.active === 1,
    outletIds: null,
    pinHash: row.pin_hash,
    pinSalt: row.pin_salt,
    totpSecret: row.totp_secret,
    version: 5,
    ...change,
  };
};
const receive = (records: unknown[], more: { version?: number; roles?: unknown[] } = {}) => {
  const { tenantId, device } = shop;
  return shop.engine.applyRemoteStaff({ tenantId, deviceId: device.deviceId, records, ...more }).applied;
};
const syncedChanges = () =>
  shop.engine
    .listAuditEvents(shop.tenantId, {})
    .filter((event) => event.action.endsWith('synced_change'))
    .map((event) => event.detail);
const pendingIds = () => shop.engine.pendingStaffProposals(shop.tenantId).map((proposal) => proposal.staffId);

describe('an account from the cloud', () => {
  it('signs in on this till and is never proposed back', () => {
    const staffId = newId();
    const arrival = { staffId, displayName: 'Awa', role: 'cashier', active: true, version: 1, ...newPin };
    expect(receive([arrival], { version: 9 })).toBe(1);
    expect(receive([arrival], { version: 7 })).toBe(0);
    shop.engine.startSession({ ...shop.cashier, staffId, pin: NEW_PIN });
    expect(pendingIds()).not.toContain(staffId);
    expect(shop.engine.multiTillState(shop.tenantId).staffVersion).toBe(9);
  });

  it('that says nothing new signs nobody out, and replaces a pending change', () => {
    expect(pendingIds()).toContain(shop.cashier.staffId);
    expect(receive([record({ displayName: 'Awa' })])).toBe(1);
    expect(pendingIds()).not.toContain(shop.cashier.staffId);
    expect(isSignedIn()).toBe(true);
    expect(syncedChanges()).toEqual([]);
  });

  it('with the same outlets in another spelling signs nobody out', () => {
    const outletIds = [shop.device.outletId, 'second'];
    const spaced = JSON.stringify(outletIds, null, 1);
    shop.db.run('UPDATE staff SET outlet_ids = ? WHERE staff_id = ?', spaced, shop.cashier.staffId);
    expect(receive([record({ outletIds })])).toBe(1);
    expect(isSignedIn()).toBe(true);
  });

  it('with a new PIN ends sessions and locks', () => {
    for (let i = 0; i < 5; i++) {
      expect(() => shop.engine.startSession({ ...shop.cashier, pin: '0000' })).toThrow();
    }
    receive([record({ ...newPin })]);
    expect(isSignedIn()).toBe(false);
    shop.engine.startSession({ ...shop.cashier, pin: NEW_PIN });
    expect(syncedChanges()).toMatchObject([{ cloudVersion: 5, pinChanged: true, mfaChanged: false }]);
    expect(shop.engine.verifyAuditChain(shop.device.deviceId).breaks).toEqual([]);
  });

  it('that was closed in the cloud is closed here', () => {
    receive([record({ active: false })]);
    expect(isSignedIn()).toBe(false);
    expect(() => shop.engine.startSession({ ...shop.cashier, pin: TEST_PIN })).toThrow(StaffInactiveError);
  });

  it('without its secrets leaves none here', () => {
    const { engine, cashier, tenantId } = shop;
    engine.enrollMfa(cashier);
    receive([record({ secretsWithheld: true })]);
    expect(cashierRow()).toMatchObject({ pin_hash: '', pin_salt: '', totp_secret: null });
    expect(engine.countRemainingBackupCodes(cashier.staffId, tenantId)).toBe(0);
    expect(isSignedIn()).toBe(false);
    expect(syncedChanges()).toMatchObject([{ pinChanged: true, mfaChanged: true }]);
  });

  it('that cannot be used does not hold up the others', () => {
    const staffId = newId();
    const unusable = [
      null,
      record({ staffId: 'no-uuid' }),
      record({ role: 'boss' }),
      record({ displayName: undefined }),
      record({ active: undefined }),
      record({ pinSalt: null }),
      record({ version: 'six' }),
      record({ outletIds: 'all' }),
    ];
    expect(receive([...unusable, record({ staffId })])).toBe(1);
    expect(cashierRow().cloud_version).toBe(0);
    shop.db.run('UPDATE staff SET tenant_id = ? WHERE staff_id = ?', 'other', staffId);
    expect(receive([{ ...record({ staffId }), version: 6 }])).toBe(0);
  });
});

describe('custom roles from the cloud', () => {
  const role = { roleId: ROLE_ID, name: 'Chef', status: 'active', permissions: ['report.daily'], version: 1 };

  it('reach an account whose version is already here, unless a local change waits', () => {
    receive([record()]);
    shop.engine.updateStaff({ ...shop.owner, staffId: shop.cashier.staffId, displayName: 'Awa' });
    const known = record({ roleId: ROLE_ID.toUpperCase() });
    expect(receive([known])).toBe(0);
    expect(cashierRow().role_id).toBeNull();

    shop.engine.markStaffSynced(shop.cashier.staffId, cashierRow().staff_rev, 5);
    expect(receive([known])).toBe(0);
    expect(cashierRow().role_id).toBe(ROLE_ID);
    expect(isSignedIn()).toBe(false);
    expect(pendingIds()).not.toContain(shop.cashier.staffId);
  });

  it('sign their holders out when they grant something new, not for a new name', () => {
    shop.db.run('UPDATE staff SET role_id = ? WHERE staff_id = ?', ROLE_ID, shop.cashier.staffId);
    receive([], { roles: [{ ...role, permissions: ['stock.adjust'] }] });
    receive([], { roles: [{ ...role, permissions: ['stock.adjust'], name: 'Cook', version: 2 }] });
    expect(isSignedIn()).toBe(true);
    receive([], { roles: [{ ...role, version: 3 }] });
    expect(isSignedIn()).toBe(false);
    expect(syncedChanges()).toMatchObject([
      { name: 'Chef', previous: { name: 'Cook', permissions: ['stock.adjust'] } },
      { name: 'Cook', previous: { name: 'Chef' } },
      { name: 'Chef', previous: null },
    ]);
  });
});

it('accounts of other outlets keep no secrets here once the cloud has them', () => {
  const { db, cashier, engine, owner } = shop;
  engine.updateStaff({ ...owner, staffId: cashier.staffId, outletIds: ['a', 'b'] });
  receive([]);
  expect(cashierRow().pin_hash).not.toBe('');
  engine.markStaffSynced(cashier.staffId, cashierRow().staff_rev, 1);
  receive([]);
  expect(cashierRow().pin_hash).toBe('');
  expect(pendingIds()).not.toContain(cashier.staffId);

  db.run(
    `UPDATE staff SET outlet_ids = 'unreadable', staff_synced_rev = staff_rev + 1 WHERE staff_id = ?`,
    owner.staffId,
  );
  receive([]);
  engine.startSession({ ...owner, pin: TEST_PIN });
});

it.each([
  [0, 1],
  [1.7, 1],
  [3, 3],
  [Number.NaN, 2],
])('%d tills reported by the cloud count as %i', (reported, counted) => {
  shop.engine.setTenantDeviceCount(shop.tenantId, 2);
  shop.engine.setTenantDeviceCount(shop.tenantId, reported);
  expect(shop.engine.multiTillState(shop.tenantId).deviceCount).toBe(counted);
});
