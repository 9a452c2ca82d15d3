/*
 * Lets the user edit the document settings of the till in a drawer. One request brings both the
 * settings and the seller: the settings become text in a draft that the two halves of the form
 * share, while the seller is handed on as data and only displayed. Its arrival also reveals the
 * fields and makes the form ready. Saving sends the whole draft back, with the validity of quotes
 * turned from text into a number again.
 */
import { SELLER_TEXT_MAX } from '@kavru/domain/input-limits';
import { useApiData } from '../api/api-data.ts';
import { documentsApi } from '../api/calls/documents-api.ts';
import type { DocumentSettings, Seller } from '../api/records/documents.ts';
import {
  hasTradeRegisterId,
  idDefLabel,
  sellerIdDefsWithoutRc,
  storeIdValues,
} from '../format/identity-numbers.ts';
import { useLocale } from '../format/locale.ts';
import { currentLanguage, leftToRight, ownDirection, translate } from '../language/translate.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { Field, FormGrid, Input, TextArea } from '../ui/forms/fields.tsx';
import { type Draft, useDraft } from '../ui/forms/use-draft.ts';
import { SubsectionTitle } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';

/**
 * Every setting is held as the text of its field, even the number of days, because the inputs edit
 * text.
 */
type Typed = Record<keyof DocumentSettings, string>;

/** How this till numbers its documents, and what they say about the seller. */
export function DocumentSettingsDrawer({ onClose }: { onClose: () => void }) {
  // The draft starts empty despite its type. The fields are drawn once the seller is known, and
  // the loader fills the draft before it returns the seller.
  const draft = useDraft({} as Typed);
  const { data: seller, error } = useApiData(async () => {
    const answer = await documentsApi.settings();
    // Null turns into an empty text and 30 into "30". All the settings received are copied, so
    // those without a visible field are also sent back on save.
    draft.change(
      Object.fromEntries(Object.entries(answer.settings).map(([name, value]) => [name, String(value ?? '')])),
    );
    // The settings are left out of the loaded data on purpose of having one copy: from here on the
    // draft holds what counts.
    return answer.seller;
  });
  // The number of days comes after the spread so that it replaces the text of the same name.
  // Number('15') gives 15, and an emptied field gives 0, not a missing value.
  const sending = useSubmit(
    // The engine stores an empty text as none, and refuses what is no number of days.
    () =>
      documentsApi.saveSettings({
        ...draft.values,
        quoteValidityDays: Number(draft.values.quoteValidityDays),
      }),
    { success: translate('Paramètres enregistrés.'), onDone: onClose },
  );

  // The form is not ready before the seller has come. A save at that moment would send a draft
  // without the loaded settings, and NaN for the days, as Number(undefined) gives.
  return (
    <FormDialog
      {...sending}
      drawer
      title={translate('Paramètres des documents')}
      sub={translate('Numérotation et mentions légales des factures, devis et bons de livraison.')}
      width={540}
      cancel={translate('Fermer')}
      ready={seller !== undefined}
      onClose={onClose}
    >
      <LoadState data={seller} error={error} />
      {seller && <Numbering draft={draft} />}
      {seller && <LegalMentions draft={draft} seller={seller} />}
    </FormDialog>
  );
}

/**
 * The sample number is built from the invoice prefix as it is being typed: "F1-" shows F1-000001
 * at once, before anything is saved.
 */
function Numbering({ draft }: { draft: Draft<Typed> }) {
  // This is called as a function and not used as a component. A component defined here would be a
  // new one at each render, so React would mount its input afresh and the focus would be lost
  // while typing.
  const prefix = (name: keyof Typed, label: string) => (
    <Field label={label}>
      <Input mono dir="ltr" maxLength={10} {...draft.text(name)} />
    </Field>
  );
  return (
    <section>
      <SubsectionTitle>{translate('Numérotation')}</SubsectionTitle>
      <div className="grid grid-cols-3 items-end gap-3">
        {prefix('invoicePrefix', translate('Factures'))}
        {prefix('quotePrefix', translate('Devis'))}
        {prefix('deliveryNotePrefix', translate('Livraisons'))}
      </div>
      <p className="mt-1 mb-4 text-ink-soft text-xs">
        {translate(
          "Numéros sans trou, par caisse : {example}. Avec plusieurs caisses, donnez à chacune ses préfixes (F1-, F2-) pour que deux factures n'aient jamais le même numéro.",
          { example: leftToRight(`${draft.values.invoicePrefix}000001`) },
        )}
      </p>
      <Field label={translate("Durée de validité d'un devis (jours)")}>
        <Input mono inputMode="numeric" className="w-28" {...draft.text('quoteValidityDays')} />
      </Field>
    </section>
  );
}

