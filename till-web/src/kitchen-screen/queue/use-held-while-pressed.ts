import { useEffect, useEffectEvent, useState } from 'react';

/** The click comes a moment after the finger is lifted. */
const AFTER_RELEASE_MS = 100;
/** A drop of water on the glass must not hold the kitchen's orders back. */
const HOLD_MAX_MS = 1500;

/** While a finger is down, gives the value that it went down on: nothing moves or changes under it. */
export function useHeldWhilePressed<Value>(value: Value): Value {
  const [held, setHeld] = useState<{ value: Value } | null>(null);
  const hold = useEffectEvent(() => setHeld((before) => before ?? { value }));

  useEffect(() => {
    if (!held) return;
    const timer = setTimeout(() => setHeld(null), HOLD_MAX_MS);
    return () => clearTimeout(timer);
  }, [held]);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    function onPointer({ type }: PointerEvent): void {
      clearTimeout(timer);
      if (type === 'pointerdown') hold();
      else timer = setTimeout(() => setHeld(null), AFTER_RELEASE_MS);
    }
    const types = ['pointerdown', 'pointerup', 'pointercancel'] as const;
    for (const type of types) window.addEventListener(type, onPointer, true);
    return () => {
      clearTimeout(timer);
      for (const type of types) window.removeEventListener(type, onPointer, true);
    };
  }, []);

  return held ? held.value : value;
}
