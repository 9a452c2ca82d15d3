import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { CloudCallError, UNREACHABLE_STATUS } from '../cloud-errors.ts';

export type Purse = 'credit' | 'points';

/** By till, the customers about whose share the last request got no answer. Forgotten at a restart. */
const unanswered = new WeakMap<CheckoutEngine, Record<Purse, Set<string>>>();

function customersOf(engine: CheckoutEngine, purse: Purse): Set<string> {
  const known = unanswered.get(engine) ?? { credit: new Set(), points: new Set() };
  unanswered.set(engine, known);
  return known[purse];
}

/**
 * Sends a request about a customer's share. When its answer gets lost, the cloud may hold something for this till that
 * the till knows nothing of, and the customer misses it at every other one.
 */
export async function askAboutShare<Answer>(
  engine: CheckoutEngine,
  purse: Purse,
  customerId: string,
  request: () => Promise<Answer>,
): Promise<Answer> {
  const customers = customersOf(engine, purse);
  try {
    const answer = await request();
    customers.delete(customerId);
    return answer;
  } catch (error) {
    const isLost = error instanceof CloudCallError && error.status === UNREACHABLE_STATUS;
    if (isLost) customers.add(customerId);
    else customers.delete(customerId);
    throw error;
  }
}

/** Whose share is to be given back although this till has none. It waits for the sales that the cloud does not know. */
export function unansweredShares(
  engine: CheckoutEngine,
  purse: Purse,
  hasShare: (customerId: string) => boolean,
): { customerId: string }[] {
  const customers = customersOf(engine, purse);
  if (customers.size === 0 || engine.countPendingOutbox() > 0) return [];
  return [...customers].filter((customerId) => !hasShare(customerId)).map((customerId) => ({ customerId }));
}
