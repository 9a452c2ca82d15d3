/** Keys that follow each other without a pause: a number that somebody types, or the code of a scanner. */
export interface KeyRun {
  /** What the field held before the first key. */
  valueBefore: string;
  text: string;
  /** The Enter at the end counts too. */
  keys: number;
  firstAtMs: number;
  latestAtMs: number;
  scanned: boolean;
}

/** The slowest scanner pauses less, and a hand needs longer from the keys to an article. */
const RUN_PAUSE_MS = 500;

/** Between two keys of a scanner passes less time, between two keys under fingers more. */
export const SCANNER_PAUSE_MS = 35;

/** What no fingers keep up: so many keys, with less than this between them on average. */
const SCANNER_PACES = [
  { keys: 5, pauseMs: SCANNER_PAUSE_MS },
  { keys: 8, pauseMs: 80 },
];

/** The run that a key at this moment belongs to: the latest one goes on, or a new one begins. */
export function runAt(latest: KeyRun | null, atMs: number, value: string): KeyRun {
  if (latest && atMs - latest.latestAtMs < RUN_PAUSE_MS) return { ...latest, latestAtMs: atMs };
  return { valueBefore: value, text: '', keys: 0, firstAtMs: atMs, latestAtMs: atMs, scanned: false };
}

export function hasScannersPace({ keys, firstAtMs, latestAtMs }: KeyRun): boolean {
  return SCANNER_PACES.some(
    (pace) => keys >= pace.keys && latestAtMs - firstAtMs < pace.pauseMs * (keys - 1),
  );
}
