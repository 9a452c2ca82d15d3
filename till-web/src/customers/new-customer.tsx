import { tillApi } from '../api/till-api.ts';
import { translate } from '../language/translate.ts';
import { FormDialog } from '../ui/form-dialog.tsx';
import { useAddOnce } from '../ui/use-add-once.ts';
import { useDraft } from '../ui/use-draft.ts';
import { useSubmit } from '../ui/use-submit.ts';
import { type Contact, ContactFields, contactFault } from './contact-fields.tsx';

export function NewCustomerDrawer({ onClose, onChanged }: { onClose: () => void; onChanged: () => void }) {
  const draft = useDraft<Contact>({ name: '', phone: '', consent: false });
  const addOnce = useAddOnce(async () => (await tillApi.customers()).map(({ displayName }) => displayName));
  const sending = useSubmit(
    async (): Promise<unknown> => {
      const fault = contactFault(draft.values);
      sending.refuse(fault);
      if (fault) return false;
      const { name, phone, consent } = draft.values;
      const create = () => tillApi.createCustomer(name.trim(), phone.trim() || undefined, consent);
      return addOnce(name.trim(), phone.trim(), create).finally(onChanged);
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
