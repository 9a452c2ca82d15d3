import { PERMISSION_AREAS, PERMISSION_LABELS } from './permission-catalogue.ts';
import { BUILT_IN_HOLDERS } from './permission-keys.ts';

export type PermissionKey = keyof typeof BUILT_IN_HOLDERS;
type PermissionAreaKey = (typeof PERMISSION_AREAS)[number]['key'];

interface PermissionArea {
  key: PermissionAreaKey;
  fr: string;
  ar: string;
}

export interface PermissionEntry {
  key: PermissionKey;
  area: PermissionAreaKey;
  fr: string;
  ar: string;
  builtIn: 'admin' | 'all' | 'owner';
}

/** What decides over a cashier's permissions: the custom role as the till keeps it. */
export interface CustomRole {
  status: string;
  permissions: readonly string[];
}

export interface PermissionCatalogue {
  areas: PermissionArea[];
  permissions: (PermissionEntry & { assignable: boolean })[];
}

/** The longest name of a custom role, counted after trimming. */
export const ROLE_NAME_MAX = 60;

const keysWhere = (holds: (builtIn: PermissionEntry['builtIn']) => boolean): readonly PermissionKey[] =>
  Object.freeze(
    (Object.keys(BUILT_IN_HOLDERS) as PermissionKey[]).filter((key) => holds(BUILT_IN_HOLDERS[key])),
  );

/** The owner's permissions: the whole catalogue. */
export const ALL = keysWhere(() => true);

/** The admin's permissions. */
export const ADMIN = keysWhere((builtIn) => builtIn !== 'owner');

/** What every cashier without a custom role may do. Any other key demands a second factor at sign-in. */
export const BASELINE_PERMISSIONS = keysWhere((builtIn) => builtIn === 'all');

export function isPermission(k: unknown): k is PermissionKey {
  return typeof k === 'string' && Object.hasOwn(BUILT_IN_HOLDERS, k);
}

export function permissionDef(k: string): PermissionEntry | undefined {
  return isPermission(k) ? entryOf(k) : undefined;
}

function entryOf(key: PermissionKey): PermissionEntry {
  return { key, ...PERMISSION_LABELS[key], builtIn: BUILT_IN_HOLDERS[key] };
}

/** Whether a custom role may hold the key. */
export function assignablePermission(k: string): k is PermissionKey {
  return isPermission(k) && BUILT_IN_HOLDERS[k] !== 'owner';
}

export function isBaselinePermission(k: string): boolean {
  return isPermission(k) && BUILT_IN_HOLDERS[k] === 'all';
}

/** The given keys that demand a second factor, in the given order. */
export function privilegedPermissions(keys: Iterable<string>): PermissionKey[] {
  return [...keys].filter(isPermission).filter((key) => !isBaselinePermission(key));
}

export function builtInPermissions(role: string): readonly PermissionKey[] {
  if (role === 'owner') return ALL;
  return role === 'admin' ? ADMIN : BASELINE_PERMISSIONS;
}

/**
 * The keys an account holds. An active custom role replaces the cashier's baseline instead of adding to it;
 * a key in it that only the owner may hold, or that this build does not know, counts for nothing.
 */
export function effectivePermissions(role: string, customRole?: CustomRole | null): Set<PermissionKey> {
  if (role !== 'cashier' || customRole?.status !== 'active') return new Set(builtInPermissions(role));
  return new Set(customRole.permissions.filter(assignablePermission));
}

/** The catalogue keys among `keys`, once each, in catalogue order. */
export function sortPermissions(keys: Iterable<string>): PermissionKey[] {
  const given = new Set(keys);
  return ALL.filter((key) => given.has(key));
}

/** What the staff screens need to show and edit roles. */
export function permissionCatalogue(): PermissionCatalogue {
  return {
    areas: PERMISSION_AREAS.map((area) => ({ ...area })),
    permissions: ALL.map((key) => ({ ...entryOf(key), assignable: assignablePermission(key) })),
  };
}
