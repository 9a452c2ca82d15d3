/*
 * Sets up what the customer's screen shows. The accepted payment methods and the message are
 * edited in a draft, which reaches the stored settings when the save button is pressed. Opening
 * the display window is separate and does not save the draft. Those who hold the right to manage
 * screens also get the tablets at the bottom of the card.
 */
import { sessionHas, useSession } from '../api/session.ts';
import { hasMobileMoney } from '../checkout/tenders/mobile-money.ts';
import {
  ACCEPTABLE_METHODS,
  DISPLAY_MESSAGE_MAX,
  loadCustomerDisplaySettings,
  openCustomerDisplayWindow,
  saveCustomerDisplaySettings,
} from '../customer-display/display-settings.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { CheckList } from '../ui/forms/check-list.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { ButtonRow, Note, SettingCard } from '../ui/forms/setting-card.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { useToast } from '../ui/toasts.tsx';
import { CustomerTablets } from './tablets.tsx';

/**
 * Marked here and translated when the card renders, so the labels follow the language in use at
 * that moment. The keys are the method names: a method added to ACCEPTABLE_METHODS needs its label
 * here as well.
 */
const METHOD_LABELS = markTranslatable({
  cash: 'Espèces',
  card: 'Carte bancaire',
  cheque: 'Chèque',
  transfer: 'Virement',
  mobile: 'Mobile money',
});

/** The screen that faces the customer: a second window of this browser, or tablets on the shop's network. */
export function CustomerDisplayCard() {
  const { me } = useSession();
  const toast = useToast();
  // Starts from the stored settings. Each change names just the field that was touched, and an
  // emptied message goes into the draft as null, which the input shows as empty text.
  const { values: settings, change } = useDraft(loadCustomerDisplaySettings);
  // Mobile money is offered only if the session says the shop has it; the other methods pass the
  // filter whatever the session holds.
  const methods = ACCEPTABLE_METHODS.filter((method) => method !== 'mobile' || hasMobileMoney(me));

  // Writes the whole draft, methods and message together. The toast comes second, so an exception
  // thrown while saving would keep it from announcing an update.
  function save(): void {
    saveCustomerDisplaySettings(settings);
    toast(translate('Écran client mis à jour.'));
  }

  return (
    <SettingCard
      title={translate('Écran client')}
      sub={translate(
        "Un second écran tourné vers le client : le panier, le total à payer, la monnaie rendue. Au repos : l'heure, vos produits phares et vos moyens de paiement.",
      )}
      action={
        <Button size="touch" onClick={openCustomerDisplayWindow}>
          {translate("Ouvrir l'écran client")}
        </Button>
      }
    >
      <Note>
        {translate(
          "La fenêtre s'ouvre sur ce poste : placez-la sur l'écran du client et appuyez sur F11 pour le plein écran. Elle n'affiche jamais le nom ni le crédit d'un client.",
        )}
      </Note>
      <CheckList
        label={translate('Moyens de paiement affichés')}
        choices={methods.map((value) => ({ value, label: translate(METHOD_LABELS[value]) }))}
        values={settings.accepts}
        onChange={(accepts) => change({ accepts })}
      />
      <Field
        label={translate('Message au client')}
        hint={translate('Facultatif — ex. « Promotion de la semaine : -10 % sur le thé ». 140 caractères.')}
      >
        <Input
          dir="auto"
          maxLength={DISPLAY_MESSAGE_MAX}
          value={settings.message ?? ''}
          onChange={({ target }) => change({ message: target.value || null })}
        />
      </Field>
      <ButtonRow>
        <Button size="touch" variant="primary" onClick={save}>
          {translate('Enregistrer')}
        </Button>
      </ButtonRow>
      {sessionHas(me, 'screens.manage') && <CustomerTablets />}
    </SettingCard>
  );
}
