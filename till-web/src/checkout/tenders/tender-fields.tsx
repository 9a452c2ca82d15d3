import { BANK_NAME_MAX, TENDER_REFERENCE_MAX } from '@kavru/domain/input-limits';
import { MOBILE_MONEY_LABEL, MOBILE_MONEY_REFERENCE_MAX } from '@kavru/domain/mobile-money-statement';
import type { MobileMoneyProvider } from '@kavru/domain/payment-methods';
import { useId } from 'react';
import { currentLocale } from '../../format/locale.ts';
import { translate } from '../../language/translate.ts';
import { ToggleButton } from '../../ui/buttons/toggle-button.tsx';
import { DateField } from '../../ui/forms/date-field.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import type { MobileMoneyEntry } from './mobile-money.ts';
import type { ChequeEntry } from './tenders.ts';

/** Suggestions for Morocco only: any bank can be typed. */
const BANK_NAMES = [
  'Attijariwafa bank',
  'Banque Populaire',
  'Bank of Africa (BMCE)',
  'CIH Bank',
  'Crédit Agricole du Maroc',
  'Crédit du Maroc',
  'Société Générale Maroc',
  'BMCI',
  'Al Barid Bank',
  'CFG Bank',
  'Bank Assafa',
  'Umnia Bank',
];

interface EntryFieldsProps<Entry> {
  value: Entry;
  onChange: (entry: Entry) => void;
  autoFocus?: boolean;
  /** Without hints, for one payment among several. */
  compact?: boolean;
}

/** What is noted from a cheque. */
export function ChequeFields({
  value,
  onChange,
  businessDate,
  autoFocus = false,
  compact = false,
}: EntryFieldsProps<ChequeEntry> & { businessDate: string }) {
  const banks = useId();
  const hint = (text: string) => (compact ? undefined : text);
  return (
    <div
      className={`grid ${compact ? 'grid-cols-2 items-end gap-2 sm:grid-cols-[1fr_1fr_9.5rem]' : 'grid-cols-2 gap-3'}`}
    >
      <Field
        label={translate('Numéro du chèque')}
        hint={hint(translate('Obligatoire — imprimé sur le ticket.'))}
        className={compact ? 'col-span-2 sm:col-span-1' : 'col-span-2'}
      >
        <Input
          mono
          autoFocus={autoFocus}
          inputMode="numeric"
          autoComplete="off"
          maxLength={TENDER_REFERENCE_MAX}
          className="h-11"
          value={value.reference}
          onChange={(event) => onChange({ ...value, reference: event.target.value })}
        />
      </Field>
      <Field label={translate('Banque')} hint={hint(translate('Facultatif.'))}>
        <Input
          dir="auto"
          list={banks}
          autoComplete="off"
          maxLength={BANK_NAME_MAX}
          className="h-11"
          value={value.bank}
          onChange={(event) => onChange({ ...value, bank: event.target.value })}
        />
        <datalist id={banks}>
          {currentLocale().country === 'MA' && BANK_NAMES.map((bank) => <option key={bank} value={bank} />)}
        </datalist>
      </Field>
      <Field label={translate('À encaisser le')} hint={hint(translate('Vide = encaissement immédiat.'))}>
        <DateField
          min={businessDate}
          className="h-11 px-2"
          value={value.dueDate}
          onChange={(dueDate) => onChange({ ...value, dueDate })}
        />
      </Field>
    </div>
  );
}

/** Which operator brought the money, and under which reference it can be found. */
export function MobileMoneyFields({
  value,
  onChange,
  providers,
  autoFocus = false,
  compact = false,
}: EntryFieldsProps<MobileMoneyEntry> & { providers: readonly MobileMoneyProvider[] }) {
  return (
    <div className="space-y-3">
      <fieldset>
        <legend className="mb-1 font-semibold text-sm">{translate('Opérateur')}</legend>
        <div className="grid grid-cols-[repeat(auto-fit,minmax(7rem,1fr))] gap-2">
          {providers.map((provider) => (
            <ToggleButton
              key={provider}
              pressed={provider === value.provider}
              onClick={() => onChange({ ...value, provider })}
            >
              {MOBILE_MONEY_LABEL[provider]}
            </ToggleButton>
          ))}
        </div>
      </fieldset>
      <Field
        label={translate('Référence de la transaction')}
        hint={
          compact ? undefined : translate('Lisez la référence sur le téléphone du client ou sur le vôtre.')
        }
      >
        <Input
          mono
          autoFocus={autoFocus}
          autoCapitalize="none"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          maxLength={MOBILE_MONEY_REFERENCE_MAX}
          className="h-11"
          value={value.reference}
          onChange={(event) => onChange({ ...value, reference: event.target.value })}
        />
      </Field>
    </div>
  );
}
