/*
 * Pins down who holds which permission, how a role and a custom role combine, and what the staff
 * screens are told. The expected lists and counts are written out by hand, so adding or moving a
 * permission fails here until somebody confirms the change.
 */
import { describe, expect, it } from 'vitest';
import {
  ADMIN,
  ALL,
  assignablePermission,
  BASELINE_PERMISSIONS,
  effectivePermissions,
  isPermission,
  permissionCatalogue,
  privilegedPermissions,
  sortPermissions,
} from './permissions.ts';

describe('nobody at the till may do more than the owner allowed', () => {
  it('the built-in roles hold what the shop expects of them', () => {
    // The six keys listed below as missing from `ADMIN` make the difference: 66 - 6 = 60.
    expect([ALL.length, ADMIN.length]).toEqual([66, 60]);
    expect(BASELINE_PERMISSIONS).toEqual([
      'loyalty.redeem',
      'stock.receive',
      'stock.adjust',
      'serial.adjust',
      'customer.group_pricing',
    ]);
    expect(ALL.filter((key) => !ADMIN.includes(key))).toEqual([
      'customer.anonymize_balance',
      'privacy.policy',
      'staff.owner',
      'shop.outlets',
      'shop.outlet_prices',
      'owner.link',
    ]);
  });

  // One owner's key, one ordinary key and one unknown name: of the three, only 'report.daily' may
  // come through.
  const customRole = (status: string) => ({
    status,
    permissions: ['staff.owner', 'report.daily', 'nothing'],
  });

  it.each([
    ['an active custom role replaces the baseline', 'cashier', customRole('active'), ['report.daily']],
    ['a deleted custom role gives the baseline back', 'cashier', customRole('deleted'), BASELINE_PERMISSIONS],
    ['a cashier without one has the baseline', 'cashier', null, BASELINE_PERMISSIONS],
    ['an admin stays an admin', 'admin', customRole('active'), ADMIN],
    ['an owner stays an owner', 'owner', customRole('active'), ALL],
  ])('%s', (_, role, custom, expected) => {
    // Compared as arrays, so the order counts too.
    expect([...effectivePermissions(role, custom)]).toEqual(expected);
  });

  it('only what the baseline lacks demands a second factor', () => {
    expect(privilegedPermissions(BASELINE_PERMISSIONS)).toEqual([]);
    // 'loyalty.redeem' drops out as part of the baseline, 'nothing' as no permission at all.
    expect(privilegedPermissions(['report.daily', 'loyalty.redeem', 'nothing'])).toEqual(['report.daily']);
  });

  // A lookup that also sees inherited properties would accept 'constructor'.
  it('a name that every object has is no permission', () => {
    expect(isPermission('constructor')).toBe(false);
    expect(isPermission(7)).toBe(false);
    expect(assignablePermission('toString')).toBe(false);
  });
});

it('lists of permissions come in catalogue order, once each', () => {
  expect(sortPermissions(['stock.adjust', 'sale.discount', 'nothing', 'sale.discount'])).toEqual([
    'sale.discount',
    'stock.adjust',
  ]);
});

it('the staff screens learn what a custom role may hold', () => {
  const { areas, permissions } = permissionCatalogue();
  expect(areas).toHaveLength(13);
  expect(permissions.filter((entry) => !entry.assignable)).toHaveLength(6);
  const perArea = areas.map(({ key }) => permissions.filter((entry) => entry.area === key).length);
  // In the order of the areas; the counts add up to the 66 of `ALL`.
  expect(perArea).toEqual([4, 2, 3, 7, 11, 8, 2, 6, 3, 3, 3, 2, 12]);
});
