import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';

// Each running report takes its slice of every turn of the event loop, and holds its rows in memory. So that ten
// downloads cost the counter no more than one, all reports and exports of the process wait in one line.

let lastInLine: Promise<unknown> = Promise.resolve();

const flightsByEngine = new WeakMap<CheckoutEngine, Map<string, Promise<unknown>>>();

/**
 * Computes a report when those asked for earlier are done. Whoever asks under the key of one that is waiting or running
 * gets that one's outcome, and must not change it. So the key begins with the report's name, and holds everything else
 * that the result depends on. A `compute` that waited for another flight would wait for ever.
 */
export function reportFlight<Result>(
  engine: CheckoutEngine,
  keyFields: readonly (string | number | null | undefined)[],
  compute: () => Promise<Result>,
): Promise<Result> {
  const flights = flightsByEngine.get(engine) ?? new Map<string, Promise<unknown>>();
  flightsByEngine.set(engine, flights);
  const key = JSON.stringify(keyFields);
  const underWay = flights.get(key);
  if (underWay) return underWay as Promise<Result>;

  const flight = afterEarlierReports(compute).finally(() => flights.delete(key));
  flights.set(key, flight);
  return flight;
}

/** A place in the line for long work that nobody shares. */
export function afterEarlierReports<Result>(compute: () => Promise<Result>): Promise<Result> {
  const turn = lastInLine.then(compute);
  // The failure is its callers' to answer, and the result theirs to keep.
  lastInLine = turn.then(forget, forget);
  return turn;
}

function forget(): void {}
