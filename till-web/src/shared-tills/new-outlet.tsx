/*
 * Asks for the type and name of a new outlet and sends them to the multi-outlet API. The choice of
 * type changes the labels and the success message along with the value sent. A success closes the
 * dialog, while the caller is told to refresh after every attempt.
 */
import { useState } from 'react';
import { multiOutletApi } from '../api/calls/outlet-api.ts';
import { translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';

export function AddOutletDialog({ onClose, onChanged }: { onClose: () => void; onChanged: () => void }) {
  const [kind, setKind] = useState<'store' | 'warehouse'>('store');
  const [typedName, setTypedName] = useState('');
  // Used for the readiness check, the request and the message alike: ' Maarif ' is sent as
  // 'Maarif', and spaces alone leave the form not ready.
  const name = typedName.trim();
  const store = kind === 'store';
  // Supplies the id that goes to `addOutlet` beside the name and type.
  const request = useRepeatableRequest();
  // `onChanged` runs in `finally` because a failed call may still have created the outlet, for
  // example when only its answer was lost. The failure itself passes through, so `useSubmit` does
  // not take it for a success.
  const sending = useSubmit(
    () =>
      request
        .book(
          (id) => multiOutletApi.addOutlet({ name, kind }, id),
          (made) => made.name,
        )
        .finally(() => void onChanged()),
    {
      success: translate(store ? 'Magasin « {name} » ajouté.' : 'Entrepôt « {name} » ajouté.', { name }),
      onDone: onClose,
    },
  );

  // Switching the type changes the wording but keeps the name already typed, as the two are
  // separate states.
  return (
    <FormDialog
      title={translate('Ajouter un magasin')}
      action={translate('Ajouter')}
      ready={name !== ''}
      {...sending}
      onClose={onClose}
    >
      <ChoiceButtons
        label={translate('Type')}
        choices={[
          { value: 'store', label: translate('Magasin') },
          { value: 'warehouse', label: translate('Entrepôt') },
        ]}
        value={kind}
        onChange={setKind}
      />
      <Field label={translate(store ? 'Nom du magasin' : "Nom de l'entrepôt")}>
        <Input
          autoFocus
          autoComplete="off"
          placeholder={translate(store ? 'Ex. : Magasin Maarif' : 'Ex. : Dépôt Ain Sebaa')}
          value={typedName}
          onChange={({ target }) => setTypedName(target.value)}
        />
      </Field>
      {/* Keeps its place, so that the dialog does not move under the finger that chooses. */}
      <p className={`text-ink-soft text-sm ${store ? 'invisible' : ''}`}>
        {translate(
          "Un entrepôt stocke et reçoit des transferts comme un magasin, mais sans caisse : la caisse qui le rejoint n'affiche pas l'écran de vente.",
        )}
      </p>
    </FormDialog>
  );
}
