import { PIN_MAX_DIGITS } from '@kavru/domain/staff/pin-format';
import { type ComponentProps, useRef, useState } from 'react';
import { translate } from '../language/translate.ts';
import { Input } from '../ui/forms/fields.tsx';

export const CODE_MIN_LENGTH = 6;
/** A backup code: five characters, a hyphen, five characters. */
const CODE_MAX_LENGTH = 11;

export function pinDigits(typed: string): string {
  return typed.replace(/\D/g, '').slice(0, PIN_MAX_DIGITS);
}

type TextInputProps = Omit<ComponentProps<typeof Input>, 'type' | 'value' | 'onChange'> & {
  value: string;
  onChange: (value: string) => void;
};

export function PinInput({ onChange, ...native }: TextInputProps) {
  return (
    <Input
      type="password"
      inputMode="numeric"
      autoComplete="off"
      maxLength={PIN_MAX_DIGITS}
      mono
      onChange={(event) => onChange(pinDigits(event.target.value))}
      {...native}
    />
  );
}

/**
 * For a code of the authenticator or one from the list of backup codes. Those have capital letters, which the number
 * pad of a touch screen lacks: there a key at the end of the field changes the keyboard. Their dash comes by itself.
 */
export function CodeInput({ onChange, className = '', ...native }: TextInputProps) {
  const input = useRef<HTMLInputElement>(null);
  const [letters, setLetters] = useState(false);
  return (
    <span dir="ltr" className="relative block">
      <Input
        ref={input}
        inputMode={letters ? 'text' : 'numeric'}
        autoComplete="one-time-code"
        autoCapitalize="characters"
        spellCheck={false}
        placeholder="000000"
        mono
        className={`pointer-coarse:pe-16 ${className}`}
        onChange={({ target }) =>
          onChange(
            target.value
              .replace(/\s/g, '')
              .toUpperCase()
              .replace(/^(\w{5})(\w{5})$/, '$1-$2')
              .slice(0, CODE_MAX_LENGTH),
          )
        }
        {...native}
      />
      <button
        type="button"
        aria-label={letters ? translate('Clavier à chiffres') : translate('Clavier à lettres')}
        className="absolute end-0 top-0 hidden h-full min-w-14 font-semibold text-brand-deep text-sm pointer-coarse:block"
        onClick={() => {
          setLetters(!letters);
          input.current?.focus();
        }}
      >
        {letters ? '123' : 'ABC'}
      </button>
    </span>
  );
}
