import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import {
  forgetRequests,
  listUnansweredRequests,
  rememberRequests,
} from '@kavru/checkout-engine/store/unanswered-requests';
import { payloadHash } from '@kavru/domain/ids-and-hashes';
import type { JsonRecord } from '@kavru/domain/json-values';

/** A change of this till as it was proposed to the cloud. */
export interface SentChange {
  /** Of the product or account that it changes. */
  id: string;
  /** The local revision. */
  rev: number;
  state: object;
}

/** By which a proposed state is known again. It does not give away a PIN or a second factor that was in it. */
interface Fingerprint {
  fields: string[];
  digest: string;
}

/** Sends proposals, and remembers them: the cloud may take them over without this till hearing of it. */
export async function propose<Answer>(
  engine: CheckoutEngine,
  changes: readonly SentChange[],
  request: () => Promise<Answer>,
): Promise<Answer> {
  const sent = changes.map(({ id: subjectId, rev: revision, state }) => {
    const fields = Object.keys(state);
    const fingerprint: Fingerprint = { fields, digest: digestOf({ ...state }, fields) };
    return { topic: 'change', subjectId, revision, content: JSON.stringify(fingerprint) } as const;
  });
  rememberRequests(engine.db, sent);
  return request();
}

function digestOf(state: JsonRecord, fields: readonly string[]): string {
  return payloadHash(fields.map((field) => state[field] ?? null));
}

/**
 * The cloud has ruled on a later change and says that it holds a newer state. When that is what this till sent before,
 * nobody else has changed anything. Gives the revision that the cloud took over then.
 */
export function ownEarlierChange(engine: CheckoutEngine, id: string, held: JsonRecord): number | undefined {
  const isHeld = ({ content }: { content: string }): boolean => {
    const { fields, digest }: Fingerprint = JSON.parse(content);
    return digestOf(held, fields) === digest;
  };
  return listUnansweredRequests(engine.db, 'change', id).find(isHeld)?.revision;
}

/** The cloud has ruled on these. */
export function forgetUnanswered(engine: CheckoutEngine, changes: readonly SentChange[]): void {
  forgetRequests(
    engine.db,
    'change',
    changes.map(({ id }) => id),
  );
}
