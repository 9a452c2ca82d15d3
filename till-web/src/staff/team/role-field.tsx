/*
 * Lets the signed-in person choose a role among those they may hand out, with a hint on what the
 * chosen one allows. The parent holds the value; the options are worked out anew at each drawing
 * from the session, the catalogue and the member being edited.
 */
import type { PermissionsAnswer, StaffMember } from '../../api/records/session.ts';
import { useSession } from '../../api/session.ts';
import { translate } from '../../language/translate.ts';
import { Field, Select } from '../../ui/forms/fields.tsx';
import { ROLE_LABELS } from '../person.tsx';
import { assignableRolesFor, parseRoleChoice, type RoleChoice, roleChoiceOf } from './role-choice.ts';
import { customRoleOf, roleHint } from './role-texts.ts';

/** The roles that the signed-in person may hand out, and below them what the chosen one allows. */
export function RoleField({
  catalogue,
  member,
  value,
  onChange,
}: {
  catalogue: PermissionsAnswer | undefined;
  /** Whose role is changed: the one they have is offered in any case. */
  member?: StaffMember;
  value: RoleChoice;
  onChange: (choice: RoleChoice) => void;
}) {
  // Without a catalogue there are no custom roles to offer, only built-in ones.
  const assignable = assignableRolesFor(useSession().me, catalogue?.roles ?? []);
  // The Set removes the double when the member's role is assignable anyway. When an admin edits an
  // owner, "owner" is added to the list; without it the select would hold a value that none of its
  // options has.
  const offered = [...new Set(member ? [...assignable, roleChoiceOf(member)] : assignable)];
  // Custom roles are told apart by their roleId, as the built-in ones parse to null.
  const custom = offered.filter((choice) => parseRoleChoice(choice).roleId !== null);
  return (
    <Field label={translate('Rôle')} hint={roleHint(value, catalogue)}>
      <Select value={value} onChange={({ target }) => onChange(target.value as RoleChoice)}>
        {(['cashier', 'admin', 'owner'] as const)
          .filter((role) => offered.includes(role))
          .map((role) => (
            <option key={role} value={role}>
              {ROLE_LABELS[role]}
            </option>
          ))}
        {custom.length > 0 && (
          <optgroup label={translate('Rôles personnalisés')}>
            {custom.map((choice) => (
              <option key={choice} value={choice}>
                {customRoleOf(choice, catalogue)?.name ?? member?.roleName ?? '—'}
              </option>
            ))}
          </optgroup>
        )}
      </Select>
    </Field>
  );
}
