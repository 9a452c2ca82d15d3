import { useState } from 'react';
import { isTouchOnlyDevice } from '../selling/selling-keys.ts';
import { Input, type InputProps } from '../ui/forms/fields.tsx';

/**
 * For a field that has the focus, though often nothing needs to be typed. On a tablet its keyboard would cover the
 * buttons that are touched instead; there it waits for a touch of its own.
 */
export function useQuietKeyboard(inputMode: InputProps['inputMode']) {
  const [typing, setTyping] = useState(() => !isTouchOnlyDevice());
  return { inputMode: typing ? inputMode : 'none', onPointerDown: () => setTyping(true) } as const;
}

export function QuietInput(native: InputProps) {
  return <Input autoComplete="off" {...useQuietKeyboard('text')} {...native} />;
}
