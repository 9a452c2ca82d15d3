import { isDeepStrictEqual } from 'node:util';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { JsonRecord } from '@kavru/domain/json-values';
import { CatalogueHttpError, CloudCallError, UNREACHABLE_STATUS } from './cloud-errors.ts';

/** A change of this till as it was proposed to the cloud. */
export interface SentChange {
  /** Of the product or account that it changes. */
  id: string;
  /** The local revision. */
  rev: number;
  state: object;
}

/** By till, the changes that got no ruling. Forgotten at a restart. */
const unanswered = new WeakMap<CheckoutEngine, Map<string, SentChange[]>>();

function changesOf(engine: CheckoutEngine): Map<string, SentChange[]> {
  const known = unanswered.get(engine) ?? new Map<string, SentChange[]>();
  unanswered.set(engine, known);
  return known;
}

/** Sends proposals, and remembers them when the cloud may have taken them over without this till hearing of it. */
export async function propose<Answer>(
  engine: CheckoutEngine,
  changes: readonly SentChange[],
  request: () => Promise<Answer>,
): Promise<Answer> {
  try {
    return await request();
  } catch (error) {
    if (mayHaveArrived(error)) for (const change of changes) remember(changesOf(engine), change);
    throw error;
  }
}

function mayHaveArrived(error: unknown): boolean {
  const isOfCloud = error instanceof CatalogueHttpError || error instanceof CloudCallError;
  return isOfCloud && (error.status === UNREACHABLE_STATUS || error.status >= 500);
}

function remember(known: Map<string, SentChange[]>, change: SentChange): void {
  const others = (known.get(change.id) ?? []).filter(({ rev }) => rev !== change.rev);
  known.set(change.id, [...others, change]);
}

/**
 * The cloud has ruled on a later change and says that it holds a newer state. When that is what this till sent before,
 * nobody else has changed anything. Gives the revision that the cloud took over then.
 */
export function ownEarlierChange(engine: CheckoutEngine, id: string, held: JsonRecord): number | undefined {
  const isHeld = ({ state }: SentChange): boolean =>
    Object.entries(state).every(([field, value]) => isDeepStrictEqual(held[field] ?? null, value ?? null));
  return changesOf(engine).get(id)?.find(isHeld)?.rev;
}

/** The cloud has ruled on these. */
export function forgetUnanswered(engine: CheckoutEngine, changes: readonly SentChange[]): void {
  for (const { id } of changes) changesOf(engine).delete(id);
}
