import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { OutboxOutcome, PendingEvent } from '@kavru/checkout-engine/outbox';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { type CloudClient, FAILED_CLOUD, type PushOutcome, type PushReport } from './cloud-client.ts';
import { type DeviceCredential, deviceAuthorization, loadDeviceCredential } from './device-credential.ts';
import { isCafeFact, schemaVersionOf, toEnvelope } from './event-envelope.ts';
import {
  byTurn,
  eventsToLookPast,
  hasSteppedBack,
  holdsOthersUp,
  noteLeftWaiting,
  noteSettled,
  stepBack,
  withoutDependents,
} from './outbox-order.ts';

const EVENTS_PER_PUSH = 100;
const PUSH_BODY_BUDGET = 1_200_000;
/** What the envelope adds to an event's payload, at most. */
const ENVELOPE_BYTES = 1000;
/** How many further pushes one round spends on finding an event that the cloud takes. */
const MOST_PROBES = 11;

/** What became of one push. */
export interface PushSummary {
  /** Events that were chosen for it. */
  pushed: number;
  accepted: number;
  alreadyAccepted: number;
  quarantined: number;
  /** Events that wait for the next push. */
  retryable: number;
  /** Café events that the cloud does not want yet. */
  cafeDeferred: number;
  /**
   * The cloud took the events in hand: those that wait were postponed by it, one by one. False when nothing got
   * through to them, whatever the reason, and when there was nothing to push.
   */
  delivered: boolean;
  /** Absent when nothing was sent. A refused or unreadable credential counts as answered. */
  transport?: 'answered' | 'throttled' | 'unreachable';
  /** Why events wait, as far as it is known. */
  retryableReason?: string;
  /** How long a throttling cloud asked the till to stay away. */
  retryAfterMs?: number;
}

/**
 * Sends the next events to the cloud, in the order in which they happened, and records its verdict on each. An event
 * leaves the outbox by such a verdict only: what was sent and not answered is sent again, and the cloud knows it by
 * its id.
 */
export async function pushPendingOutbox(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
): Promise<PushSummary> {
  engine.backfillCustomerSync(config.tenantId, config.deviceId);
  engine.backfillLocaleSync(config.tenantId, config.deviceId);

  const pending = pushableEvents(engine, cloud);
  const events = chooseEvents(pending, EVENTS_PER_PUSH, cloud);
  if (events.length === 0) return nothingTaken(events);

  let credential: DeviceCredential | null;
  try {
    credential = loadDeviceCredential(config.dbPath);
  } catch {
    const retryableReason = 'credential_unavailable';
    return { ...nothingTaken(events), transport: 'answered', retryableReason };
  }
  // Without a credential the cloud itself says what it thinks of that.
  const authorization = credential ? deviceAuthorization(credential) : undefined;
  const staff = engine.listStaff(config.tenantId);
  const send = (next: readonly PendingEvent[]): Promise<PushOutcome[] | null> => {
    const envelopes = next.map((event) => toEnvelope(event, config, staff));
    return cloud.pushEvents(envelopes, authorization, pushReportOf(engine, config));
  };

  const line = { engine, cloud, send };
  const first = await offer(line, pending, EVENTS_PER_PUSH);
  if (first.summary.delivered && !first.lastTaken && first.left.some(holdsOthersUp)) {
    return probe(line, pending, first);
  }
  const lastTaken = first.lastTaken?.localSequence ?? 0;
  stepBack(first.left.filter((event) => holdsOthersUp(event) && event.localSequence < lastTaken));
  return first.summary;
}

function pushableEvents(engine: CheckoutEngine, cloud: CloudClient): PendingEvent[] {
  const listed = engine.listPendingOutbox(EVENTS_PER_PUSH + eventsToLookPast()).filter(pushableTo(cloud));
  return withoutDependents(listed, hasSteppedBack);
}

