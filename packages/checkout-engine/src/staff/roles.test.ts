/*
 * Checks how roles turn into permissions, and how custom roles sent by the cloud are accepted,
 * refused and compared. Each test opens a new shop whose cashier already points at a custom role
 * that is not stored yet; `receive` then delivers versions of it, and the tests read the effect
 * through the engine.
 */
import { ADMIN, ALL, BASELINE_PERMISSIONS } from '@kavru/domain/staff/permissions';
import { openTestShop, TEST_PIN, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { withTransaction } from '../store/transaction.ts';
import { applyCloudRoles, changesGrants, isCloudRole } from './cloud-roles.ts';
import { requirePermission } from './permissions.ts';

/**
 * Sent in upper case and expected back in lower case, as the name ' Chef ' is expected back
 * trimmed.
 */
const ROLE_ID = 'AAAAAAAA-0000-4000-8000-00000000000A';
const NOW = '2026-03-02T09:00:00.000Z';
const role = { roleId: ROLE_ID, version: 1, status: 'active', name: ' Chef ', permissions: ['report.daily'] };

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  // Until `receive` stores the role, this id finds no row and the cashier keeps the baseline.
  shop.db.run('UPDATE staff SET role_id = ? WHERE staff_id = ?', ROLE_ID.toLowerCase(), shop.cashier.staffId);
});

/**
 * Overrides single fields of the sample role. The result lists the changes that were applied, so
 * an empty list means that the role was passed over.
 */
const receive = (change: Partial<Record<keyof typeof role, unknown>> = {}, tenantId = shop.tenantId) =>
  withTransaction(shop.db, () => applyCloudRoles(shop.db, tenantId, [{ ...role, ...change }], NOW));
const held = () => shop.engine.staffPermissions(shop.cashier.staffId);

describe('what an account may do', () => {
  it('follows its built-in role', () => {
    const of = (staffId: string) => shop.engine.staffPermissions(staffId);
    expect(of(shop.owner.staffId)).toEqual(ALL);
    expect(of(shop.addStaff('admin').staffId)).toEqual(ADMIN);
    expect(of(shop.addStaff('cashier').staffId)).toEqual(BASELINE_PERMISSIONS);
    expect(of('nobody')).toEqual([]);
  });

  it('is exactly what its custom role lists, from the next operation on', () => {
    expect(held()).toEqual(BASELINE_PERMISSIONS);
    // Five keys go in and two come out, in the order of sortPermissions and not in the order sent.
    receive({ permissions: ['staff.owner', 'report.daily', 'no.such.key', 'owner.link', 'sale.discount'] });
    expect(held()).toEqual(['sale.discount', 'report.daily']);
    // The refusal says 'custom' because roleLabel goes by the presence of a role id.
    expect(() =>
      shop.engine.addStaff({ ...shop.cashier, displayName: 'A', role: 'cashier', pin: '1234' }),
    ).toThrow("role 'custom' is not permitted to add a staff member (requires permission staff.manage)");
    // The version must rise for the deletion to be taken. A deleted role gives the baseline back,
    // not an empty set.
    receive({ version: 2, status: 'deleted' });
    expect(held()).toEqual(BASELINE_PERMISSIONS);
  });

  it('is nothing once it is deactivated', () => {
    // Hits all accounts; staffPermissions returns an empty set before it looks at the role, so
    // even the owner loses the key.
    shop.db.run('UPDATE staff SET active = 0');
    expect(shop.engine.hasPermission(shop.owner.staffId, 'report.daily')).toBe(false);
  });

  it('never depends on a key that does not exist', () => {
    // Plain objects inherit a property called 'constructor', so a careless lookup would find it.
    // The owner holds all keys, which leaves the unknown key as the reason for the refusal.
    expect(() => requirePermission(shop.engine.db, shop.owner.staffId, 'constructor', 'x')).toThrow(
      'unknown permission constructor',
    );
  });
});

it('a role with more rights than a cashier has demands a second factor', () => {
  receive();
  const session = shop.engine.startSession({ ...shop.cashier, pin: TEST_PIN });
  expect(session.mfaPending).toBe(true);
  const { sessionId, tenantId, deviceId } = session;
  const description = () => shop.engine.describeSession(sessionId, tenantId, deviceId);
  expect(description()).toMatchObject({ roleName: 'Chef', permissions: ['report.daily'] });
  // applyCloudRoles alone does not end the session: it can still be described afterwards, only
  // without a role name.
  receive({ version: 2, status: 'deleted' });
  expect(description()).toMatchObject({ roleId: ROLE_ID.toLowerCase(), roleName: null });
  // The staff list, unlike the session, keeps the deleted role's name and flags it.
  expect(shop.engine.listStaff(shop.tenantId)[0]).toMatchObject({ roleName: 'Chef', roleDeleted: true });
});

describe('a role from the cloud', () => {
  it('only moves forward and never into another tenant', () => {
    receive({ version: 4 });
    expect(receive({ version: 3, name: 'Old' })).toEqual([]);
    expect(receive({ version: 4, name: 'Same' })).toEqual([]);
    // Version 5 would be new enough, so here it is the tenant that stops it.
    expect(receive({ version: 5, name: 'Foreign' }, 'other tenant')).toEqual([]);
    expect(shop.engine.listTillRoles(shop.tenantId)).toEqual([
      {
        roleId: ROLE_ID.toLowerCase(),
        name: 'Chef',
        permissions: ['report.daily'],
        status: 'active',
        version: 4,
      },
    ]);
  });

  it.each([
    ['a name of 61 characters', { name: 'x'.repeat(61) }],
    ['a blank name', { name: '  ' }],
    ['version 0', { version: 0 }],
    ['version 1.5', { version: 1.5 }],
    ['an unknown status', { status: 'paused' }],
    ['265 keys', { permissions: Array(265).fill('report.daily') }],
    ['a number as id', { roleId: 7 }],
  ])('is passed over with %s', (_case, change) => {
    expect(isCloudRole({ ...role, ...change })).toBe(false);
    // A malformed role yields an empty list and does not throw.
    expect(receive(change)).toEqual([]);
  });

  it.each([
    [null, { permissions: ['stock.adjust'] }, false],
    [null, { permissions: ['report.margins'] }, true],
    [null, { permissions: ['report.margins'], status: 'deleted' }, false],
    [
      { permissions: ['report.daily', 'sale.discount'] },
      { permissions: ['sale.discount', 'report.daily'], name: 'New' },
      false,
    ],
    [{ permissions: ['report.daily'] }, { permissions: [] }, true],
    [{}, { status: 'deleted' }, true],
  ])('from %j to %j ends sessions: %s', (before, after, expected) => {
    // With null nothing is stored first, and `after` arrives as a new role. An empty object stores
    // the sample role unchanged.
    if (before) receive(before);
    expect(receive({ version: 2, ...after }).map(changesGrants)).toEqual([expected]);
  });
});
