/*
 * Enrols a signed-in person's second factor and shows its key and backup codes a single time.
 * `MfaEnrollment` starts with a button; pressing it runs `enrol`, whose result replaces the button
 * with `EnrolledFactor`. The codes exist just in this component's state, so after the start the
 * code guards against losing them: the language switcher disappears and leaving the page asks
 * first. `onDone` can be reached once the person has ticked that everything is noted.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { SecondFactorEnrolment, SessionSummary } from '../api/records/session.ts';
import { translate } from '../language/translate.ts';
import { BrandWordmark } from '../ui/brand-logo.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { LanguageSwitcher } from '../ui/buttons/language-switcher.tsx';
import { CheckField } from '../ui/forms/fields.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';

/**
 * Fixed colours, dark on white, so the code keeps its contrast whatever surrounds it. The picture
 * is made 220 pixels wide and shown at 180, that is, scaled down and not up.
 */
const QR_CODE = { margin: 1, width: 220, color: { dark: '#0b1220', light: '#ffffff' } };

/**
 * The engine's answer with the picture added, so that one state value holds everything the second
 * view needs.
 */
interface Enrolled extends SecondFactorEnrolment {
  /** `null` when no picture could be made: the key does as well. */
  qrCode: string | null;
}

/** The generator comes first: once the engine has answered, nothing may keep the codes from being shown. */
async function enrol(): Promise<Enrolled> {
  // If this import fails, the function ends before the engine was asked, and the person can press
  // the button again with nothing enrolled yet. After `enrollMfa` the same failure would lose the
  // key and the codes.
  const { toDataURL } = await import('qrcode');
  const enrolment = await tillApi.enrollMfa();
  // The `catch` covers the picture alone. A failed `enrollMfa` still rejects and is shown as a
  // refusal, whereas a failed drawing gives `null` and the key is typed in by hand.
  const qrCode = await toDataURL(enrolment.otpauthUrl, QR_CODE).catch(() => null);
  return { ...enrolment, qrCode };
}

/** Whoever may touch money and settings needs a second factor before anything else. */
export function MfaEnrollment({
  me,
  onDone,
  onCancel,
}: {
  me: SessionSummary;
  onDone: () => void;
  onCancel: () => void;
}) {
  // Not the same as `busy`: it stays true when the request has ended, and after a refusal too.
  // Nothing here sets it back.
  const [started, setStarted] = useState(false);
  const [enrolled, setEnrolled] = useState<Enrolled>();
  const { busy, refusal, submit } = useSubmit(async () => {
    // Comes before the await so that the switcher is gone while the answer is on its way. Changing
    // the language then would discard this component together with the codes it is about to
    // receive.
    setStarted(true);
    // When `enrol` rejects, this is not reached: `enrolled` stays `undefined`, and the start
    // button remains for another try beneath the refusal.
    setEnrolled(await enrol());
  });

  return (
    <main className="h-full overflow-y-auto p-4">
      <div className="mx-auto max-w-2xl">
        <div className="flex min-h-13 items-center justify-between gap-4">
          <div>
            <BrandWordmark />
          </div>
          {/* Another language builds every screen anew, and the key and codes are shown only once. */}
          {!started && <LanguageSwitcher />}
        </div>
        <Card className="mt-4 p-5">
          <SectionHeader
            title={translate('Activez la double authentification')}
            sub={translate(
              "{name}, votre rôle donne accès à l'argent et aux réglages : un code PIN ne suffit pas. Installez une application d'authentification (Google Authenticator, Microsoft Authenticator…) sur votre téléphone.",
              { name: me.staff.displayName },
            )}
          />
          {refusal && <Alert className="mb-4">{refusal}</Alert>}
          {enrolled ? (
            <EnrolledFactor enrolled={enrolled} onDone={onDone} />
          ) : (
            <div className="flex flex-wrap gap-2">
              <Button variant="primary" size="touch" loading={busy} onClick={submit}>
                {translate('Commencer')}
              </Button>
              <Button size="touch" variant="ghost" disabled={busy} onClick={onCancel}>
                {translate('Annuler')}
              </Button>
            </div>
          )}
        </Card>
      </div>
    </main>
  );
}

function EnrolledFactor({ enrolled, onDone }: { enrolled: Enrolled; onDone: () => void }) {
  const { qrCode, secret, backupCodes } = enrolled;
  // The tick opens the button to go on and also lifts the question on leaving. Taking it back
  // restores both.
  const [saved, setSaved] = useState(false);

  // The engine counts the factor as enrolled already: after a reload nobody could ever read its key or codes again.
  useEffect(() => {
    // No listener is needed once the codes are noted. The effect runs again at each change of
    // `saved`, and its cleanup has removed the earlier listener by then.
    if (saved) return;
    // Cancelling `beforeunload` makes the browser ask before it leaves or reloads the page. The
    // wording of that question is the browser's own.
    const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
    window.addEventListener('beforeunload', askFirst);
    return () => window.removeEventListener('beforeunload', askFirst);
  }, [saved]);

  // The key is shown whether or not there is a picture, so enrolment can be finished without one.
  // Each backup code serves as the React key of its entry, which relies on the codes being
  // distinct.
  return (
    <div className="grid gap-4">
      <div className="flex flex-col gap-4 sm:flex-row">
        {qrCode && (
          <img
            src={qrCode}
            width={180}
            height={180}
            alt={translate('QR code à scanner')}
            className="size-45 shrink-0 rounded-key border border-line"
          />
        )}
        <div className="min-w-0">
          <Step>{translate("1. Scannez ce code avec l'application.")}</Step>
          <p className="mt-2 text-ink-soft text-sm">
            {translate('Impossible de scanner ? Saisissez cette clé :')}
          </p>
          <code dir="ltr" className="mt-1 block break-all rounded-key bg-counter px-3 py-2 font-mono">
            {secret}
          </code>
        </div>
      </div>
      <div>
        <Step>{translate('2. Conservez ces codes de secours en lieu sûr.')}</Step>
        <p className="mt-1 text-ink-soft text-sm">
          {translate(
            'Chacun permet une connexion si vous perdez votre téléphone. Ils ne seront plus affichés.',
          )}
        </p>
        <ul dir="ltr" className="mt-3 grid grid-cols-2 gap-2 sm:grid-cols-3">
          {backupCodes.map((code) => (
            <li key={code} className="rounded-key bg-counter px-2 py-1.5 text-center font-mono">
              {code}
            </li>
          ))}
        </ul>
      </div>
      <CheckField checked={saved} onChange={(event) => setSaved(event.target.checked)}>
        {translate("J'ai enregistré l'application et noté mes codes de secours.")}
      </CheckField>
      <Button variant="primary" size="xl" disabled={!saved} onClick={onDone}>
        {translate('Continuer vers la caisse')}
      </Button>
    </div>
  );
}

/**
 * The step's number is part of the translated text, so a step that is added or moved needs its
 * texts changed too.
 */
function Step({ children }: { children: ReactNode }) {
  return <h3 className="font-bold">{children}</h3>;
}