/** Whether anything waits for its turn. An event that has stepped back keeps nothing waiting. */
export function hasEventsInLine(engine: CheckoutEngine, cloud: CloudClient): boolean {
  return pushableEvents(engine, cloud).some((event) => !hasSteppedBack(event));
}

/** How far behind the till is, which it tells with every push. */
export function pushReportOf(engine: CheckoutEngine, { tenantId }: DeviceConfig): PushReport {
  const pending = engine.countPendingOutbox();
  try {
    const { since, backlog } = engine.cafeCloudFactsStatus(tenantId);
    return { pending, cafeSince: since ?? undefined, cafeBacklog: backlog };
  } catch {
    // Sales go out whatever is wrong with the café's facts.
    return { pending };
  }
}

interface Line {
  engine: CheckoutEngine;
  cloud: CloudClient;
  send: (events: readonly PendingEvent[]) => Promise<PushOutcome[] | null>;
}

interface Offer {
  summary: PushSummary;
  /** What the cloud had in hand and left waiting. */
  left: readonly PendingEvent[];
  lastTaken?: PendingEvent | undefined;
}

/** Offers the cloud the next `count` of these events. */
async function offer(
  { engine, cloud, send }: Line,
  pending: readonly PendingEvent[],
  count: number,
): Promise<Offer> {
  let events = chooseEvents(pending, count, cloud);
  let outcomes = await send(events);
  while (cloud.lastFault !== null && events.length > 1) {
    // One event is at fault, or all together are too large. Half as many go, until some get through or one is left.
    events = chooseEvents(pending, Math.ceil(events.length / 2), cloud);
    outcomes = await send(events);
  }
  if (cloud.lastFault !== null) outcomes = refusedAlone(events, cloud.lastFault);
  if (outcomes === null)
    return { summary: { ...nothingTaken(events), ...whyNothingGotThrough(cloud) }, left: [] };

  const { verdicts, settled } = recordOutcomes(engine, events, outcomes);
  const left = events.filter(({ eventId }) => !settled.has(eventId));
  for (const eventId of settled) noteSettled(eventId);
  noteLeftWaiting(left);
  // A cloud that fails over a single event may be failing over everything: no reason to call this till refused.
  const transport = cloud.lastFault === FAILED_CLOUD ? 'unreachable' : 'answered';
  return {
    summary: { pushed: events.length, delivered: true, transport, ...verdicts },
    left,
    lastTaken: events.findLast(({ eventId }) => settled.has(eventId)),
  };
}

/**
 * The cloud has once more taken none of the first events. Whether the fault is theirs or its own shows by offering it
 * the following ones at once. While it takes none of those either, nothing changes its place, and the next round begins
 * with the first again. The summary is that of the last offer.
 */
async function probe(line: Line, pending: readonly PendingEvent[], first: Offer): Promise<PushSummary> {
  const left = new Set(first.left);
  const waits = (event: PendingEvent): boolean => left.has(event) || hasSteppedBack(event);
  let last = first;
  for (let probes = 1; probes <= MOST_PROBES && last.summary.delivered && !last.lastTaken; probes += 1) {
    const others = withoutDependents(pending, waits).filter((event) => !waits(event));
    // A run of faulty events may be longer than one round's probes: the last one looks beyond its end.
    const next =
      probes < MOST_PROBES
        ? others
        : withoutDependents(pending, () => true)
            .filter((event) => !waits(event))
            .slice(-1);
    if (next.length === 0) break;
    last = await offer(line, next, line.cloud.lastFault === null ? EVENTS_PER_PUSH : 1);
    for (const event of last.left) left.add(event);
  }
  const lastTaken = last.lastTaken?.localSequence ?? 0;
  stepBack([...left].filter((event) => event.localSequence < lastTaken));
  return last.summary;
}

function nothingTaken({ length }: readonly PendingEvent[]): PushSummary {
  return {
    pushed: length,
    accepted: 0,
    alreadyAccepted: 0,
    quarantined: 0,
    retryable: length,
    cafeDeferred: 0,
    delivered: false,
  };
}

