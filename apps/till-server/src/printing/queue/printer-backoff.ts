const BACKOFF_BASE_MS = 2000;
/** Nothing is ever put off for longer. What seems to be was put off before the clock was set back. */
export const LONGEST_PAUSE_MS = 60_000;
/** From the end of a pause until the attempt that follows it has failed too, at the latest. */
const NEXT_ATTEMPT_MS = 10_000;

/** 2, 4, 8, 16, 32 and then always 60 seconds. */
export function retryDelayMs(failures: number): number {
  return Math.min(LONGEST_PAUSE_MS, BACKOFF_BASE_MS * 2 ** Math.max(0, failures - 1));
}

interface Pause {
  failures: number;
  untilMs: number;
}

/** Leaves a printer that does not answer alone for a while, longer after every failure. Forgotten at a restart. */
export class PrinterBackoff {
  private readonly pauses = new Map<string, Pause>();

  isPaused(destination: string, nowMs: number): boolean {
    return this.pauseLeftMs(destination, nowMs) > 0;
  }

  /** Whether the printer failed its last attempt, and that is not long ago. */
  isSilent(destination: string, nowMs: number): boolean {
    return this.pauseLeftMs(destination, nowMs) > -NEXT_ATTEMPT_MS;
  }

  private pauseLeftMs(destination: string, nowMs: number): number {
    const leftMs = (this.pauses.get(destination)?.untilMs ?? 0) - nowMs;
    return leftMs > LONGEST_PAUSE_MS ? Number.NEGATIVE_INFINITY : leftMs;
  }

  /**
   * Gives the time of the next automatic attempt. An impatient person who tries again and again neither makes the
   * pauses longer nor shortens the one that is in force.
   */
  failed(destination: string, nowMs: number, byPerson: boolean): number {
    const pause = this.pauses.get(destination) ?? { failures: 0, untilMs: 0 };
    const failures = byPerson ? Math.max(1, pause.failures) : pause.failures + 1;
    const next = nowMs + retryDelayMs(failures);
    const untilMs = byPerson && this.isPaused(destination, nowMs) ? Math.max(pause.untilMs, next) : next;
    this.pauses.set(destination, { failures, untilMs });
    return untilMs;
  }

  answered(destination: string): void {
    this.pauses.delete(destination);
  }
}
