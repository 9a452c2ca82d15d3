import type { Role, SessionSummary, StaffMember, TillRole } from '../../api/records/session.ts';

/** What a list of roles has chosen: a built-in role, or a custom one, which stands on a cashier's. */
export type RoleChoice = Role | `custom:${string}`;

export function roleChoiceOf({ role, roleId, roleDeleted }: StaffMember): RoleChoice {
  return role === 'cashier' && roleId && !roleDeleted ? `custom:${roleId}` : role;
}

export function parseRoleChoice(choice: RoleChoice): { role: Role; roleId: string | null } {
  return choice === 'owner' || choice === 'admin' || choice === 'cashier'
    ? { role: choice, roleId: null }
    : { role: 'cashier', roleId: choice.slice('custom:'.length) };
}

/** Nobody hands out more than they hold. The engine checks it again. */
export function assignableRolesFor(
  { staff }: Pick<SessionSummary, 'staff'>,
  roles: readonly TillRole[],
): RoleChoice[] {
  const held = new Set<string>(staff.permissions);
  const manager = staff.role !== 'cashier';
  const custom = roles.filter(
    ({ status, permissions }) =>
      status === 'active' && (manager || permissions.every((key) => held.has(key))),
  );
  return [
    'cashier',
    ...(manager ? (['admin'] as const) : []),
    ...(held.has('staff.owner') ? (['owner'] as const) : []),
    ...custom.map(({ roleId }) => `custom:${roleId}` as const),
  ];
}
