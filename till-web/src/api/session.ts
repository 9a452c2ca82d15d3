import { builtInPermissions, type PermissionKey } from '@kavru/domain/staff/permissions';
import { createContext, useContext } from 'react';
import type { Role, SessionSummary } from './records/session.ts';

export interface Session {
  me: SessionSummary;
  /** Completes when the summary is loaded anew. */
  refresh: () => Promise<void>;
  /** Completes when nobody is signed in any more, or the user changed their mind. */
  logout: () => Promise<void>;
}

export const SessionContext = createContext<Session | null>(null);

export function useSession(): Session {
  const session = useContext(SessionContext);
  if (!session) throw new Error('only pages of a signed-in till may read the session');
  return session;
}

/** Whether the signed-in person may do something. The engine checks it again. */
export function sessionHas(me: Pick<SessionSummary, 'staff'>, key: PermissionKey): boolean {
  const { permissions, role } = me.staff;
  return permissions ? permissions.includes(key) : roleGrants(role, key);
}

export function sessionHasAny(me: Pick<SessionSummary, 'staff'>, keys: readonly PermissionKey[]): boolean {
  return keys.some((key) => sessionHas(me, key));
}

/** Whether a built-in role holds the permission without a custom role. */
export function roleGrants(role: Role, key: PermissionKey): boolean {
  return builtInPermissions(role).includes(key);
}
