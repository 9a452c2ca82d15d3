import { SEEN_TICKETS_MAX } from '@kavru/domain/input-limits';
import type { KitchenCard } from '../hub/hub-client.ts';

/** Which tickets really stood before a cook. The hub prints those of which it does not hear that. */
export class SeenTickets {
  private readonly pending = new Set<string>();
  private readonly confirmed = new Set<string>();

  /** Null while nobody can see the cards. */
  look(inView: readonly KitchenCard[] | null): void {
    if (!inView) this.pending.clear();
    for (const id of inView?.flatMap(ticketIdsOf) ?? []) {
      if (!this.confirmed.has(id)) this.pending.add(id);
    }
  }

  /** Forgets the tickets that no card carries any more: for one unknown id the hub refuses the whole batch. */
  nextBatch(held: Iterable<KitchenCard>): string[] {
    const carried = new Set([...held].flatMap(ticketIdsOf));
    for (const ids of [this.pending, this.confirmed]) {
      for (const id of ids) if (!carried.has(id)) ids.delete(id);
    }
    return [...this.pending].slice(0, SEEN_TICKETS_MAX);
  }

  confirm(batch: readonly string[]): void {
    for (const id of batch) {
      this.pending.delete(id);
      this.confirmed.add(id);
    }
  }

  isUnreported(card: KitchenCard): boolean {
    return ticketIdsOf(card).some((id) => this.pending.has(id));
  }
}

function ticketIdsOf({ latest, unacked }: KitchenCard): string[] {
  return [...(latest ? [latest] : []), ...unacked].map(({ ticketId }) => ticketId);
}
