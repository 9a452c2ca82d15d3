import type { ReactNode } from 'react';
import { translate } from '../../language/translate.ts';
import { Field, Input } from './fields.tsx';

export interface Bounds {
  min: number;
  max: number;
}

export function isWithin(text: string, { min, max }: Bounds): boolean {
  return /^\d+$/.test(text.trim()) && Number(text) >= min && Number(text) <= max;
}

/** A port, or a delay. It stays as it is typed; without a hint that names the bounds, its error does. */
export function WholeNumberField({
  label,
  hint,
  bounds,
  value,
  onChange,
}: {
  label: string;
  hint?: ReactNode;
  bounds: Bounds;
  value: string;
  onChange: (typed: string) => void;
}) {
  const invalid = !isWithin(value, bounds);
  return (
    <Field
      label={label}
      hint={hint}
      error={invalid && !hint && translate('De {min} à {max}.', { ...bounds })}
    >
      <Input
        mono
        dir="ltr"
        inputMode="numeric"
        autoComplete="off"
        aria-invalid={invalid}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
    </Field>
  );
}
