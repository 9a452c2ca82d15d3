import { tillApi } from '../api/calls/till-api.ts';
import { translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { useRequestWithoutId } from '../ui/sending/request-without-id.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { type Contact, ContactFields, contactFault } from './contact-fields.tsx';

const listCustomers = async () =>
  (await tillApi.customers()).map(({ customerId, displayName }) => ({ id: customerId, mark: displayName }));

export function NewCustomerDrawer({ onClose, onChanged }: { onClose: () => void; onChanged: () => void }) {
  const draft = useDraft<Contact>({ name: '', phone: '', consent: false });
  const request = useRequestWithoutId();
  const sending = useSubmit(
    async (): Promise<unknown> => {
      const fault = contactFault(draft.values);
      sending.refuse(fault);
      if (fault) return false;
      const { name, phone, consent } = draft.values;
      const create = () => tillApi.createCustomer(name.trim(), phone.trim() || undefined, consent);
      return request
        .send({ list: listCustomers, mark: name.trim(), typed: phone.trim(), post: create })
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
