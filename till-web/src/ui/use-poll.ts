import { useEffect, useEffectEvent } from 'react';

/** Asks again every so often, for as long as the component is drawn. The first time is the caller's. */
export function usePoll(ask: () => unknown, everyMs: number): void {
  const askNow = useEffectEvent(() => void ask());
  useEffect(() => {
    const timer = setInterval(askNow, everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
}
