import { setImmediate as letOthersAct } from 'node:timers/promises';

/**
 * Work that takes too long for the one thread that also serves the counter. It is written as a generator that says
 * `yield` wherever it may be interrupted: after a business day, after a few hundred rows, never inside a transaction.
 * One such function calls another with `yield*`.
 */
export type Sliced<Result> = Generator<void, Result, void>;

/** A request takes a few turns of the event loop, and may meet this much work in each. */
const WORK_BETWEEN_PAUSES_MS = 8;

const ROWS_PER_SLICE = 500;

/** Does the work and serves whoever else is waiting in between. A failure, such as a closed database, rejects. */
export async function withPauses<Result>(work: Sliced<Result>): Promise<Result> {
  for (;;) {
    // Also before the first slice: the caller may have worked already.
    await letOthersAct();
    const pauseAt = performance.now() + WORK_BETWEEN_PAUSES_MS;
    do {
      const slice = work.next();
      if (slice.done) return slice.value;
    } while (performance.now() < pauseAt);
  }
}

/** Does the work without a pause, for a caller that knows it to be small or has nobody waiting. */
export function atOnce<Result>(work: Sliced<Result>): Result {
  for (;;) {
    const slice = work.next();
    if (slice.done) return slice.value;
  }
}

/** A long list in parts that each make one slice. */
export function* partsOf<Row>(rows: readonly Row[], size = ROWS_PER_SLICE): Generator<Row[]> {
  for (let start = 0; start < rows.length; start += size) yield rows.slice(start, start + size);
}

export function sizeOf(pieces: readonly Uint8Array[]): number {
  return pieces.reduce((size, piece) => size + piece.length, 0);
}

export function* mapSliced<Row, Result>(
  rows: readonly Row[],
  convert: (row: Row) => Result,
): Sliced<Result[]> {
  const results: Result[] = [];
  for (const part of partsOf(rows)) {
    for (const row of part) results.push(convert(row));
    yield;
  }
  return results;
}

/** A sorted copy, in which equal rows keep their order. Sorting a whole catalogue by name takes too long for one slice. */
export function* sortSliced<Row>(rows: readonly Row[], compare: (a: Row, b: Row) => number): Sliced<Row[]> {
  if (rows.length <= ROWS_PER_SLICE) return [...rows].sort(compare);
  const middle = rows.length >> 1;
  const left = yield* sortSliced(rows.slice(0, middle), compare);
  const right = yield* sortSliced(rows.slice(middle), compare);
  const merged: Row[] = [];
  let [l, r] = [0, 0];
  while (l < left.length && r < right.length) {
    merged.push(compare(left[l]!, right[r]!) <= 0 ? left[l++]! : right[r++]!);
    if (merged.length % ROWS_PER_SLICE === 0) yield;
  }
  return merged.concat(left.slice(l), right.slice(r));
}
