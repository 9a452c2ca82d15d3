import { tillApi } from '../api/calls/till-api.ts';
import { translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { assertNoFault } from '../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { type Contact, ContactFields, contactFault } from './contact-fields.tsx';

export function NewCustomerDrawer({ onClose, onChanged }: { onClose: () => void; onChanged: () => void }) {
  const draft = useDraft<Contact>({ name: '', phone: '', consent: false });
  const request = useRepeatableRequest();
  const sending = useSubmit(
    async () => {
      assertNoFault(contactFault(draft.values));
      const { name, phone, consent } = draft.values;
      return request
        .book(
          (id) => tillApi.createCustomer(name.trim(), phone.trim() || undefined, consent, id),
          ({ displayName }) => displayName,
        )
        .finally(onChanged);
    },
    { success: translate('Client créé.'), onDone: onClose },
  );

  return (
    <FormDialog
      drawer
      title={translate('Nouveau client')}
      sub={translate("Aucun crédit n'est autorisé tant qu'un gérant n'a pas fixé de plafond.")}
      action={translate('Créer')}
      {...sending}
      onClose={onClose}
    >
      <ContactFields draft={draft} autoFocus />
    </FormDialog>
  );
}
