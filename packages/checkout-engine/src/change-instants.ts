/** How far ahead of this till's clock that of another till in the café may be. */
export const CLOCK_SKEW_MS = 10 * 60_000;

/** `at`, unless one of these is as late: a clock has been put back since, or that of another till is behind. */
export function instantAfter(known: readonly string[], at: string): string {
  return known.some((one) => one >= at) ? instantOfChange(...known) : at;
}

/**
 * When a change made here counts as made. Of two tills' changes the later one holds everywhere, so it comes after what
 * it replaces, also on a till whose clock is behind the other's.
 */
export function instantOfChange(...replaced: readonly (string | null | undefined)[]): string {
  const known = replaced.map((at) => Date.parse(at ?? '')).filter((time) => !Number.isNaN(time));
  return new Date(Math.max(Date.now(), ...known.map((time) => time + 1))).toISOString();
}
