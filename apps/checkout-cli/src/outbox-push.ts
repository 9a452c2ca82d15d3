import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { OutboxOutcome, PendingEvent } from '@kavru/checkout-engine/outbox';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import type { CloudClient, PushOutcome } from './cloud-client.ts';
import { type DeviceCredential, deviceAuthorization, loadDeviceCredential } from './device-credential.ts';
import { isCafeFact, schemaVersionOf, toEnvelope } from './event-envelope.ts';

const EVENTS_PER_PUSH = 100;
export const PUSH_BODY_BUDGET = 1_200_000;
/** What the envelope adds to an event's payload, at most. */
const ENVELOPE_BYTES = 1000;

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

  const events = withinBodyBudget(engine.listPendingOutbox(EVENTS_PER_PUSH).filter(pushableTo(cloud)));
  const summary: PushSummary = {
    pushed: events.length,
    accepted: 0,
    alreadyAccepted: 0,
    quarantined: 0,
    retryable: 0,
    cafeDeferred: 0,
    delivered: false,
  };
  if (events.length === 0) return summary;

  let credential: DeviceCredential | null;
  try {
    credential = loadDeviceCredential(config.dbPath);
  } catch {
    const retryableReason = 'credential_unavailable';
    return { ...summary, retryable: events.length, transport: 'answered', retryableReason };
  }
  // Without a credential the cloud itself says what it thinks of that.
  const authorization = credential ? deviceAuthorization(credential) : undefined;
  const staff = engine.listStaff(config.tenantId);
  const envelopes = events.map((event) => toEnvelope(event, config, staff));
  const report = { pending: engine.countPendingOutbox() };
  const outcomes = await cloud.pushEvents(envelopes, authorization, report);
  if (outcomes === null) return { ...summary, retryable: events.length, ...whyNothingGotThrough(cloud) };
  return { ...summary, delivered: true, transport: 'answered', ...recordOutcomes(engine, events, outcomes) };
}

/** Older clouds do not read every café event; until the cloud has said what it reads, they all wait. */
export function pushableTo(cloud: CloudClient): (event: PendingEvent) => boolean {
  const readable = cloud.eventSchemaMax ?? 0;
  return ({ eventType }) => !isCafeFact(eventType) || schemaVersionOf(eventType) <= readable;
}

/** The longest run from the first event on that fits one push. An event that is too large for any goes alone. */
export function withinBodyBudget(events: readonly PendingEvent[], budget = PUSH_BODY_BUDGET): PendingEvent[] {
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
  withTransaction(engine.db, () => {
    for (const { eventId, status, reason } of outcomes) {
      const event = unanswered.get(eventId);
      if (!event) continue;
      unanswered.delete(eventId);
      const final = FINAL.get(status);
      if (final) {
        verdicts[final] += 1;
        engine.markOutboxOutcome(eventId, status as OutboxOutcome);
      } else if (isCafeFact(event.eventType)) {
        verdicts.cafeDeferred += 1;
      } else {
        verdicts.retryable += 1;
        verdicts.retryableReason ??= reason;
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
