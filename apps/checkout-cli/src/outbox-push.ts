import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { OutboxOutcome, PendingEvent } from '@kavru/checkout-engine/outbox';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import type { CloudClient, PushOutcome } from './cloud-client.ts';
import { type DeviceCredential, deviceAuthorization, loadDeviceCredential } from './device-credential.ts';
import { isCafeFact, schemaVersionOf, toEnvelope } from './event-envelope.ts';

const EVENTS_PER_PUSH = 100;
const PUSH_BODY_BUDGET = 1_200_000;
/** What the envelope adds to an event's payload, at most. */
const ENVELOPE_BYTES = 1000;
/** An event that the cloud left waiting so many times keeps its place only while there is room for all. */
const PATIENCE = 3;
/** How many such events the till looks past to find others. */
const MOST_PASSED = 1000;

/** How often each waiting event was offered in vain, since the start of the process. */
const triesInVain = new Map<string, number>();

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

  const limit = EVENTS_PER_PUSH + Math.min(triesInVain.size, MOST_PASSED);
  const pending = engine.listPendingOutbox(limit).filter(pushableTo(cloud));
  let events = chooseEvents(pending, EVENTS_PER_PUSH, cloud);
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
    return cloud.pushEvents(envelopes, authorization, { pending: engine.countPendingOutbox() });
  };

  let outcomes = await send(events);
  while (cloud.lastFault !== null && events.length > 1) {
    // One event is at fault, or all together are too large. Half as many go, until some get through or one is left.
    events = chooseEvents(pending, Math.ceil(events.length / 2), cloud);
    outcomes = await send(events);
  }
  if (cloud.lastFault !== null) outcomes = refusedAlone(events, cloud.lastFault);
  if (outcomes === null) return { ...nothingTaken(events), ...whyNothingGotThrough(cloud) };
  const verdicts = recordOutcomes(engine, events, outcomes);
  return { pushed: events.length, delivered: true, transport: 'answered', ...verdicts };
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

/**
 * At most `count` events, in the order in which they happened. When one push cannot hold all that wait, those that the
 * cloud keeps postponing let the others pass and take turns in the room that is left, so that they hold nothing up.
 */
function chooseEvents(
  pending: readonly PendingEvent[],
  count: number,
  { pushShare }: CloudClient,
): PendingEvent[] {
  const turnOf = ({ eventId }: PendingEvent): number => {
    const tries = triesInVain.get(eventId) ?? 0;
    return tries < PATIENCE ? 0 : tries;
  };
  const byTurn = pending.toSorted((a, b) => turnOf(a) - turnOf(b));
  const chosen = new Set(withinBodyBudget(byTurn.slice(0, count), PUSH_BODY_BUDGET * pushShare));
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
): Verdicts {
  const unanswered = new Map(events.map((event) => [event.eventId, event]));
  const verdicts: Verdicts = {
    accepted: 0,
    alreadyAccepted: 0,
    quarantined: 0,
    retryable: 0,
    cafeDeferred: 0,
  };
  for (const { eventId } of events) triesInVain.set(eventId, (triesInVain.get(eventId) ?? 0) + 1);
  withTransaction(engine.db, () => {
    for (const { eventId, status, reason } of outcomes) {
      const event = unanswered.get(eventId);
      if (!event) continue;
      unanswered.delete(eventId);
      const final = FINAL.get(status);
      if (final) {
        verdicts[final] += 1;
        engine.markOutboxOutcome(eventId, status as OutboxOutcome);
        triesInVain.delete(eventId);
      } else if (isCafeFact(event.eventType)) {
        verdicts.cafeDeferred += 1;
      } else {
        verdicts.retryable += 1;
        if (typeof reason === 'string') verdicts.retryableReason ??= reason;
      }
    }
  });
  return withoutVerdict(verdicts, unanswered.size);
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
