import { useState } from 'react';
import { Input, type InputProps } from './fields.tsx';

/** A tablet without mouse: a focused field would open its keyboard over half of the screen. */
export function isTouchOnlyDevice(): boolean {
  return matchMedia('(pointer: coarse)').matches && !matchMedia('(any-pointer: fine)').matches;
}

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