/** It waits like an event that the cloud postponed. */
function refusedAlone(events: readonly PendingEvent[], status: number): PushOutcome[] {
  return events.map(({ eventId }) => ({ eventId, status: 'refused', reason: `http_${status}` }));
}

/** Older clouds do not read every café event; until the cloud has said what it reads, they all wait. */
function pushableTo(cloud: CloudClient): (event: PendingEvent) => boolean {
  const readable = cloud.eventSchemaMax ?? 0;
  return ({ eventType }) => !isCafeFact(eventType) || schemaVersionOf(eventType) <= readable;
}

/** At most `count` events, in the order in which they happened. */
function chooseEvents(
  pending: readonly PendingEvent[],
  count: number,
  { pushShare }: CloudClient,
): PendingEvent[] {
  const chosen = new Set(withinBodyBudget(byTurn(pending).slice(0, count), PUSH_BODY_BUDGET * pushShare));
  return pending.filter((event) => chosen.has(event));
}

/** The longest run from the first event on that fits one push. An event that is too large for any goes alone. */
function withinBodyBudget(events: readonly PendingEvent[], budget: number): PendingEvent[] {
  let total = 0;
  const end = events.findIndex(({ payload }, index) => {
    total += Buffer.byteLength(JSON.stringify(payload ?? null)) + ENVELOPE_BYTES;
    return index > 0 && total > budget;
  });
  return events.slice(0, end === -1 ? undefined : end);
}

type Reason = Pick<PushSummary, 'transport' | 'retryableReason' | 'retryAfterMs'>;

function whyNothingGotThrough({ lastRejection, lastRetryAfterMs }: CloudClient): Reason {
  if (lastRejection) return { transport: 'answered', retryableReason: lastRejection.error };
  if (lastRetryAfterMs !== null) return { transport: 'throttled', retryAfterMs: lastRetryAfterMs };
  return { transport: 'unreachable' };
}

type Verdicts = Pick<
  PushSummary,
  'accepted' | 'alreadyAccepted' | 'quarantined' | 'retryable' | 'cafeDeferred' | 'retryableReason'
>;

const FINAL: ReadonlyMap<string, 'accepted' | 'alreadyAccepted' | 'quarantined'> = new Map([
  ['accepted', 'accepted'],
  ['already_accepted', 'alreadyAccepted'],
  ['quarantined', 'quarantined'],
]);

/** Only a verdict on an event that was just sent counts: any other would drop an event that the cloud never saw. */
function recordOutcomes(
  engine: CheckoutEngine,
  events: readonly PendingEvent[],
  outcomes: readonly PushOutcome[],
): { verdicts: Verdicts; settled: ReadonlySet<string> } {
  const settled = new Set<string>();
  const unanswered = new Map(events.map((event) => [event.eventId, event]));
  const verdicts: Verdicts = {
    accepted: 0,
    alreadyAccepted: 0,
    quarantined: 0,
    retryable: 0,
    cafeDeferred: 0,
  };
  withTransaction(engine.db, () => {
    for (const { eventId, status, reason } of outcomes) {
      const event = unanswered.get(eventId);
      if (!event) continue;
      unanswered.delete(eventId);
      const final = FINAL.get(status);
      if (final) {
        verdicts[final] += 1;
        engine.markOutboxOutcome(eventId, status as OutboxOutcome);
        settled.add(eventId);
      } else if (isCafeFact(event.eventType)) {
        verdicts.cafeDeferred += 1;
      } else {
        verdicts.retryable += 1;
        if (typeof reason === 'string') verdicts.retryableReason ??= reason;
      }
    }
  });
  return { verdicts: withoutVerdict(verdicts, unanswered.size), settled };
}

/** An event that the cloud passed over waits like one that it postponed. */
function withoutVerdict(verdicts: Verdicts, count: number): Verdicts {
  if (count === 0) return verdicts;
  return {
    ...verdicts,
    retryable: verdicts.retryable + count,
    retryableReason: verdicts.retryableReason ?? 'no_outcome',
  };
}
