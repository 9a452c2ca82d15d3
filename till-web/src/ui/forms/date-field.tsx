import { type ComponentProps, useLayoutEffect, useRef } from 'react';
import { Input } from './fields.tsx';

/** A year is typed digit by digit: "0002", "0020", "0202" are on their way to 2025. */
const HALF_TYPED_YEAR = /^0/;

export interface DateFieldProps
  extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'defaultValue' | 'onChange'> {
  /** "YYYY-MM-DD", or the empty text for no date. */
  value: string;
  onChange: (date: string) => void;
}

/**
 * A date that can be typed. The browser keeps what is being typed: if the page wrote the value back after every
 * digit, "05 02 2025" would end as another date. Only whole dates are told; a half-typed one is put back on leaving.
 */
export function DateField({ value, onChange, onBlur, ...native }: DateFieldProps) {
  const input = useRef<HTMLInputElement>(null);

  useLayoutEffect(() => {
    const element = input.current;
    if (element && element.value !== value && !HALF_TYPED_YEAR.test(element.value)) element.value = value;
  }, [value]);

  return (
    <Input
      // Without an end the browser takes years of six digits.
      max="9999-12-31"
      {...native}
      ref={input}
      type="date"
      mono
      defaultValue={value}
      onChange={(event) => {
        const typed = event.target.value;
        // While one part is missing the browser reports no date at all; that is no wish to clear the field.
        if (!HALF_TYPED_YEAR.test(typed) && !event.target.validity.badInput) onChange(typed);
      }}
      onBlur={(event) => {
        if (event.target.value !== value || event.target.validity.badInput) event.target.value = value;
        onBlur?.(event);
      }}
    />
  );
}
