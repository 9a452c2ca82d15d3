export const HIDDEN_TICK_MS = 10_000;

/** Runs one pass at a time. Each gives the pause before the next. */
export function createFeedScheduler(tick: () => Promise<number>) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopped = false;
  let running = false;
  let again = false;

  function schedule(delayMs: number): void {
    clearTimeout(timer);
    if (!stopped) timer = setTimeout(pass, delayMs);
  }

  async function pass(): Promise<void> {
    running = true;
    again = false;
    const delayMs = await tick().catch(() => HIDDEN_TICK_MS);
    running = false;
    schedule(again ? 0 : delayMs);
  }

  return {
    /** A pass now, or one more right after the pass that is running. */
    kick(): void {
      if (running) again = true;
      else schedule(0);
    },
    stop(): void {
      stopped = true;
      clearTimeout(timer);
    },
  };
}
