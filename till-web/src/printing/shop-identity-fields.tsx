import { ICE } from '@kavru/domain/country-packs';
import type { PrinterSettings } from '../api/records/device.ts';
import { sellerIdFields } from '../format/identity-numbers.ts';
import { useLocale } from '../format/locale.ts';
import { currentLanguage, translate } from '../language/translate.ts';
import { Field, Input } from '../ui/forms/fields.tsx';

type Header = PrinterSettings['header'];

/** The shop's address, telephone and registration numbers, for a `FormGrid`. What is emptied is stored as nothing. */
export function ShopIdentityFields({
  header,
  edit,
}: {
  header: Header;
  edit: (changes: Partial<Header>) => void;
}) {
  const { pack } = useLocale();
  return (
    <>
      <Field label={translate('Adresse')} className="col-span-full">
        <Input
          dir={directionOf(header.address)}
          value={header.address ?? ''}
          onChange={({ target }) => edit({ address: target.value || null })}
        />
      </Field>
      <Field label={translate('Téléphone')}>
        <Input
          mono
          dir="ltr"
          value={header.phone ?? ''}
          onChange={({ target }) => edit({ phone: target.value || null })}
        />
      </Field>
      {sellerIdFields(pack, currentLanguage()).map(({ key, label, maxLength }) => (
        <Field key={key} label={label} hint={key === ICE.key && translate('15 chiffres.')}>
          <Input
            mono
            dir="ltr"
            maxLength={maxLength}
            value={header.ids[key] ?? ''}
            onChange={({ target }) => edit({ ids: { ...header.ids, [key]: target.value || null } })}
          />
        </Field>
      ))}
    </>
  );
}

/** What is typed has its own direction; the hint of an empty field has that of the page. */
export function directionOf(text: string | null): 'auto' | undefined {
  return text ? 'auto' : undefined;
}
