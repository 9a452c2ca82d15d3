import { isUnpaired } from './hub-error.ts';

interface Poll<Answer> {
  firstAfterMs?: number;
  /** From the end of one request to the start of the next. */
  pauseMs: number;
  onAnswer(answer: Answer): void;
  onFailure?(): void;
  onUnpaired?(): void;
}

/** Asks again and again, until the hub no longer knows the screen or the returned function is called. */
export function pollHub<Answer>(ask: () => Promise<Answer>, poll: Poll<Answer>): () => void {
  let stopped = false;
  let timer = setTimeout(pass, poll.firstAfterMs ?? 0);

  async function pass(): Promise<void> {
    try {
      const answer = await ask();
      if (!stopped) poll.onAnswer(answer);
    } catch (error) {
      if (stopped) return;
      if (isUnpaired(error)) return poll.onUnpaired?.();
      poll.onFailure?.();
    }
    if (!stopped) timer = setTimeout(pass, poll.pauseMs);
  }

  return () => {
    stopped = true;
    clearTimeout(timer);
  };
}
