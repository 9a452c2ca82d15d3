/*
 * Shows a drawer that takes a name, a role and a PIN typed twice, and adds the person to the team.
 * Submitting checks the name first and the PIN after it, then splits the role choice into its two
 * parts. The request goes through addOnce, which is also given a way to read the names already on
 * the team.
 */
import { useState } from 'react';
import type { PermissionsAnswer } from '../api/records/session.ts';
import { tillApi } from '../api/till-api.ts';
import { translate } from '../language/translate.ts';
import { checkNewPin, NewPinFields, useNewPin } from '../staff/pin-dialogs.tsx';
import { Field, Input } from '../ui/fields.tsx';
import { FormDialog } from '../ui/form-dialog.tsx';
import { useAddOnce } from '../ui/use-add-once.ts';
import { useSubmit } from '../ui/use-submit.ts';
import { parseRoleChoice, type RoleChoice } from './role-choice.ts';
import { RoleField } from './role-field.tsx';

export function AddStaffDrawer({
  catalogue,
  onClose,
  onChanged,
}: {
  catalogue: PermissionsAnswer | undefined;
  onClose: () => void;
  onChanged: () => void;
}) {
  const [typedName, setTypedName] = useState('');
  const [choice, setChoice] = useState<RoleChoice>('cashier');
  const newPin = useNewPin();
  // The check, the request and the success message share this trimmed name, so a name of spaces
  // counts as none.
  const name = typedName.trim();
  const addOnce = useAddOnce(async () => (await tillApi.staff()).map(({ displayName }) => displayName));
  const sending = useSubmit(
    async (): Promise<unknown> => {
      const fault = name ? checkNewPin(newPin.pin, newPin.pin2) : translate('Le nom est obligatoire.');
      // Called even when there is no fault, so that the outcome of this check replaces that of the
      // try before.
      sending.refuse(fault);
      if (fault) return false;
      const { role, roleId } = parseRoleChoice(choice);
      const add = () => tillApi.addStaff(name, role, newPin.pin, roleId ?? undefined);
      // The refresh runs after a failure as well, since a request whose answer got lost may still
      // have added the person.
      return addOnce(name, [choice, newPin.pin], add).finally(onChanged);
    },
    { success: translate("{name} a été ajouté(e) à l'équipe.", { name }), onDone: onClose },
  );

  return (
    <FormDialog
      drawer
      title={translate('Ajouter un membre')}
      sub={translate('Communiquez le code PIN en personne ; il ne sera plus affiché.')}
      action={translate('Ajouter')}
      {...sending}
      onClose={onClose}
    >
      <Field label={translate('Nom')}>
        <Input
          autoFocus
          dir="auto"
          autoComplete="off"
          value={typedName}
          onChange={({ target }) => setTypedName(target.value)}
        />
      </Field>
      <RoleField catalogue={catalogue} value={choice} onChange={setChoice} />
      <NewPinFields {...newPin} labelNew={translate('Code PIN')} />
    </FormDialog>
  );
}
