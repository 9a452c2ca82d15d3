import type { ComponentProps } from 'react';
import { Input } from '../ui/forms/fields.tsx';

export const AUTHENTICATOR_DIGITS = 6;

/** The authenticator's code where the cloud checks it, which takes no backup code. */
export function AuthenticatorInput({
  onChange,
  ...native
}: Omit<ComponentProps<typeof Input>, 'onChange'> & { onChange: (digits: string) => void }) {
  return (
    <Input
      mono
      inputMode="numeric"
      autoComplete="one-time-code"
      // A `maxLength` would cut a pasted "123 456" before its blank is dropped.
      onChange={({ target }) => onChange(target.value.replace(/\D/g, '').slice(0, AUTHENTICATOR_DIGITS))}
      {...native}
    />
  );
}
