import type { PendingEvent } from '@kavru/checkout-engine/outbox';

// Events go in the order in which they happened. One steps back only when the cloud keeps leaving it while it takes
// later ones, and what refers to it waits with it. All this is remembered until the process ends.

/** So often an event is offered in vain before the till asks whether the fault is its own. */
const PATIENCE = 3;
/** How many waiting events the till looks past to find others. */
const MOST_PASSED = 1000;

const triesInVain = new Map<string, number>();
/** Those that stepped back, with the number of their last turn. */
const steppedBack = new Map<string, number>();
let turns = 0;

/** How many events must be read beyond one push, because those in front may not be the next to go. */
export function eventsToLookPast(): number {
  return triesInVain.size === 0 ? 0 : MOST_PASSED;
}

export function noteSettled(eventId: string): void {
  triesInVain.delete(eventId);
  steppedBack.delete(eventId);
}

export function noteLeftWaiting(events: readonly PendingEvent[]): void {
  for (const { eventId } of events) {
    triesInVain.set(eventId, (triesInVain.get(eventId) ?? 0) + 1);
    if (steppedBack.has(eventId)) steppedBack.set(eventId, ++turns);
  }
}

export function hasSteppedBack({ eventId }: PendingEvent): boolean {
  return steppedBack.has(eventId);
}

/** Whether an event has been in front, and offered in vain, for too long. */
export function holdsOthersUp(event: PendingEvent): boolean {
  return !hasSteppedBack(event) && (triesInVain.get(event.eventId) ?? 0) > PATIENCE;
}

export function stepBack(events: readonly PendingEvent[]): void {
  for (const { eventId } of events) steppedBack.set(eventId, ++turns);
}

/** Who goes first when one push cannot hold all: those that stepped back take turns in the room that is left. */
export function byTurn(events: readonly PendingEvent[]): PendingEvent[] {
  const turnOf = ({ eventId }: PendingEvent): number => steppedBack.get(eventId) ?? 0;
  return events.toSorted((a, b) => turnOf(a) - turnOf(b));
}

/** Without what refers to an event that `waits`, be it through others: a return must not come before its sale. */
export function withoutDependents(
  pending: readonly PendingEvent[],
  waits: (event: PendingEvent) => boolean,
): PendingEvent[] {
  const awaited = new Set<string>();
  return pending.filter((event) => {
    const depends = awaited.size > 0 && (awaited.has(event.aggregateId) || names(event.payload, awaited));
    // Nearly every event names its shop, which the cloud knows without any of them.
    if ((depends || waits(event)) && event.aggregateId !== event.tenantId) awaited.add(event.aggregateId);
    return !depends;
  });
}

function names(value: unknown, ids: ReadonlySet<string>): boolean {
  if (typeof value === 'string') return ids.has(value);
  return typeof value === 'object' && value !== null && Object.values(value).some((part) => names(part, ids));
}
