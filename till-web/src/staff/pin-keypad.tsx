import { PIN_MIN_DIGITS } from '@kavru/domain/staff/pin-format';
import { IconBackspace } from '@tabler/icons-react';
import { useEffect, useRef } from 'react';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { pinDigits } from './credential-fields.tsx';

const DIGITS = ['1', '2', '3', '4', '5', '6', '7', '8', '9'] as const;

export interface PinEntry {
  pin: string;
  setPin: (change: (pin: string) => string) => void;
  busy: boolean;
  onSubmit: () => void;
}

const withDigit = (digit: string) => (pin: string) => pinDigits(pin + digit);
const withoutLast = (pin: string) => pin.slice(0, -1);

/**
 * One dot for each digit that was typed, and no empty ones: the till does not know how long this PIN is, and four
 * places would say that it ends there. The row keeps its height and its middle while digits come and go.
 */
export function PinDots({ pin }: { pin: string }) {
  const places = Array.from(pin, (_, place) => place);
  return (
    <div className="flex h-4 items-center justify-center">
      {pin === '' && <p className="text-ink-soft text-sm">{translate('4 à 8 chiffres.')}</p>}
      <div
        role="img"
        aria-label={translate('{n} chiffre(s) saisi(s)', { n: pin.length })}
        className="flex gap-4"
      >
        {places.map((place) => (
          <span key={place} className="size-4 rounded-full bg-brand-deep" />
        ))}
      </div>
    </div>
  );
}

/** Laid out as on every telephone, in Arabic too. */
export function PinKeypad({ pin, setPin, busy, onSubmit }: PinEntry) {
  return (
    <div dir="ltr" className="grid grid-cols-3 gap-2">
      {DIGITS.map((digit) => (
        <Button key={digit} size="key" onClick={() => setPin(withDigit(digit))}>
          {digit}
        </Button>
      ))}
      <Button size="key" aria-label={translate('Effacer')} onClick={() => setPin(withoutLast)}>
        <IconBackspace aria-hidden size={28} />
      </Button>
      <Button size="key" onClick={() => setPin(withDigit('0'))}>
        0
      </Button>
      <Button variant="primary" size="key" disabled={busy || pin.length < PIN_MIN_DIGITS} onClick={onSubmit}>
        <span className="text-lg">{busy ? '…' : translate('Entrer')}</span>
      </Button>
    </div>
  );
}

/** The keyboard does what the keypad does, wherever the focus is. */
export function usePinKeyboard(entry: PinEntry & { onEscape: () => void; active: boolean }): void {
  const latest = useRef(entry);
  useEffect(() => {
    latest.current = entry;
  });

  useEffect(() => {
    if (!entry.active) return;
    function onKeyDown(event: KeyboardEvent): void {
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      const { setPin, onSubmit, onEscape } = latest.current;
      const digit = digitOf(event);
      if (digit !== undefined) setPin(withDigit(digit));
      else if (event.key === 'Backspace') setPin(withoutLast);
      else if (event.key === 'Enter') onSubmit();
      else if (event.key === 'Escape') onEscape();
      else return;
      // The keypad's button touched last still has the focus: Enter would press it as well.
      event.preventDefault();
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [entry.active]);
}

/** A French keyboard gives the digits of its upper row only with Shift; beside a keypad the key itself is enough. */
export function digitOf({ key, code }: KeyboardEvent): string | undefined {
  return /^\d$/.test(key) ? key : /^Digit(\d)$/.exec(code)?.[1];
}