/**
 * The trade register has a field only where the pack of the locale knows one. Elsewhere a value
 * that was loaded stays in the draft and goes back with the others.
 */
function LegalMentions({ draft, seller }: { draft: Draft<Typed>; seller: Seller }) {
  const { pack, unitMark } = useLocale();
  // Names are limited to the keys of SELLER_TEXT_MAX, so a field without a maximum length does not
  // compile. Like the prefixes, this is called as a function to keep the focus in its input.
  const short = (name: keyof typeof SELLER_TEXT_MAX, label: string, placeholder?: string) => (
    <Field label={label}>
      <Input dir="auto" maxLength={SELLER_TEXT_MAX[name]} placeholder={placeholder} {...draft.text(name)} />
    </Field>
  );
  return (
    <section>
      <SubsectionTitle>{translate('Identité légale du vendeur')}</SubsectionTitle>
      <SellerSummary seller={seller} />
      <FormGrid>
        <Field
          label={translate('Raison sociale')}
          hint={translate('Ex. Épicerie Atlas SARL. Vide = nom du magasin.')}
          className="col-span-full"
        >
          <Input dir="auto" maxLength={SELLER_TEXT_MAX.legalName} {...draft.text('legalName')} />
        </Field>
        {hasTradeRegisterId(pack) && short('rc', translate('Registre de commerce (RC)'))}
        {short('patente', translate('Patente (taxe professionnelle)'))}
        {short('cnss', translate('CNSS'))}
        {short('capital', translate('Capital social'), leftToRight(`100 000 ${unitMark}`))}
        <Field
          label={translate('Coordonnées bancaires (RIB)')}
          hint={translate('Imprimées sur les factures et devis, pour les paiements par virement.')}
          className="col-span-full"
        >
          <Input mono dir="auto" maxLength={SELLER_TEXT_MAX.bankDetails} {...draft.text('bankDetails')} />
        </Field>
        <Field
          label={translate('Pied de page')}
          hint={translate('Ex. conditions de paiement, pénalités de retard.')}
          className="col-span-full"
        >
          <TextArea dir="auto" rows={3} maxLength={SELLER_TEXT_MAX.footer} {...draft.text('footer')} />
        </Field>
      </FormGrid>
    </section>
  );
}

/** What is set with the receipts, and only shown here. */
function SellerSummary({ seller }: { seller: Seller }) {
  const { pack } = useLocale();
  const values = storeIdValues(seller);
  // A missing identifier is named as not filled in, instead of being left out, so the gap can be
  // noticed here. With a label "ICE", the value 123 gives "ICE 123", and no value gives "ICE non
  // renseigné". The trade register is edited in the form itself.
  const ids = sellerIdDefsWithoutRc(pack).map((definition) => {
    const label = idDefLabel(definition, currentLanguage());
    const value = values[definition.key];
    return value ? `${label} ${value}` : translate('{label} non renseigné', { label });
  });
  // Each piece brings its own dot in front, so an absent address leaves no stray separator. The
  // pieces are plain texts, which React accepts in a list without keys.
  return (
    <p className="mb-4 rounded-key bg-paper-dim p-3 text-ink-soft text-sm">
      {translate("Repris de l'en-tête des reçus (Reçus et impression) :")}{' '}
      <bdi className="font-semibold text-ink">{seller.name}</bdi>
      {[seller.address && ownDirection(seller.address), ...ids].map((piece) => piece && ` · ${piece}`)}
    </p>
  );
}
