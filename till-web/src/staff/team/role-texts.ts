/*
 * Puts roles and permissions into words: the label in the staff list, the hint under the role
 * field and the account of how a custom role differs from a plain cashier. It also decides which
 * members need a second factor. Custom roles are looked up in the catalogue, and the functions
 * that may be called before it has loaded accept undefined.
 */
import { BASELINE_PERMISSIONS, privilegedPermissions } from '@kavru/domain/staff/permissions';
import type { PermissionsAnswer, StaffMember, TillRole } from '../../api/records/session.ts';
import { currentLanguage, markTranslatable, translate } from '../../language/translate.ts';
import { ROLE_LABELS } from '../person.tsx';
import { parseRoleChoice, type RoleChoice, roleChoiceOf } from './role-choice.ts';

/**
 * Holds the French texts, which roleHint translates at the moment it shows them.
 */
const BUILT_IN_HINTS = markTranslatable({
  cashier: 'Vend, encaisse et retourne. Pas de remises, de mouvements de caisse ni de réglages.',
  admin:
    'Tout, sauf ce qui est réservé au propriétaire. La double authentification sera exigée à la première connexion.',
  owner: 'Accès complet. La double authentification sera exigée à la première connexion.',
});

export function staffRoleLabel({ role, roleId, roleName, roleDeleted }: StaffMember): string {
  // A custom role counts only on a cashier, so any other role shows its built-in label even if a
  // roleId is present.
  if (role !== 'cashier' || !roleId) return ROLE_LABELS[role];
  return roleName && !roleDeleted
    ? roleName
    : translate('Caissier (rôle « {name} » supprimé)', { name: roleName ?? '—' });
}

export function customRoleOf(
  choice: RoleChoice,
  catalogue: PermissionsAnswer | undefined,
): TillRole | undefined {
  const { roleId } = parseRoleChoice(choice);
  // A built-in choice has roleId null and matches no entry, so it gives undefined just as a
  // missing catalogue does.
  return catalogue?.roles.find((role) => role.roleId === roleId);
}

/** Whoever may do more than a plain cashier signs in with a second factor. */
export function needsSecondFactor(member: StaffMember, catalogue: PermissionsAnswer | undefined): boolean {
  // Going through roleChoiceOf matters: a deleted custom role comes back as "cashier", so its
  // former extra rights no longer ask for a second factor.
  const custom = customRoleOf(roleChoiceOf(member), catalogue);
  return member.role !== 'cashier' || privilegedPermissions(custom?.permissions ?? []).length > 0;
}

/** A custom role told by how it differs from a plain cashier. */
export function roleDescription(permissions: readonly string[], catalogue: PermissionsAnswer): string {
  // Both lists are joined texts, and an empty one means there is no difference on that side; the
  // branches below rest on that.
  const extra = labelsOf(privilegedPermissions(permissions), catalogue);
  const missing = labelsOf(
    BASELINE_PERMISSIONS.filter((key) => !permissions.includes(key)),
    catalogue,
  );
  if (missing && extra) {
    return translate('Comme un caissier, sauf : {missing} ; et en plus : {list}.', { missing, list: extra });
  }
  if (missing) return translate('Comme un caissier, sauf : {list}.', { list: missing });
  return extra
    ? translate('Comme un caissier, et en plus : {list}.', { list: extra })
    : translate('Comme un caissier.');
}

export function roleHint(choice: RoleChoice, catalogue: PermissionsAnswer | undefined): string {
  const { role, roleId } = parseRoleChoice(choice);
  if (roleId === null) return translate(BUILT_IN_HINTS[role]);
  const custom = customRoleOf(choice, catalogue);
  // Gives no hint rather than a wrong one while the role cannot be found.
  if (!custom || !catalogue) return '';
  const description = roleDescription(custom.permissions, catalogue);
  // The same test as in needsSecondFactor, so the hint and the badge in the list agree.
  return privilegedPermissions(custom.permissions).length > 0
    ? `${description} ${translate('La double authentification sera exigée à la première connexion.')}`
    : description;
}

function labelsOf(keys: readonly string[], catalogue: PermissionsAnswer): string {
  return keys
    .flatMap((key) => catalogue.permissions.find((permission) => permission.key === key) ?? [])
    .map(permissionLabel)
    .join(' · ');
}

/** The catalogue of permissions brings its own Arabic; its English stands with the translations. */
function permissionLabel({ fr, ar }: { fr: string; ar: string }): string {
  const key = `perm::${fr}`;
  return currentLanguage() === 'ar' ? ar : translate(key);
}
