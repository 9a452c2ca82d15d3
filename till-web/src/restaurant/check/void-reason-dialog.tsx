/*
 * Asks for a reason before items that were already sent leave the check, then passes it to
 * `cafe.send`. The chosen code and the typed text live here, while the busy state, the refusal and
 * the closing belong to the controller. Nothing here closes the dialog after sending.
 */
import {
  VOID_REASON_CODES,
  VOID_REASON_TEXT_MAX,
  type VoidReasonCode,
} from '@kavru/domain/cafe/table-service';
import { type FormEvent, useState } from 'react';
import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import { markTranslatable, translate, translatedTable } from '../../language/translate.ts';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';

/**
 * The buttons look their label up by code, so a code added to VOID_REASON_CODES needs an entry
 * here too.
 */
const REASON_LABELS = translatedTable<VoidReasonCode>(
  markTranslatable({
    erreur: 'Erreur de saisie',
    change: "Client a changé d'avis",
    refuse: 'Plat refusé',
    autre: 'Autre',
  }),
);

/** Asks why something that the kitchen already has leaves the check, and sends the change. */
export function VoidReasonDialog({ cafe }: { cafe: OrderController }) {
  const [code, setCode] = useState<VoidReasonCode | null>(null);
  const [typed, setTyped] = useState('');
  const text = typed.trim();
  // 'erreur' is ready at once, but 'autre' needs words: a text of blanks is trimmed to '' and does
  // not count.
  const ready = code !== null && (code !== 'autre' || text !== '');

  function submit(event?: FormEvent | Event): void {
    event?.preventDefault();
    // Readiness is tested here as well, so a submission without a full reason sends nothing. The
    // text goes along with 'autre' only: words typed before switching to another code stay in the
    // field's state but are not sent.
    if (ready) void cafe.send(undefined, code === 'autre' ? { code, text } : { code });
  }

  return (
    <FormDialog
      title={translate("Motif d'annulation")}
      action={translate('Envoyer')}
      ready={ready}
      busy={cafe.busy === 'send'}
      refusal={cafe.error}
      submit={submit}
      onClose={() => cafe.setVoidPrompt(false)}
    >
      <p>{translate('Vous retirez des articles déjà envoyés en cuisine. Pourquoi ?')}</p>
      <div className="grid grid-cols-2 gap-2">
        {VOID_REASON_CODES.map((one) => (
          <RowButton
            key={one}
            name={REASON_LABELS[one]}
            aria-pressed={one === code}
            onClick={() => setCode(one)}
          />
        ))}
      </div>
      {/* The field's place is kept free, or the choices would move under the finger. */}
      <div className="min-h-19">
        {code === 'autre' && (
          <Field label={translate('Précisez')}>
            <Input
              autoFocus
              maxLength={VOID_REASON_TEXT_MAX}
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
            />
          </Field>
        )}
      </div>
    </FormDialog>
  );
}
