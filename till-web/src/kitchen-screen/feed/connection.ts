const FEED_POLL_MS = 2000;
const FEED_BACKOFF_MS = [1000, 2000, 4000, 5000];
const FEED_BACKOFF_JITTER = 0.2;
const UNSTABLE_AFTER_MS = 6000;
const OFFLINE_AFTER_MS = 15_000;

export type ConnectionState = 'online' | 'unstable' | 'offline';

/** By the time since the last good poll, or since the screen opened. */
export function connectionState(silenceMs: number): ConnectionState {
  if (silenceMs >= OFFLINE_AFTER_MS) return 'offline';
  return silenceMs >= UNSTABLE_AFTER_MS ? 'unstable' : 'online';
}

/** After a failure the screens of a shop do not all come back at the same moment. */
export function nextPollDelay(failuresInARow: number): number {
  if (failuresInARow === 0) return FEED_POLL_MS;
  const delay = FEED_BACKOFF_MS[Math.min(failuresInARow, FEED_BACKOFF_MS.length) - 1]!;
  return delay * (1 + FEED_BACKOFF_JITTER * (2 * Math.random() - 1));
}
