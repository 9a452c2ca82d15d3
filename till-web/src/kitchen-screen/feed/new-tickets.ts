import type { TicketKind } from '../../kitchen-ticket/ticket-view.ts';
import type { KitchenCard } from '../hub/hub-client.ts';
import { type FeedStore, isActive } from './card-store.ts';

const FRESH_WINDOW_MS = 30_000;
const ATTENTION_REPEAT_MS = 30_000;
const STRONGEST_FIRST: readonly TicketKind[] = ['cancelled', 'modified', 'new'];

export const kindOf = (card: KitchenCard): TicketKind => card.latest?.kind ?? 'new';

/** The cards that one page of changes has brought, then those that it changed. `openedAt` is in the hub's time. */
export function freshCards(before: FeedStore, after: FeedStore, openedAt: number): KitchenCard[] {
  const isRecent = (instant: string) => Date.parse(instant) > openedAt - FRESH_WINDOW_MS;
  const cards = [...after.cards.values()].filter((card) => !card.latest?.fallbackAt);
  const added = cards.filter(
    ({ key, state, firstTicketAt }) => !before.cards.has(key) && state === 'new' && isRecent(firstTicketAt),
  );
  const changed = cards.filter(({ key, latest, unacked }) => {
    const held = before.cards.get(key);
    if (!held || !latest || latest.kind === 'new' || latest.ticketId === held.latest?.ticketId) return false;
    return unacked.some(({ ticketId }) => ticketId === latest.ticketId) && isRecent(latest.revisionAt);
  });
  return [...added, ...changed];
}

export function strongestKind(cards: readonly KitchenCard[]): TicketKind | null {
  return STRONGEST_FIRST.find((kind) => cards.some((card) => kindOf(card) === kind)) ?? null;
}

/** Of all that waits for a cook's word, on whichever tab. What went to paper is silent. */
export function attentionKind(cards: readonly KitchenCard[]): TicketKind | null {
  return strongestKind(
    cards.filter((card) => isActive(card) && card.state !== 'received' && !card.latest?.fallbackAt),
  );
}

/** A new ticket chimes at once, and one that waits every 30 seconds. */
export function chimeDecision(
  lastAt: number | null,
  { now, cue, attention }: { now: number; cue: TicketKind | null; attention: TicketKind | null },
): { play: TicketKind | null; lastAt: number | null } {
  if (cue) return { play: cue, lastAt: now };
  if (!attention) return { play: null, lastAt: null };
  if (lastAt !== null && now - lastAt >= ATTENTION_REPEAT_MS) return { play: attention, lastAt: now };
  return { play: null, lastAt: lastAt ?? now };
}
