/*
 * Issues the code with which a new till joins an outlet, in two steps. A form first takes the
 * digits from the authenticator app and sends them with the outlet's id. The answer is kept in
 * state, and its presence switches the view from the form to the code.
 */
import { useState } from 'react';
import { multiOutletApi, type Outlet } from '../api/calls/outlet-api.ts';
import type { Answer } from '../api/routes.ts';
import { formatTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { AUTHENTICATOR_DIGITS, AuthenticatorInput } from '../staff/authenticator-input.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { Field } from '../ui/forms/fields.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';

/**
 * Derived from the route, so the fields read below follow the declared answer of the API.
 */
type JoinCode = Answer<'POST /api/multi/join-codes'>;

/** The owner proves who they are, and is shown the code with which a new till joins this store. */
export function AddTillDialog({ outlet, onClose }: { outlet: Outlet; onClose: () => void }) {
  // Kept as text so that leading zeros survive: '012345' still counts as six digits.
  const [digits, setDigits] = useState('');
  const [issued, setIssued] = useState<JoinCode | null>(null);
  // The digits are cleared after success and refusal alike, since authenticator codes are
  // short-lived and another try needs a fresh one. `finally` passes a rejection on, so `useSubmit`
  // still receives it.
  const sending = useSubmit(() =>
    multiOutletApi
      .joinCode(outlet.outletId, digits)
      .then(setIssued)
      .finally(() => setDigits('')),
  );
  // Must stay below the hooks: returning before one of them would change how many run between
  // renders, which React does not allow.
  if (issued) return <InstallationCode issued={issued} outlet={outlet.name} onClose={onClose} />;

  return (
    <FormDialog
      title={translate('Ajouter une caisse à « {outlet} »', { outlet: outlet.name })}
      action={translate("Obtenir le code d'installation")}
      width={480}
      ready={digits.length === AUTHENTICATOR_DIGITS}
      {...sending}
      onClose={onClose}
    >
      <p>
        {translate(
          "La nouvelle caisse recevra l'équipe et ses accès. Confirmez avec le code à 6 chiffres de votre application d'authentification.",
        )}
      </p>
      <Field label={translate("Code de votre application d'authentification")}>
        <AuthenticatorInput autoFocus dir="ltr" value={digits} onChange={setDigits} />
      </Field>
    </FormDialog>
  );
}

/**
 * The time shown comes from `expiresAt`, but the 15 minutes are fixed text, so a change of
 * duration has to be made in that sentence too. The code is forced left to right and is selected
 * whole by one click.
 */
function InstallationCode({
  issued,
  outlet,
  onClose,
}: {
  issued: JoinCode;
  outlet: string;
  onClose: () => void;
}) {
  return (
    <Modal
      title={translate("Code d'installation d'une caisse")}
      onClose={onClose}
      footer={
        <Button size="touch" variant="primary" onClick={onClose}>
          {translate('Fermer')}
        </Button>
      }
    >
      <p>
        {translate(
          'Sur le nouveau poste, au premier démarrage, choisissez « Rejoindre un magasin existant » et saisissez ce code. Il inscrit la caisse dans « {outlet} ».',
          { outlet },
        )}
      </p>
      <output
        dir="ltr"
        aria-label={translate('Code')}
        className="numeric my-4 block select-all break-words rounded-panel bg-counter p-4 text-center font-bold text-2xl tracking-widest"
      >
        {issued.code}
      </output>
      <p className="text-ink-soft text-sm">
        {translate(
          "Valable 15 minutes, une seule fois (jusqu'à {time}). L'équipe, le catalogue, la TVA et l'en-tête des reçus seront copiés sur la nouvelle caisse.",
          { time: formatTime(issued.expiresAt) },
        )}
      </p>
    </Modal>
  );
}
