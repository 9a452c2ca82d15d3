import { type ReactNode, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import { currencyUnit, useLocale } from '../format/locale.ts';
import { readPrice } from '../format/typed-values.ts';
import { translate } from '../language/translate.ts';
import { ActionForm } from '../ui/forms/action-form.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { CashField } from './cash-field.tsx';

/** Opens the till with the money that lies in its drawer. An empty field is an empty drawer. */
export function OpeningFloatForm({
  onOpened,
  success,
  className = '',
  children,
}: {
  onOpened: () => Promise<void>;
  /** The words of the toast, if the screen does not show by itself that the till is open. */
  success?: string;
  className?: string;
  children: ReactNode;
}) {
  const { scale } = useLocale();
  const [typed, setTyped] = useState('');
  const openingFloat = typed.trim() === '' ? '0' : readPrice(typed, scale);
  const opening = useSubmit(
    async () => {
      if (openingFloat === null) return false;
      await tillApi.openShift(openingFloat);
      await onOpened();
    },
    { ...(success !== undefined && { success }) },
  );

  return (
    <ActionForm
      action={translate('Ouvrir la caisse')}
      ready={openingFloat !== null}
      className={className}
      {...opening}
    >
      {children}
      <CashField
        label={translate('Fond de caisse ({currency})', { currency: currencyUnit() })}
        value={typed}
        onChange={setTyped}
      />
    </ActionForm>
  );
}
