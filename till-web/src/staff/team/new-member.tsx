/*
 * Adds a staff member from a name, a role and a PIN typed twice. On submit the input is checked
 * first, then the role choice is split into the two fields the till expects, and the request goes
 * out with an id supplied by the repeatable request.
 */
import { useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { PermissionsAnswer } from '../../api/records/session.ts';
import { translate } from '../../language/translate.ts';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { assertNoFault } from '../../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { checkNewPin, NewPinFields, useNewPin } from '../pin-dialogs.tsx';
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
  // Starts from the built-in role with the fewest rights.
  const [choice, setChoice] = useState<RoleChoice>('cashier');
  const newPin = useNewPin();
  // A name made of spaces counts as empty, and the trimmed form is both sent and shown in the
  // success message.
  const name = typedName.trim();
  const request = useRepeatableRequest();
  const sending = useSubmit(
    async () => {
      // The PIN is checked only once there is a name, so one fault is told at a time. Throwing
      // inside the async function turns a fault into a rejected promise, and no request is sent.
      assertNoFault(name ? checkNewPin(newPin.pin, newPin.pin2) : translate('Le nom est obligatoire.'));
      const { role, roleId } = parseRoleChoice(choice);
      // A choice of "custom:x" becomes role "cashier" with roleId "x"; a built-in role leaves the
      // roleId field out.
      const member = { displayName: name, role, pin: newPin.pin, ...(roleId && { roleId }) };
      // With finally, onChanged runs after a failure too: a request whose answer was lost may
      // still have added the member. The outcome itself passes through unchanged.
      return request
        .book(
          (id) => tillApi.addStaff(member, id),
          ({ displayName }) => displayName,
        )
        .finally(onChanged);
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
