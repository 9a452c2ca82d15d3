/*
 * Changes staff accounts through the engine and checks what is stored, proposed to the cloud,
 * audited or refused. Each test starts with a new shop, an added admin and three custom roles, one
 * of them deleted. `update` makes a change as a given person, while `set` writes the row directly
 * to reach a starting state without the checks. Most refusals are told apart by error class, and
 * where several rules apply at once, the error also shows which comes first.
 */
import { openTestShop, type TestShop, type TestStaff } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { applyCloudRoles } from '../staff/cloud-roles.ts';
import {
  CustomRoleNeedsCashierError,
  LastActiveOwnerError,
  SelfStaffChangeError,
  StaffOutletBeyondYoursError,
  StaffRoleBeyondYoursError,
  StaffSecretsElsewhereError,
  UnknownTillRoleError,
} from '../staff/staff-limits.ts';
import type { UpdateStaff } from './staff-changes.ts';

/**
 * The ids contain letters, so the upper-case forms used below really differ from the stored ones.
 */
const TEAM_LEAD = 'aaaaaaaa-0000-4000-8000-000000000001';
const REPORTER = 'aaaaaaaa-0000-4000-8000-000000000002';
const DELETED = 'aaaaaaaa-0000-4000-8000-000000000003';

let shop: TestShop;
let admin: TestStaff;
beforeEach(() => {
  shop = openTestShop();
  admin = shop.addStaff('admin');
  // Active unless told otherwise, so that the deleted role stands out in the list.
  const role = (roleId: string, name: string, permissions: string[], status = 'active') => ({
    roleId,
    name,
    permissions,
    status,
    version: 1,
  });
  const roles = [
    role(TEAM_LEAD, 'Team lead', ['staff.manage', 'stock.adjust']),
    role(REPORTER, 'Reporter', ['report.daily']),
    role(DELETED, 'Gone', ['stock.adjust'], 'deleted'),
  ];
  applyCloudRoles(shop.db, shop.tenantId, roles, '2026-03-02T09:00:00.000Z');
});

type Change = Omit<UpdateStaff, 'sessionId' | 'tenantId' | 'deviceId' | 'staffId'>;

/**
 * The order matters: `actor` brings the session, tenant and device but also its own `staffId`,
 * which the target's must replace.
 */
const update = (actor: TestStaff, target: TestStaff, change: Change) =>
  shop.engine.updateStaff({ ...actor, staffId: target.staffId, ...change });
const rowOf = ({ staffId, tenantId }: TestStaff) => shop.engine.getStaffRow(staffId, tenantId);
const isSignedIn = ({ sessionId, tenantId, deviceId }: TestStaff) =>
  shop.engine.describeSession(sessionId, tenantId, deviceId) !== null;
/**
 * A placeholder cannot stand for a column name, so it is put into the SQL text; the type allows
 * just these three.
 */
const set = (person: TestStaff, column: 'outlet_ids' | 'role_id' | 'pin_hash', value: string) =>
  shop.db.run(`UPDATE staff SET ${column} = ? WHERE staff_id = ?`, value, person.staffId);

describe('a change of an account', () => {
  it('reaches the cloud as a proposal, and a new name signs nobody out', () => {
    const { cashier, engine, tenantId, owner } = shop;
    const { staff_rev } = rowOf(cashier);
    // Marking the current revision as synced, at cloud version 3, clears the proposal. The next
    // change must then name 3 as its base.
    engine.markStaffSynced(cashier.staffId, staff_rev, 3);
    expect(proposalOf(cashier)).toBeUndefined();
    update(owner, cashier, { displayName: ' Awa ' });
    expect(proposalOf(cashier)).toMatchObject({
      baseVersion: 3,
      staff: { displayName: 'Awa', active: true },
    });
    expect(isSignedIn(cashier)).toBe(true);

    // The role id is stored in lower case and the repeated outlet dropped. Unlike the new name,
    // this change ends the session.
    update(owner, cashier, { roleId: REPORTER.toUpperCase(), outletIds: ['a', 'b', 'a'] });
    expect(isSignedIn(cashier)).toBe(false);
    expect(engine.listAuditEvents(tenantId, { limit: 1 })[0]).toMatchObject({
      action: 'staff.updated',
      detail: { outletIds: ['a', 'b'], roleId: REPORTER, roleName: 'Reporter', previousRoleId: null },
    });
    // Deactivating must still give a proposal, or the cloud would keep the account active.
    update(owner, cashier, { active: false });
    expect(proposalOf(cashier)).toMatchObject({ staff: { active: false } });
  });

  // Declared after the test that uses it, which works because Vitest runs the tests once this
  // whole block has been evaluated.
  const proposalOf = ({ staffId, tenantId }: TestStaff) =>
    shop.engine.pendingStaffProposals(tenantId).find((proposal) => proposal.staffId === staffId);

  it('keeps a custom role that is not spoken of, and drops it with the cashier level', () => {
    const { cashier, owner } = shop;
    // Written directly, because an update refuses to give out a deleted role, as the table below
    // shows.
    set(cashier, 'role_id', DELETED);
    // Sending the role that the account already has is no new grant, so it passes although the
    // role is deleted, and in either letter case.
    update(owner, cashier, { displayName: 'Awa', roleId: DELETED.toUpperCase() });
    expect(rowOf(cashier).role_id).toBe(DELETED);
    // No `roleId` is sent: leaving the cashier level is enough to clear it.
    update(owner, cashier, { role: 'admin' });
    expect(rowOf(cashier)).toMatchObject({ role: 'admin', role_id: null });
  });

  it.each<[string, Change, unknown]>([
    ['an unknown role', { role: 'manager' }, RangeError],
    ['a malformed custom role', { roleId: 'chef' }, UnknownTillRoleError],
    ['a deleted custom role', { roleId: DELETED }, UnknownTillRoleError],
    ['a custom role for an admin', { role: 'admin', roleId: REPORTER }, CustomRoleNeedsCashierError],
    ['no outlet at all', { outletIds: [] }, RangeError],
    ['an outlet id without end', { outletIds: ['x'.repeat(65)] }, RangeError],
  ])('is refused with %s', (_case, change, error) => {
    // Kept to show that a refused change leaves the whole row as it was, not only the field in
    // question.
    const before = rowOf(shop.cashier);
    expect(() => update(shop.owner, shop.cashier, change)).toThrow(error as typeof Error);
    expect(rowOf(shop.cashier)).toEqual(before);
  });

  it('is refused for an account of another shop or outlet', () => {
    // The account still exists, but under another tenant than the owner's, so it is reported as
    // not found.
    shop.db.run("UPDATE staff SET tenant_id = 'other' WHERE staff_id = ?", admin.staffId);
    expect(() => update(shop.owner, admin, { active: false })).toThrow(`staff ${admin.staffId} not found`);
    set(shop.cashier, 'pin_hash', '');
    expect(() => update(shop.owner, shop.cashier, { active: false })).toThrow(StaffSecretsElsewhereError);
  });
});

