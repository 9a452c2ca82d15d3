import { useState } from 'react';
import { isTouchOnlyDevice } from '../selling/selling-keys.ts';
import { Input, type InputProps } from '../ui/fields.tsx';

/**
 * A field that has the focus, though often nothing needs to be typed. On a tablet its keyboard would cover the
 * buttons that are touched instead; there it waits for a touch of its own.
 */
export function QuietInput({ inputMode = 'text', ...native }: InputProps) {
  const [typing, setTyping] = useState(() => !isTouchOnlyDevice());
  return (
    <Input
      inputMode={typing ? inputMode : 'none'}
      autoComplete="off"
      onPointerDown={() => setTyping(true)}
      {...native}
    />
  );
}
