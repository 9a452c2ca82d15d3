import { ANONYMISE_WORD } from '@kavru/domain/input-limits';
import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { CustomerWithBalance } from '../api/records/customers.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { balanceSide } from '../customers/balance.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';

export function AnonymizeDialog({
  customer,
  onClose,
  onDone,
}: {
  customer: CustomerWithBalance;
  onClose: () => void;
  onDone: () => void;
}) {
  const { me } = useSession();
  const toast = useToast();
  const [word, setWord] = useState('');
  const [reason, setReason] = useState('');
  const even = balanceSide(customer.balance) === 'zero';
  const blocked = !even && !sessionHas(me, 'customer.anonymize_balance');
  const ready = !blocked && word.trim() === ANONYMISE_WORD && (even || reason.trim() !== '');
  const sending = useSubmit(
    async () => {
      const { pseudonym } = await tillApi.anonymizeCustomer(customer.customerId, word.trim(), reason.trim());
      toast(translate('Client anonymisé : il apparaît désormais comme {name}.', { name: pseudonym }));
    },
    { onDone },
  );

  return (
    <FormDialog
      title={translate('Anonymiser ce client')}
      action={translate('Anonymiser définitivement')}
      variant="danger"
      ready={ready}
      {...sending}
      onClose={onClose}
    >
      <p>
        {translate(
          'Le nom, le téléphone et les notes libres seront remplacés définitivement par un pseudonyme. Les ventes, le carnet et le solde restent exacts. Cette action est irréversible.',
        )}
      </p>
      {!even && <Alert tone="warn">{balanceWarning(customer.balance)}</Alert>}
      {blocked && (
        <Alert>
          {translate("Seul le propriétaire peut anonymiser un client dont le solde n'est pas nul.")}
        </Alert>
      )}
      {!even && !blocked && (
        <Field
          label={translate('Motif (obligatoire)')}
          hint={translate("Exemple : demande d'effacement du client. N'écrivez pas son nom.")}
        >
          <Input
            dir="auto"
            autoComplete="off"
            value={reason}
            onChange={({ target }) => setReason(target.value)}
          />
        </Field>
      )}
      <Field label={translate('Tapez {word} pour confirmer', { word: ANONYMISE_WORD })}>
        <Input
          mono
          dir="ltr"
          autoComplete="off"
          value={word}
          onChange={({ target }) => setWord(target.value)}
        />
      </Field>
    </FormDialog>
  );
}

function balanceWarning(balance: string): string {
  const values = { amount: formatDecimal(balance.replace('-', '')), currency: currencyUnit() };
  return balanceSide(balance) === 'owes'
    ? translate(
        'Ce client doit encore {amount} {currency}. La dette reste due et visible sous le pseudonyme : seule son identité disparaît.',
        values,
      )
    : translate('Ce client a un avoir de {amount} {currency}, conservé sous le pseudonyme.', values);
}