describe('the shop always keeps an owner', () => {
  it('who cannot be deactivated or demoted while alone', () => {
    const { owner } = shop;
    // The owner is also the last one here, yet the error is about changing oneself: that rule is
    // checked first.
    expect(() => update(owner, owner, { role: 'admin' })).toThrow(SelfStaffChangeError);
    expect(() => update(owner, owner, { active: false })).toThrow(SelfStaffChangeError);
    // The admin changes someone else and no role, so what remains to refuse it is the rule on the
    // last owner.
    expect(() => update(admin, owner, { active: false })).toThrow(LastActiveOwnerError);
    // With two owners, one can be demoted, since the first remains.
    const second = shop.addStaff('owner');
    update(owner, second, { role: 'cashier' });
    expect(rowOf(second).role).toBe('cashier');
  });

  it('who can sign in here', () => {
    const { owner, device } = shop;
    const elsewhere = { outletIds: ['elsewhere'] };
    // An owner moved to another outlet could no longer sign in here, so this counts as losing the
    // last one.
    expect(() => update(admin, owner, elsewhere)).toThrow(LastActiveOwnerError);
    // Changing one's own outlets is allowed, unlike one's own role or active state, as long as
    // this device's outlet stays in the list.
    update(owner, owner, { outletIds: [device.outletId] });
    // The argument is evaluated first, so the second owner exists by the time the first is moved
    // away.
    update(shop.addStaff('owner'), owner, elsewhere);
    expect(rowOf(owner).outlet_ids).toBe('["elsewhere"]');
  });

  it('and only owners make or unmake owners', () => {
    const needsOwner = 'is not permitted to grant or remove the owner role (requires permission staff.owner)';
    expect(() => update(admin, shop.cashier, { role: 'owner' })).toThrow(needsOwner);
    // This is the only owner too, but the missing permission is reported before the rule on the
    // last owner.
    expect(() => update(admin, shop.owner, { role: 'cashier' })).toThrow(needsOwner);
  });
});

describe('who manages the team with limited rights', () => {
  it('through a custom role gives and changes only what that role holds', () => {
    const { cashier } = shop;
    const lead = shop.addStaff('cashier');
    // The account stays a cashier by level; what it may do now comes from the custom role: manage
    // staff and adjust stock.
    set(lead, 'role_id', TEAM_LEAD);
    const colleague = shop.addStaff('cashier');
    // Even a new name is refused, because the target's rights count and not only what changes.
    expect(() => update(lead, admin, { displayName: 'X' })).toThrow(StaffRoleBeyondYoursError);
    // The reporter role holds `report.daily`, which the team lead's role lacks, so it cannot be
    // handed on.
    expect(() => update(lead, cashier, { roleId: REPORTER })).toThrow(StaffRoleBeyondYoursError);
    // A plain cashier may receive stock, which this role does not hold.
    expect(() => update(lead, cashier, { displayName: 'X' })).toThrow(
      'a custom role may not change this account: the account holds permissions this role does not',
    );
    // Now both hold the same permissions, and equal is enough: none of them goes beyond the
    // actor's.
    set(colleague, 'role_id', TEAM_LEAD);
    update(lead, colleague, { active: false });
    expect(rowOf(colleague).active).toBe(0);
  });

  it('at some outlets gives only those, to accounts within them', () => {
    const { cashier } = shop;
    set(admin, 'outlet_ids', '["a","b"]');
    // 'a' is one of the admin's outlets, but the account is not yet limited to them, so it is out
    // of reach.
    expect(() => update(admin, cashier, { outletIds: ['a'] })).toThrow(StaffOutletBeyondYoursError);
    set(cashier, 'outlet_ids', '["a"]');
    // One outlet outside the admin's is enough for a refusal, even next to an allowed one, and
    // null, which names no outlets, is refused as well.
    for (const outletIds of [['c'], ['a', 'c'], null]) {
      expect(() => update(admin, cashier, { outletIds })).toThrow(StaffOutletBeyondYoursError);
    }
    // The new list replaces the old one: 'a' is gone, not joined by 'b'.
    update(admin, cashier, { outletIds: ['b'] });
    expect(rowOf(cashier).outlet_ids).toBe('["b"]');
  });
});
