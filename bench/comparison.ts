/** How long two ways of working take, beside each other. */
export interface Comparison {
  /** How many times as long as the yardstick. */
  ratio: number;
  subjectMs: number;
  yardstickMs: number;
}

type Work = () => unknown;

/** The answer of work that has timed itself, because most of it happens in another process. */
export class OwnTime {
  readonly ms: number;

  constructor(ms: number) {
    this.ms = ms;
  }
}

/**
 * Both take turns, so that whatever else the machine does slows both alike, and the middle of all pairs counts. The
 * warm-up is not measured: it compiles the code and fills the database's page cache.
 */
export async function compare(
  subject: Work,
  yardstick: Work,
  { rounds = 200, warmUp = 20 }: { rounds?: number; warmUp?: number } = {},
): Promise<Comparison> {
  const pairs: Comparison[] = [];
  for (let round = -warmUp; round < rounds; round += 1) {
    // Who comes second finds the processor warm, so they also take turns at that.
    const isFirst = round % 2 === 0;
    const before = isFirst ? await timeOf(subject) : 0;
    const yardstickMs = await timeOf(yardstick);
    const subjectMs = isFirst ? before : await timeOf(subject);
    if (round >= 0) pairs.push({ ratio: subjectMs / yardstickMs, subjectMs, yardstickMs });
  }
  const middleOf = (part: keyof Comparison): number =>
    pairs.map((pair) => pair[part]).sort((a, b) => a - b)[Math.floor(rounds / 2)]!;
  return {
    ratio: middleOf('ratio'),
    subjectMs: middleOf('subjectMs'),
    yardstickMs: middleOf('yardstickMs'),
  };
}

async function timeOf(work: Work): Promise<number> {
  const start = performance.now();
  const result = await work();
  return result instanceof OwnTime ? result.ms : performance.now() - start;
}
