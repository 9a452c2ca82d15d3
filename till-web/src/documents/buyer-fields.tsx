/*
 * Draws the fields that say whom a document is made out to, and tells whether they are complete.
 * The caller owns both the draft and the chosen customer id; the fields write through the draft's
 * own methods. Choosing a registered customer looks through the documents already issued and fills
 * the draft from what they hold. That lookup takes time, so its answer is dropped when the user
 * has typed or chosen something else meanwhile.
 */
import { ICE, isValidIdentity } from '@kavru/domain/country-packs';
import { BUYER_TEXT_MAX } from '@kavru/domain/input-limits';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { documentsApi } from '../api/calls/documents-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { SalesDocument } from '../api/records/documents.ts';
import { buyerIdDefs, idDefLabel } from '../format/identity-numbers.ts';
import { useLocale } from '../format/locale.ts';
import { currentLanguage, translate } from '../language/translate.ts';
import { Field, FormGrid, Input, Select } from '../ui/forms/fields.tsx';
import type { Draft } from '../ui/forms/use-draft.ts';

/**
 * Required removes the optional marks, so each input has a value to show from the start.
 */
export type Buyer = Required<SalesDocument['buyer']>;

/**
 * Also the base when a customer fills the form, so that no number of the previous buyer stays
 * behind.
 */
export const EMPTY_BUYER: Buyer = { name: '', ice: '', taxId: '', rc: '', ids: {}, address: '', phone: '' };

/** People copy it in groups of digits. */
function isIceOrEmpty(ice: string): boolean {
  // Spaces are removed for this test only; the draft keeps the number as it was typed.
  return ice === '' || isValidIdentity(ICE, ice.replace(/\s/g, ''));
}

/**
 * The ICE may be left empty but not half typed, even where no name is required. The other numbers
 * do not hold the form back.
 */
export function isBuyerComplete({ name, ice }: Buyer, nameRequired: boolean): boolean {
  return (!nameRequired || name.trim() !== '') && isIceOrEmpty(ice);
}

interface BuyerFieldsProps {
  buyer: Draft<Buyer>;
  /**
   * Null stands for free entry, without a registered customer.
   */
  customerId: string | null;
  onCustomer: (customerId: string | null) => void;
  nameRequired: boolean;
}

/** Whom a document is made out to. */
export function BuyerFields({ buyer, nameRequired, ...choice }: BuyerFieldsProps) {
  return (
    <FormGrid>
      <CustomerChoice buyer={buyer} {...choice} />
      <Field
        label={nameRequired ? translate('Raison sociale ou nom') : translate('Nom (facultatif)')}
        className="col-span-full"
      >
        <Input autoFocus dir="auto" maxLength={BUYER_TEXT_MAX.name} {...buyer.text('name')} />
      </Field>
      <BuyerNumbers buyer={buyer} />
      <Field label={translate('Téléphone')}>
        <Input mono dir="ltr" type="tel" maxLength={BUYER_TEXT_MAX.phone} {...buyer.text('phone')} />
      </Field>
      <Field label={translate('Adresse')} className="col-span-full">
        <Input dir="auto" maxLength={BUYER_TEXT_MAX.address} {...buyer.text('address')} />
      </Field>
    </FormGrid>
  );
}

