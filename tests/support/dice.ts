/** The same numbers in every run (mulberry32), so that a case that fails can be looked at again. */
export function dice(seed: number) {
  let state = seed;
  const next = (): number => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  /** A whole number from `from` to `to`. */
  const whole = (from: number, to: number): number => from + Math.floor(next() * (to - from + 1));
  return {
    whole,
    chance: (percent: number): boolean => whole(1, 100) <= percent,
    /** Nothing of an empty list. */
    oneOf: <Item>(items: readonly Item[]): Item => items[whole(0, items.length - 1)]!,
  };
}

export type Dice = ReturnType<typeof dice>;
