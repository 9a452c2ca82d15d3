/*
 * Creates or edits one profile that says where a scale label holds its item code and its price or
 * weight. The draft starts from the given profile or from defaults for a new one, and the fields
 * write to it piece by piece. Submitting sends the draft with the profile id through a repeatable
 * request. On success the parent reloads and then closes the form; a refusal is shown above the
 * buttons and the draft stays.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { tillApi } from '../../api/calls/till-api.ts';
import type { BarcodeProfile } from '../../api/records/catalogue.ts';
import { currentLocale } from '../../format/locale.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input, Select } from '../../ui/forms/fields.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { Alert } from '../../ui/notices.tsx';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';

/**
 * The fields that share one kind of input, holding a number or, while cleared, an empty text.
 */
type Position = 'itemStart' | 'itemLength' | 'valueStart' | 'valueLength' | 'valueDecimals';

/** An emptied position is sent empty, and refused as missing: 0 would be a position. */
type ProfileDraft = Omit<BarcodeProfile, Position | 'profileId'> & Record<Position, number | ''>;

/**
 * Starts count from 0. In 2000770012355 these defaults take 2 as the prefix, 00077 as the item at
 * places 1 to 5, and 01235 as the value at places 7 to 11. The decimals are not listed because
 * they depend on the locale and are added when the form opens.
 */
const NEW_BARCODE_PROFILE = {
  name: '',
  prefix: '2',
  itemStart: 1,
  itemLength: 5,
  valueKind: 'price',
  valueStart: 7,
  valueLength: 5,
  priceCheckDigit: false,
  active: true,
} as const;

/**
 * A price takes the number of decimals of the current locale's currency, and a weight takes the
 * scale used for quantities.
 */
const usualDecimals = (kind: BarcodeProfile['valueKind']) =>
  kind === 'price' ? currentLocale().scale : QUANTITY_SCALE;
/**
 * Returns an empty text when there is no digit, so a caller that turns it into a number must deal
 * with an emptied field first.
 */
const digitsOf = (text: string) => text.replace(/[^0-9]/g, '');

export function ProfileForm({
  profile,
  onSaved,
  onClose,
}: {
  profile: BarcodeProfile | undefined;
  onSaved: () => void;
  onClose: () => void;
}) {
  // An existing profile brings its own decimals along; the usual ones are filled in just for a new
  // profile, whose kind starts as price.
  const draft = useDraft<ProfileDraft>(
    profile ?? { ...NEW_BARCODE_PROFILE, valueDecimals: usualDecimals('price') },
  );
  const request = useRepeatableRequest();
  // The draft of an existing profile also contains its id. The id handed over by the request is
  // written after the spread so that it is the one sent. A new profile has no id to pass in, and
  // its id is read from the answer.
  const { busy, refusal, submit } = useSubmit(
    () =>
      request.save(
        profile?.profileId,
        (profileId, requestId) => tillApi.saveBarcodeProfile({ ...draft.values, profileId }, requestId),
        (made) => made.profileId,
      ),
    {
      success: translate("Profil d'étiquette enregistré."),
      // The list is asked to reload before the form goes away.
      onDone() {
        onSaved();
        onClose();
      },
    },
  );
  return (
    <form className="grid grid-cols-1 gap-4" onSubmit={submit}>
      <p className="text-ink-soft text-sm">
        {translate(
          'Positions comptées à partir de 0 sur les 13 chiffres EAN-13 (le 13e est la clé de contrôle, toujours vérifiée).',
        )}
      </p>
      <ProfileFields {...draft} />
      {refusal && <Alert>{refusal}</Alert>}
      <div className="flex gap-2">
        <Button type="submit" variant="primary" size="touch" loading={busy}>
          {translate('Enregistrer')}
        </Button>
        <Button variant="ghost" size="touch" onClick={onClose}>
          {translate('Annuler')}
        </Button>
      </div>
    </form>
  );
}

function ProfileFields({ values, change, text }: Draft<ProfileDraft>) {
  // Builds the field for one position. An emptied field is kept as an empty text before any
  // conversion, because Number would turn it into 0; "07" becomes 7 and is shown as 7.
  const position = (name: Position, label: string) => (
    <AmountField
      label={label}
      scale={0}
      inputMode="numeric"
      value={String(values[name])}
      onChange={(typed) => change({ [name]: typed === '' ? '' : Number(digitsOf(typed)) })}
    />
  );
  return (
    <FormGrid>
      <Field label={translate('Nom')}>
        <Input autoFocus dir="auto" placeholder={translate('Balance rayon fruits')} {...text('name')} />
      </Field>
      <AmountField
        label={translate('Préfixe')}
        scale={0}
        inputMode="numeric"
        value={values.prefix}
        onChange={(typed) => change({ prefix: digitsOf(typed).slice(0, 3) })}
      />
      {position('itemStart', translate('Code article : début'))}
      {position('itemLength', translate('Code article : longueur'))}
      <Field label={translate('Type de valeur')} className="col-span-full">
        <Select
          value={values.valueKind}
          onChange={({ target }) => {
            // The select offers two values, and this comparison narrows its plain string to them
            // without a cast.
            const valueKind = target.value === 'price' ? 'price' : 'weight';
            // Both change together, so a price's decimals never remain on a weight. A number of
            // decimals typed earlier is replaced by the usual one for the new kind.
            change({ valueKind, valueDecimals: usualDecimals(valueKind) });
          }}
        >
          <option value="price">{translate('Prix (centimes)')}</option>
          <option value="weight">{translate('Poids (grammes)')}</option>
        </Select>
      </Field>
      {position('valueStart', translate('Valeur : début'))}
      {position('valueLength', translate('Valeur : longueur'))}
      {position('valueDecimals', translate('Décimales'))}
      <div className="col-span-full">
        <CheckField
          checked={values.priceCheckDigit}
          onChange={({ target }) => change({ priceCheckDigit: target.checked })}
        >
          {translate('Clé de contrôle de la valeur juste avant (valeur à 4 chiffres)')}
        </CheckField>
        <CheckField checked={values.active} onChange={({ target }) => change({ active: target.checked })}>
          {translate('Actif')}
        </CheckField>
      </div>
    </FormGrid>
  );
}
