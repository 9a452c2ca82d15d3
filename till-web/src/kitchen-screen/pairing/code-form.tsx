import { type ChangeEvent, type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { useBrand } from '../../base/brand.ts';
import type { KdsApiClient } from '../hub/hub-client.ts';
import { KdsApiError } from '../hub/hub-error.ts';
import type { KdsScreenRecord } from '../hub/screen-record.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import type { ScreenText } from '../language/texts-en.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { showScreenBrand } from '../screen-brand.ts';
import { isCompletePairingCode, typedPairingCode } from './pairing-code.ts';

const PAIRING_RETRY_DEFAULT_S = 60;

interface CodeFormProps {
  api: KdsApiClient;
  /** The code of a link. */
  offered: { code: string } | null;
  notice: ScreenText | null;
  onPending: (record: KdsScreenRecord) => void;
}

export function CodeForm(props: CodeFormProps) {
  const { code, field, onType, submit, busy, message, waitS } = useCodeForm(props);
  const { productName } = useBrand();
  const messageId = useId();
  const shown = waitS > 0 ? "Trop d'essais — réessayez dans {n} s" : message;
  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <label className="flex flex-col gap-2 font-semibold text-xl">
        {kdsTranslate("Code d'association")}
        <input
          ref={field}
          dir="ltr"
          value={code}
          onChange={onType}
          placeholder="XXXX-XXXX"
          maxLength={9}
          autoCapitalize="characters"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          aria-invalid={shown !== null}
          aria-describedby={messageId}
          className="h-20 w-full rounded-key border-2 border-transparent bg-paper text-center font-bold font-mono text-amount text-ink tracking-widest aria-invalid:border-signal-bad"
        />
      </label>
      <ScreenButton type="submit" look="go" large disabled={busy || waitS > 0}>
        {kdsTranslate(busy ? 'Sécurisation de la liaison…' : 'Associer')}
      </ScreenButton>
      <p id={messageId} role="alert" className="min-h-14 font-semibold text-lg text-signal-warn">
        {shown && kdsTranslate(shown, { n: waitS, brand: productName })}
      </p>
    </form>
  );
}

function useCodeForm({ api, offered, notice, onPending }: CodeFormProps) {
  const field = useRef<HTMLInputElement>(null);
  const [code, setCode] = useState('');
  const [message, setMessage] = useState(notice);
  const [busy, setBusy] = useState(false);
  const [waitS, setWaitS] = useState(0);

  useEffect(() => {
    if (offered) setCode(offered.code);
  }, [offered]);
  useEffect(() => {
    if (waitS <= 0) return;
    const timer = setTimeout(() => setWaitS(waitS - 1), 1000);
    return () => clearTimeout(timer);
  }, [waitS]);

  /** Written into the field here: were it left to the next drawing, the caret would jump to the end. */
  function onType({ target }: ChangeEvent<HTMLInputElement>): void {
    const caret = typedPairingCode(target.value.slice(0, target.selectionStart ?? undefined)).length;
    target.value = typedPairingCode(target.value);
    target.setSelectionRange(caret, caret);
    setCode(target.value);
  }

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (busy || waitS > 0) return;
    if (isCompletePairingCode(code)) await pair();
    else setMessage('Saisissez les 8 caractères du code affiché sur la caisse');
    field.current?.focus();
  }

  async function pair(): Promise<void> {
    setBusy(true);
    setMessage(null);
    try {
      const { screen, key, hub, verifyNumber, brand } = await api.pair(code);
      showScreenBrand(brand);
      onPending({ ...screen, key, hub, status: 'pending', verifyNumber });
    } catch (thrown) {
      const error = thrown instanceof KdsApiError ? thrown : new KdsApiError(0, 'network');
      if (error.status === 429) setWaitS(Math.ceil(error.retryAfterS ?? PAIRING_RETRY_DEFAULT_S));
      else setMessage(refusalText(error));
    }
    setBusy(false);
  }

  return { code, field, onType, submit, busy, message, waitS };
}

function refusalText({ status, code }: KdsApiError): ScreenText {
  if (status === 426 || code === 'hub_outdated')
    return 'Mettez à jour toutes les caisses {brand}, puis associez cet écran';
  if ([400, 403, 409].includes(status))
    return 'Code invalide ou expiré — générez un nouveau code sur la caisse';
  return 'Caisse injoignable — vérifiez que cet écran est sur le Wi-Fi du personnel';
}
