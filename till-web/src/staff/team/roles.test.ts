/*
 * Checks the rules on roles without drawing anything: which ones may be handed out, which actions
 * a row offers and when a second factor is due. The permissions come from the shared domain
 * package, and three made-up roles are laid over them.
 */
import { BASELINE_PERMISSIONS, permissionCatalogue } from '@kavru/domain/staff/permissions';
import { expect, it } from 'vitest';
import type { PermissionsAnswer, SessionSummary, StaffMember } from '../../api/records/session.ts';
import { accountActions } from './member-row.tsx';
import { assignableRolesFor, roleChoiceOf } from './role-choice.ts';
import { needsSecondFactor, roleHint, staffRoleLabel } from './role-texts.ts';

const role = (roleId: string, permissions: readonly string[], status = 'active') => ({
  roleId,
  name: roleId,
  permissions,
  status,
});
/**
 * "plain" equals a cashier, "reports" holds one permission more, and "old" is a copy of "plain"
 * that has been deleted and so must never be offered.
 */
const catalogue = {
  ...permissionCatalogue(),
  roles: [
    role('plain', BASELINE_PERMISSIONS),
    role('reports', [...BASELINE_PERMISSIONS, 'report.cafe']),
    role('old', BASELINE_PERMISSIONS, 'deleted'),
  ],
} as unknown as PermissionsAnswer;
const signedIn = (fields: object) => ({ staffId: 'me', ...fields }) as SessionSummary['staff'];
/**
 * The default id differs from that of signedIn, so a case becomes the person's own row only by
 * setting staffId to "me".
 */
const member = (fields: Partial<StaffMember>) =>
  ({ staffId: 'other', role: 'cashier', ...fields }) as StaffMember;

// The acting cashier holds the baseline and "staff.manage". That covers "plain", but "report.cafe"
// is lacking, so "reports" is not offered.
it.each([
  // Only for a custom role does the till name the permissions.
  ['owner', undefined, ['cashier', 'admin', 'owner', 'custom:plain', 'custom:reports']],
  ['admin', undefined, ['cashier', 'admin', 'custom:plain', 'custom:reports']],
  ['cashier', [...BASELINE_PERMISSIONS, 'staff.manage'], ['cashier', 'custom:plain']],
])('an acting %s hands out no more than they hold', (acting, permissions, offered) => {
  expect(assignableRolesFor({ staff: signedIn({ role: acting, permissions }) }, catalogue.roles)).toEqual(
    offered,
  );
});

// The order of the actions is checked too, since the row draws its buttons in that order.
it.each([
  ['admin', { staffId: 'me', mfaEnrolled: true }, ['own-pin']],
  ['admin', { role: 'owner' }, ['access']],
  ['admin', { mfaEnrolled: true }, ['new-pin', 'switch', 'access', 'second-factor']],
  ['owner', { role: 'owner' }, ['new-pin', 'switch', 'access']],
] as const)('an acting %s is offered for %j: %j', (acting, fields, actions) => {
  expect(accountActions(member(fields), signedIn({ role: acting }))).toEqual(actions);
});

it('asks a second factor for a role that may do more, until that role is deleted', () => {
  const held = member({ roleId: 'reports', roleName: 'Chef' });
  // Only the flag differs from the member above; the roleId stays, so the changed results come
  // from the deletion alone.
  const deleted = { ...held, roleDeleted: true } as StaffMember;
  expect([held, deleted].map((one) => needsSecondFactor(one, catalogue))).toEqual([true, false]);
  expect(roleChoiceOf(deleted)).toBe('cashier');
  expect(staffRoleLabel(deleted)).toBe('Caissier (rôle « Chef » supprimé)');
  expect(roleHint('custom:plain', catalogue)).toBe('Comme un caissier.');
  // The start of the last sentence is matched as well, to show that the demand for a second factor
  // follows the extra permission.
  expect(roleHint('custom:reports', catalogue)).toMatch(
    /^Comme un caissier, et en plus : Rapports café\. La double/,
  );
});
