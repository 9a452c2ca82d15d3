/*
 * The name and phone fields of a customer form, together with the check to run before saving. The
 * fields and the check share one consent rule, so the box shows in just the cases where the check
 * asks for it.
 */
import { translate } from '../language/translate.ts';
import { CheckField, Field, Input } from '../ui/forms/fields.tsx';
import type { Draft } from '../ui/forms/use-draft.ts';

export interface Contact {
  name: string;
  phone: string;
  consent: boolean;
}

/** A number is kept only with its owner's consent, which is asked for each number that the till does not have yet. */
function needsConsent({ phone }: Contact, storedPhone: string | null): boolean {
  // Numbers are compared as text, apart from outer spaces: the same digits grouped differently
  // count as new. An emptied field needs no consent.
  return phone.trim() !== '' && phone.trim() !== storedPhone;
}

/**
 * Returns the first fault as a translated message, the name before the consent, or null when the
 * contact may be saved.
 */
export function contactFault(contact: Contact, storedPhone: string | null = null): string | null {
  if (contact.name.trim() === '') return translate('Le nom est obligatoire.');
  return needsConsent(contact, storedPhone) && !contact.consent
    ? translate("Cochez l'accord du client avant d'enregistrer son téléphone.")
    : null;
}

export function ContactFields({
  draft,
  storedPhone = null,
  autoFocus = false,
}: {
  draft: Draft<Contact>;
  /**
   * Must be the same value that contactFault gets, or the form could be refused with no box to
   * tick.
   */
  storedPhone?: string | null;
  autoFocus?: boolean;
}) {
  return (
    <>
      <Field label={translate('Nom')}>
        <Input dir="auto" autoComplete="off" autoFocus={autoFocus} {...draft.text('name')} />
      </Field>
      <Field label={translate('Téléphone')} hint={translate('Facultatif.')}>
        <Input
          mono
          dir="ltr"
          inputMode="tel"
          autoComplete="off"
          placeholder="06 00 00 00 00"
          {...draft.text('phone')}
        />
      </Field>
      {needsConsent(draft.values, storedPhone) && (
        <CheckField
          checked={draft.values.consent}
          onChange={({ target }) => draft.change({ consent: target.checked })}
        >
          {translate(
            'Le client accepte que son téléphone soit enregistré pour le contacter au sujet de son compte.',
          )}
        </CheckField>
      )}
    </>
  );
}