/** Fills the fields from the customer's latest document. */
function CustomerChoice({ buyer, customerId, onCustomer }: Omit<BuyerFieldsProps, 'nameRequired'>) {
  const { data: customers = [], loading } = useApiData(() => tillApi.customers());
  // `choose` waits for a request, and its own variables still date from the render that started
  // it. This ref lets it see the current ones afterwards.
  const latest = useRef({ customerId, typed: buyer.values });
  latest.current = { customerId, typed: buyer.values };

  async function choose(chosenId: string): Promise<void> {
    // The free entry option has an empty value, which is passed on as null.
    onCustomer(chosenId || null);
    // A forgotten customer's earlier documents still bear their name.
    const customer = customers.find((one) => one.customerId === chosenId && one.active);
    // Free entry leaves the fields as they are, so switching to it does not lose what is in them.
    if (!customer) return;
    // Kept to be compared by identity after the request: another object then means that the draft
    // has changed.
    const typed = buyer.values;
    // A failed request counts as no documents, and the form still gets the customer's name and
    // phone.
    const { documents } = await documentsApi.list().catch(() => ({ documents: [] }));
    // What was typed or chosen meanwhile is newer than this answer.
    if (latest.current.customerId !== chosenId || latest.current.typed !== typed) return;
    // The first match wins, so the answer's order decides which document counts as the latest.
    // Documents without a buyer name are passed over.
    const known = documents.find((one) => one.customerId === chosenId && one.buyer.name)?.buyer;
    // Later spreads win: blanks first, then the customer's name and phone, then the buyer of the
    // document found. When none was found, `known` is undefined and spreads nothing.
    buyer.change({ ...EMPTY_BUYER, name: customer.displayName, phone: customer.phone ?? '', ...known });
  }

  // The sale or the ticket may have named the customer already.
  const [untouched] = useState(buyer.values);
  // An effect event reads the current props, so the effect below need not run again each time the
  // draft changes.
  const fillAtFirst = useEffectEvent(() => {
    // Comparing with the values of the first render protects anything typed while the customers
    // were loading.
    if (customerId !== null && buyer.values === untouched) void choose(customerId);
  });
  // Waits for the customers, because `choose` looks the id up among them and would give up on an
  // empty list.
  useEffect(() => {
    if (!loading) fillAtFirst();
  }, [loading]);

  // Hides the choice once it is known that there is nobody to choose. While loading, the field
  // stays in place.
  if (!loading && customers.length === 0) return null;
  return (
    <Field
      label={translate('Client enregistré')}
      hint={translate('Facultatif — remplit les champs ci-dessous.')}
      className="col-span-full"
    >
      <Select value={customerId ?? ''} onChange={(event) => void choose(event.target.value)}>
        <option value="">{translate('— Saisie libre —')}</option>
        {customers
          .filter((one) => one.active)
          .map((one) => (
            <option key={one.customerId} value={one.customerId}>
              {one.displayName}
            </option>
          ))}
      </Select>
    </Field>
  );
}

/** Morocco's numbers have fields of their own. Elsewhere the engine keeps only those that the country's pack names. */
function BuyerNumbers({ buyer }: { buyer: Draft<Buyer> }) {
  // The pack decides the layout: with one, its definitions produce the fields and values go into
  // `ids`; without one, the fixed fields below write to the draft's own properties.
  const { pack } = useLocale();
  const { ice, ids } = buyer.values;
  if (pack) {
    // `ids` is replaced as a whole on each keystroke, so the other numbers are copied along. A
    // number not yet entered has no key and is shown as empty text.
    return buyerIdDefs(pack).map((definition) => (
      <Field key={definition.key} label={idDefLabel(definition, currentLanguage())}>
        <Input
          mono
          dir="ltr"
          maxLength={40}
          value={ids[definition.key] ?? ''}
          onChange={({ target }) => buyer.change({ ids: { ...ids, [definition.key]: target.value } })}
        />
      </Field>
    ));
  }
  // The ICE input takes 20 characters for 15 digits, which leaves room for the spaces between
  // groups.
  return (
    <>
      {/* The hint keeps its line, or the fields below would move while the number is typed. */}
      <Field
        label={translate('ICE')}
        hint={
          <span className={isIceOrEmpty(ice) ? 'invisible' : 'font-semibold text-bad'}>
            {translate('15 chiffres.')}
          </span>
        }
      >
        <Input
          mono
          dir="ltr"
          inputMode="numeric"
          maxLength={20}
          aria-invalid={!isIceOrEmpty(ice)}
          {...buyer.text('ice')}
        />
      </Field>
      <Field label={translate('IF')}>
        <Input mono dir="ltr" maxLength={BUYER_TEXT_MAX.taxId} {...buyer.text('taxId')} />
      </Field>
      <Field label={translate('RC')}>
        <Input mono dir="auto" maxLength={BUYER_TEXT_MAX.rc} {...buyer.text('rc')} />
      </Field>
    </>
  );
}
