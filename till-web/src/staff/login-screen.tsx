/*
 * Signs a person in at the till: choose a name, enter the PIN, then give a second-factor code if
 * the engine asks for one. `LoginScreen` loads the device record and holds the chosen person,
 * which decides between the tiles and `SignIn`. `SignIn` keeps the PIN and the code itself and
 * sends both steps through the same submit, where the code of a refusal picks the next step. On
 * success the session goes up through `onLogin`. Going back unmounts `SignIn` and drops whatever
 * was typed.
 */
import { PIN_MIN_DIGITS } from '@kavru/domain/staff/pin-format';
import { IconArrowLeft } from '@tabler/icons-react';
import { type ReactNode, useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { SessionSummary, StaffTile } from '../api/records/session.ts';
import { ApiError } from '../api/request.ts';
import { applyBrand } from '../base/brand.ts';
import { formatDayAndMonth, formatTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { BrandWordmark } from '../ui/brand-logo.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { LanguageSwitcher } from '../ui/buttons/language-switcher.tsx';
import { Alert, Loading } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { usePoll } from '../ui/use-poll.ts';
import { CODE_MIN_LENGTH, CodeInput } from './credential-fields.tsx';
import { InitialsBadge, roleText } from './person.tsx';
import { PinDots, PinKeypad, usePinKeyboard } from './pin-keypad.tsx';

/**
 * In milliseconds, so 15 seconds: the time on the panel can lag behind the real one by about that
 * much.
 */
const CLOCK_MS = 15_000;

type OnLogin = (me: SessionSummary) => void;

/**
 * The brand is applied before the record is returned, so the names do not appear ahead of it. If
 * the call fails, the brand stays as it was and the error goes to `useApiData`. Being defined
 * outside the component, the function keeps one identity across renders.
 */
async function loadDevice() {
  const device = await tillApi.device();
  applyBrand(device);
  return device;
}

/** Who is at the till? A touch on the name, then the PIN. */
export function LoginScreen({
  onLogin,
  expired = false,
}: {
  onLogin: OnLogin;
  /** Somebody was signed in, and the session ended by itself. */
  expired?: boolean;
}) {
  // A device that has loaded wins over the other two states: the spinner and the error with its
  // retry button are drawn just while there is no `device`.
  const { data: device, error, loading, reload } = useApiData(loadDevice);
  // `undefined` means that nobody is chosen yet. The notice of an expired session goes by this
  // too: it disappears once a name is touched and returns on the way back.
  const [person, setPerson] = useState<StaffTile>();

  return (
    <div className="flex h-full">
      <ClockPanel storeName={device?.store.name} />
      <main className="flex min-w-0 grow flex-col overflow-y-auto p-4">
        <div className="flex items-center justify-between gap-4">
          <div className="lg:invisible">
            <BrandWordmark />
          </div>
          <LanguageSwitcher />
        </div>
        <div className="mx-auto flex w-full max-w-xl grow flex-col pt-6 lg:justify-center lg:pt-0 lg:pb-12">
          {expired && !person && (
            <Alert tone="warn" className="mb-6">
              {translate('Votre session a expiré. Reconnectez-vous.')}
            </Alert>
          )}
          {loading && !device && <Loading />}
          {error !== undefined && !device && (
            <div className="grid justify-items-center gap-4">
              <Alert className="w-full">{errorMessage(error)}</Alert>
              <Button size="touch" onClick={reload}>
                {translate('Réessayer')}
              </Button>
            </div>
          )}
          {device && !person && <PeopleTiles people={device.staff} onChoose={setPerson} />}
          {person && <SignIn person={person} onLogin={onLogin} onBack={() => setPerson(undefined)} />}
        </div>
      </main>
    </div>
  );
}

/** What can be read from the other side of the counter. */
function ClockPanel({ storeName }: { storeName: string | undefined }) {
  // The initializer is a function so that a date is made for the first render and not again at
  // each later one.
  const [now, setNow] = useState(() => new Date());
  usePoll(() => setNow(new Date()), CLOCK_MS);

  // Hidden below the `lg` width, where the wordmark above the form takes over. The no-break space
  // keeps the line of the store's name at its height until the name is loaded, so nothing jumps.
  return (
    <aside className="hidden w-2/5 shrink-0 flex-col justify-between bg-night p-10 text-on-night lg:flex">
      <div>
        <BrandWordmark className="h-7" />
        <p className="mt-3 text-lg text-on-night-soft">{storeName ?? '\u00a0'}</p>
      </div>
      <div>
        <p className="numeric font-bold text-8xl leading-none">
          <bdi dir="ltr">{formatTime(now)}</bdi>
        </p>
        <p className="mt-3 text-xl first-letter:uppercase">{formatDayAndMonth(now)}</p>
      </div>
      <p className="max-w-sm text-on-night-soft">
        {translate(
          'La caisse fonctionne même sans internet. Chaque vente est enregistrée sur ce poste, puis envoyée automatiquement.',
        )}
      </p>
    </aside>
  );
}

function PeopleTiles({
  people,
  onChoose,
}: {
  people: readonly StaffTile[];
  onChoose: (person: StaffTile) => void;
}) {
  return (
    <>
      <h1 className="font-bold text-2xl">{translate('Qui est à la caisse ?')}</h1>
      <p className="mt-1 text-ink-soft">{translate('Choisissez votre nom puis saisissez votre code PIN.')}</p>
      <div className="mt-6 grid grid-cols-2 gap-3">
        {people.map((person) => (
          <button
            key={person.staffId}
            type="button"
            onClick={() => onChoose(person)}
            className="key-edge flex min-h-22 min-w-0 flex-col items-start gap-x-3 gap-y-2 rounded-panel border border-line bg-paper p-3 text-start hover:border-line-strong sm:flex-row sm:items-center"
          >
            <InitialsBadge name={person.displayName} large />
            <PersonText person={person} />
          </button>
        ))}
      </div>
    </>
  );
}

/**
 * Built of spans because it also stands inside the button of a tile, where HTML allows no block
 * elements such as `div` or `p`.
 */
function PersonText({ person }: { person: StaffTile }) {
  return (
    <span className="min-w-0 max-w-full">
      <span className="block break-words font-bold text-lg">{person.displayName}</span>
      <span className="block break-words text-ink-soft text-sm">{roleText(person)}</span>
    </span>
  );
}

/** The PIN and, for an account with a second factor, then the code that goes with it. */
function SignIn({ person, onLogin, onBack }: { person: StaffTile; onLogin: OnLogin; onBack: () => void }) {
  const [pin, setPin] = useState('');
  // The PIN as it was last sent. It is a ref because `onRefused` must read the value of that
  // moment, and a change of it needs no new render.
  const sentPin = useRef('');
  const [code, setCode] = useState('');
  // Switches between keypad and code form, and also decides whether `code` is sent. It turns true
  // when the engine answers `mfa_required`, so the screen need not know beforehand who has a
  // second factor.
  const [askingCode, setAskingCode] = useState(false);
  const codeForm = useRef<HTMLFormElement>(null);

  const { busy, refusal, submit } = useSubmit(
    async () => {
      // The keypad disables its own button for a short PIN, but Enter on the keyboard calls
      // `submit` directly and would otherwise send it.
      if (pin.length < PIN_MIN_DIGITS) return false;
      // Has to come before the await, since digits are still accepted while the request runs. If
      // '1234' is sent and a 5 is pressed meanwhile, `pin` is '12345' and this still says '1234'.
      sentPin.current = pin;
      // The first attempt carries no code at all; the second repeats the PIN together with the
      // code. `onLogin` is reached when the engine accepts, as a refusal throws before it.
      onLogin(await tillApi.login(person.staffId, pin, askingCode ? code : undefined));
    },
    {
      onRefused(error) {
        // An error that is no `ApiError` gets the empty reason and ends in the last branch below,
        // as an unknown refusal does.
        const reason = error instanceof ApiError ? error.code : '';
        if (reason === 'mfa_required') {
          // Digits that an impatient finger added meanwhile are no part of it.
          setPin(sentPin.current);
          setAskingCode(true);
          return null;
        }
        // From here on the attempt has failed, and the code is dropped whichever branch follows.
        setCode('');
        if (reason === 'invalid_mfa_code') {
          // The PIN was right and goes with the next code.
          codeForm.current?.querySelector('input')?.focus();
        } else {
          // Anything else, a wrong PIN for example, starts over at the keypad. Both resets are
          // needed: with `askingCode` left on, the person would see the code form with an empty
          // PIN behind it.
          setPin('');
          setAskingCode(false);
        }
        return undefined;
      },
    },
  );

  // Keypad and keyboard share this object and therefore act on the same PIN. The keyboard listens
  // on the whole window and swallows digits, so it must be inactive in the code step, or nothing
  // could be typed into `CodeInput`.
  const entry = { pin, setPin, busy, onSubmit: submit };
  // While the PIN is being checked there is no way back: its owner would still be signed in, before the next person.
  usePinKeyboard({ ...entry, onEscape: () => !busy && onBack(), active: !askingCode });

  // The code form can be sent from six characters on, which lets through a six-digit code as well
  // as a backup code of eleven. Lengths between the two pass as well and are left to the engine to
  // judge.
  return (
    <div className="mx-auto w-full max-w-88">
      <Button variant="ghost" size="touch" className="-ms-4" disabled={busy} onClick={onBack}>
        <IconArrowLeft aria-hidden size={20} className="rtl:rotate-180" />
        {translate('Changer de personne')}
      </Button>
      <div className="mt-2 mb-5 flex items-center gap-4">
        <InitialsBadge name={person.displayName} large />
        <PersonText person={person} />
      </div>
      {askingCode ? (
        <form ref={codeForm} onSubmit={submit} className="grid gap-3">
          <p>
            {translate(
              "Ouvrez votre application d'authentification et saisissez le code à 6 chiffres, ou un code de secours.",
            )}
          </p>
          <CodeInput
            value={code}
            onChange={setCode}
            autoFocus
            aria-label={translate("Code de l'application d'authentification")}
            className="h-14 text-2xl"
          />
          <Refusal text={refusal} />
          <Button
            type="submit"
            variant="primary"
            size="xl"
            loading={busy}
            disabled={code.length < CODE_MIN_LENGTH}
          >
            {translate('Vérifier')}
          </Button>
        </form>
      ) : (
        <>
          <PinDots pin={pin} />
          <Refusal text={refusal} />
          <PinKeypad {...entry} />
        </>
      )}
    </div>
  );
}

/** Has its place even when empty: the keys below must not move while somebody is typing. */
function Refusal({ text }: { text: ReactNode }) {
  return <div className="flex min-h-21 flex-col justify-center py-2">{text && <Alert>{text}</Alert>}</div>;
}
