import type { Role, SessionSummary, StaffMember, TillRole } from '../../api/records/session.ts';
import { sessionHas } from '../../api/session.ts';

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
  me: Pick<SessionSummary, 'staff'>,
  roles: readonly TillRole[],
): RoleChoice[] {
  const manager = me.staff.role !== 'cashier';
  // Whoever is no manager is here through a custom role, and only that comes with a list.
  const held = new Set<string>(me.staff.permissions);
  const custom = roles.filter(
    ({ status, permissions }) =>
      status === 'active' && (manager || permissions.every((key) => held.has(key))),
  );
  return [
    'cashier',
    ...(manager ? (['admin'] as const) : []),
    ...(sessionHas(me, 'staff.owner') ? (['owner'] as const) : []),
    ...custom.map(({ roleId }) => `custom:${roleId}` as const),
  ];
}
