/*
 * Exchanges a code from the owner's authenticator application for a one-time code, either to set
 * up the online dashboard or to recover it. Both forms run on the same hook but hold separate
 * instances of it, so their typed codes, received codes and refusals do not mix. A submit sends
 * the typed digits, stores the answer in component state, and the display then counts down to its
 * expiry. Leaving the page discards whatever was received.
 */
import { type ReactNode, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import { brandPlaceholders } from '../base/brand.ts';
import { translate } from '../language/translate.ts';
import { AUTHENTICATOR_DIGITS, AuthenticatorInput } from '../staff/authenticator-input.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Input } from '../ui/forms/fields.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useEverySecond } from '../ui/use-every-second.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { ownerCodeErrorMessage } from './online-access-errors.ts';

interface OneTimeCode {
  code: string;
  /**
   * Must be a date that `Date.parse` can read, as the countdown is worked out from it.
   */
  expiresAt: string;
}

/** The codes with which the owner opens, or regains, the dashboard on a telephone. They are kept nowhere. */
export function OnlineDashboardCard() {
  const request = useOwnerCode(tillApi.ownerLinkCode);
  // Changes only the label and the weight of the button. A new code may be requested while the
  // present one still runs, and it replaces that one on arrival.
  const live = request.secondsLeft > 0;
  return (
    <Card>
      <SectionHeader
        title={translate('Tableau de bord en ligne')}
        sub={translate('Suivez vos ventes depuis votre téléphone, où que vous soyez.')}
      />
      <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-2">
        <form className="flex flex-wrap gap-2 lg:order-last lg:justify-end" onSubmit={request.submit}>
          <AuthenticatorCodeInput request={request} />
          <Button
            type="submit"
            variant={live ? 'secondary' : 'primary'}
            loading={request.busy}
            disabled={!request.ready}
          >
            {live ? translate('Nouveau code') : translate('Activer le tableau de bord en ligne')}
          </Button>
          {request.refusal && <Alert className="w-full">{request.refusal}</Alert>}
        </form>
        {request.held ? (
          <HeldCode request={request}>
            {translate('Sur votre téléphone, ouvrez')} <AppHost /> {translate('et saisissez ce code :')}
          </HeldCode>
        ) : (
          <p>
            {translate(
              'Un code à usage unique vous permet de créer votre compte propriétaire (mot de passe et double authentification).',
            )}
          </p>
        )}
      </div>
      <div className="mt-4 border-line border-t pt-3">
        <OnlineDashboardRecovery />
      </div>
    </Card>
  );
}

/**
 * Stays folded behind a link until asked for, and nothing folds it again while it is mounted. The
 * e-mail is trimmed both for the request and for the check that enables the button, so spaces
 * alone cannot be sent.
 */
function OnlineDashboardRecovery() {
  const [expanded, setExpanded] = useState(false);
  const [email, setEmail] = useState('');
  // The callback refers to `request`, the very constant being declared. That works because it runs
  // only on submit, after the assignment. The written type is needed, since TypeScript cannot
  // infer a constant from an initializer that uses it.
  const request: OwnerCodeRequest = useOwnerCode((totpCode) => {
    // Takes the earlier code off the screen before asking again. If the new request is refused,
    // the refusal then stands alone and not beside an old code.
    request.drop();
    return tillApi.ownerRecoveryCode(email.trim(), totpCode);
  });
  // This return must stay below the hooks above: React needs them to run in the same order whether
  // the form is folded or open.
  if (!expanded) {
    return (
      <Button
        variant="ghost"
        wrap
        className="-ms-3 max-w-full text-brand-deep underline"
        onClick={() => setExpanded(true)}
      >
        {translate('Accès perdu au tableau de bord en ligne ?')}
      </Button>
    );
  }
  return (
    <div className="grid grid-cols-1 gap-3">
      <p className="text-ink-soft text-sm">
        {translate(
          "Téléphone perdu ou mot de passe oublié : saisissez l'e-mail du compte. Le code permet de choisir un nouveau mot de passe et de reconfigurer la double authentification ; les anciennes connexions sont fermées.",
        )}
      </p>
      <form className="flex flex-wrap gap-2" onSubmit={request.submit}>
        <Input
          type="email"
          required
          autoComplete="off"
          className="sm:w-72"
          aria-label={translate('e-mail du compte')}
          placeholder={translate('e-mail du compte')}
          value={email}
          onChange={({ target }) => setEmail(target.value)}
        />
        <AuthenticatorCodeInput request={request} />
        <Button type="submit" loading={request.busy} disabled={!request.ready || email.trim() === ''}>
          {translate('Obtenir un code de récupération')}
        </Button>
      </form>
      <HeldCode request={request}>
        {translate('Sur le téléphone, ouvrez')} <AppHost /> › {translate('« Accès perdu ? » et saisissez :')}
      </HeldCode>
      {request.refusal && <Alert>{request.refusal}</Alert>}
    </div>
  );
}

