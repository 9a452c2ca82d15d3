const MAX_SETTLE_ROUNDS = 20;

/**
 * One serial chain of passes for each destination: two sends to one printer never overlap, and a slow station
 * never holds the receipt printer up.
 */
export class DestinationChains {
  private readonly tails = new Map<string, Promise<void>>();
  /** Destinations whose next automatic pass waits on its chain already. */
  private readonly scheduled = new Set<string>();

  /** Runs the pass after everything that the destination has to do already. It never rejects. */
  append(destination: string, pass: () => Promise<void>): Promise<void> {
    const run = async (): Promise<void> => {
      try {
        await pass();
      } catch (error) {
        console.error('[print-queue]', error);
      }
    };
    const tail = this.whenIdle(destination).then(run);
    this.tails.set(destination, tail);
    return tail;
  }

  /** `append` for an automatic pass, of which at most one waits behind the one that runs. */
  appendOnce(destination: string, pass: () => Promise<void>): Promise<void> {
    if (this.scheduled.has(destination)) return this.whenIdle(destination);
    this.scheduled.add(destination);
    return this.append(destination, () => {
      this.scheduled.delete(destination);
      return pass();
    });
  }

  /** Resolves when the destination has run what was scheduled so far. */
  whenIdle(destination: string): Promise<void> {
    return this.tails.get(destination) ?? Promise.resolve();
  }

  /** Also waits for the passes that are scheduled meanwhile, but not for ever on a printer that is never left alone. */
  async whenSettled(destinations: readonly string[]): Promise<void> {
    for (let round = 0; round < MAX_SETTLE_ROUNDS; round++) {
      const tails = destinations.map((destination) => this.tails.get(destination));
      await Promise.all(tails);
      if (destinations.every((destination, index) => this.tails.get(destination) === tails[index])) return;
    }
  }

  async whenAllIdle(): Promise<void> {
    await Promise.all(this.tails.values());
  }
}
