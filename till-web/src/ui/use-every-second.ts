import { useState } from 'react';
import { usePoll } from './use-poll.ts';

const TICK_MS = 1000;

/** Draws again every second, and gives the time of that drawing by the given clock. */
export function useEverySecond(clock: () => number = () => performance.now()): number {
  const [, setTicks] = useState(0);
  usePoll(() => setTicks((ticks) => ticks + 1), TICK_MS);
  return clock();
}
