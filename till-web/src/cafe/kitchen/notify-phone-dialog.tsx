/*
 * Stores, replaces or removes the telephone number kept with one order. Saving and removing share
 * one call and one action runner, so while either runs the dialog refuses to close and the other
 * action is held back. A number already stored appears only in its masked form, and the input
 * starts empty instead of being filled with it. Nothing here closes the dialog after success: that
 * is left to the caller's onDone.
 */
import { moroccanMobile } from '@kavru/domain/mobile-numbers';
import { useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { ListedOrder } from '../../api/records/cafe.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { leftToRight, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { CheckField, Field, Input } from '../../ui/forms/fields.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';

/** The customer's telephone, for one message when the order is ready. */
export function NotifyPhoneDialog({
  order,
  transport,
  onClose,
  onDone,
}: {
  order: ListedOrder;
  /**
   * Only the value 'log' matters here: it adds the warning that the message is merely written to
   * the till's journal.
   */
  transport: string;
  onClose: () => void;
  onDone: () => void;
}) {
  const [phone, setPhone] = useState('');
  // Starts unticked whenever the dialog mounts, even where a number is already stored, so
  // replacing a number needs the consent again.
  const [consent, setConsent] = useState(false);
  const { running, refusal, run } = useActions<'save' | 'remove'>();
  const masked = order.notifyPhoneMasked;
  const valid = moroccanMobile(phone) !== null;
  // A string stores the number and null removes it; the third argument follows from that, true
  // with a number and false with null. The tick box is not read here because the form is not ready
  // until it is ticked. onDone is chained, so it runs only after the call has succeeded, and a
  // rejection goes to the runner instead.
  const store = (number: string | null) =>
    cafeApi.setNotifyPhone(order.orderId, number, number !== null).then(onDone);

  return (
    <Modal
      title={translate('Prévenir par SMS — commande N° {n}', { n: orderNumberText(order) })}
      onClose={() => running === null && onClose()}
    >
      <ActionForm
        action={translate('Enregistrer')}
        ready={valid && consent && running !== 'remove'}
        busy={running === 'save'}
        refusal={refusal}
        submit={() => run('save', () => store(phone))}
      >
        {masked && <p>{translate('Numéro enregistré : {masked}', { masked: leftToRight(masked) })}</p>}
        <Field
          label={translate('Téléphone du client')}
          // The hint keeps its place free while the number is typed.
          hint={
            phone !== '' && !valid ? translate('Un mobile marocain : 06 ou 07 puis 8 chiffres.') : '\u00a0'
          }
        >
          <Input
            mono
            autoFocus
            type="tel"
            dir="ltr"
            autoComplete="off"
            placeholder="06 12 34 56 78"
            value={phone}
            onChange={({ target }) => setPhone(target.value)}
          />
        </Field>
        <CheckField checked={consent} onChange={({ target }) => setConsent(target.checked)}>
          {translate("Le client accepte d'être prévenu par SMS")}
        </CheckField>
        <p className="text-ink-soft text-sm">
          {translate(
            "Le numéro sert uniquement à prévenir le client que sa commande est prête ; il est effacé dès l'envoi ou la remise, au plus tard après 24 h.",
          )}
        </p>
        {transport === 'log' && (
          <Alert tone="warn">
            {translate(
              "Aucun fournisseur SMS n'est branché : le message est seulement noté dans le journal de la caisse.",
            )}
          </Alert>
        )}
      </ActionForm>
      {masked && (
        <Button
          variant="ghost"
          size="touch"
          className="mt-2 w-full text-bad"
          disabled={running !== null}
          onClick={() => run('remove', () => store(null))}
        >
          {translate('Retirer le numéro')}
        </Button>
      )}
    </Modal>
  );
}
