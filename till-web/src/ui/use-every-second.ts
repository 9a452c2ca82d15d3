import { useEffect, useState } from 'react';

const TICK_MS = 1000;

/** Draws again every second, and gives the time of that drawing by the given clock. */
export function useEverySecond(clock: () => number = () => performance.now()): number {
  const [, setTicks] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setTicks((ticks) => ticks + 1), TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return clock();
}