/**
 * Derived from the hook, so that the components below follow when its result changes.
 */
type OwnerCodeRequest = ReturnType<typeof useOwnerCode>;

/** The authenticator's code serves once, whatever the answer. */
function useOwnerCode(ask: (totpCode: string) => Promise<OneTimeCode>) {
  const [totpCode, setTotpCode] = useState('');
  const [held, hold] = useState<OneTimeCode>();
  const now = useEverySecond(Date.now);
  // The field is emptied in `finally`, after a refusal as after a success, which also makes
  // `ready` false until a fresh code is typed. `finally` passes the rejection on, so `useSubmit`
  // still receives it and turns it into the text of `refusal`.
  const sending = useSubmit(
    () =>
      ask(totpCode)
        .then(hold)
        .finally(() => setTotpCode('')),
    { onRefused: ownerCodeErrorMessage },
  );
  // `secondsLeft` is computed anew at each render, and the clock above brings one every second.
  // With 90.7 seconds to go it gives 90; after the expiry `Math.max` holds it at 0. The expiry is
  // compared with this computer's clock.
  return {
    ...sending,
    totpCode,
    setTotpCode,
    ready: totpCode.length === AUTHENTICATOR_DIGITS,
    held,
    drop: () => hold(undefined),
    secondsLeft: held ? Math.max(0, Math.floor((Date.parse(held.expiresAt) - now) / 1000)) : 0,
  };
}

function AuthenticatorCodeInput({ request }: { request: OwnerCodeRequest }) {
  return (
    <AuthenticatorInput
      className="w-44"
      aria-label={translate("Code de votre application d'authentification")}
      placeholder={translate('code à 6 chiffres')}
      value={request.totpCode}
      onChange={request.setTotpCode}
    />
  );
}

/**
 * Draws nothing before a code is received, a notice once it has run out, and otherwise the code
 * with its remaining time. `children` are the instructions that lead up to the code, which differ
 * between the two forms.
 */
function HeldCode({
  request: { held, secondsLeft },
  children,
}: {
  request: OwnerCodeRequest;
  children: ReactNode;
}) {
  if (!held) return null;
  // An expired code stays in the state but is no longer displayed. It gives way when a new one is
  // stored or when `drop` is called.
  if (secondsLeft === 0) return <p>{translate('Le code a expiré. Demandez-en un nouveau.')}</p>;
  // The code is split after its fourth character for easier reading: `ABCDEFGH` appears as `ABCD
  // EFGH`. With 125 seconds left the line below says 2 min 05 s, the seconds padded to two digits.
  // That line stands outside the `aria-live` paragraph, so a screen reader is not made to speak at
  // every tick.
  return (
    <div>
      <p>{children}</p>
      <p aria-live="polite" className="my-1 font-bold text-2xl tracking-widest">
        <LeftToRight>
          {held.code.slice(0, 4)} {held.code.slice(4)}
        </LeftToRight>
      </p>
      <p className="text-ink-soft text-sm">
        {translate('Valable encore {m} min {s} s, une seule fois.', {
          m: Math.floor(secondsLeft / 60),
          s: String(secondsLeft % 60).padStart(2, '0'),
        })}
      </p>
    </div>
  );
}

function AppHost() {
  return <LeftToRight className="font-bold">{brandPlaceholders().appHost}</LeftToRight>;
}
