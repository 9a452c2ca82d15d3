import type { TicketKind } from '../../kitchen-ticket/ticket-view.ts';
import type { KdsApiClient, KitchenCard, Me } from '../hub/hub-client.ts';
import { KdsApiError } from '../hub/hub-error.ts';
import { type Watched, watched } from '../watched.ts';
import {
  applyCardLocally,
  applyFeedAnswer,
  EMPTY_STORE,
  type FeedStore,
  isLeftBehind,
  mergeCards,
} from './card-store.ts';
import { nextPollDelay } from './connection.ts';
import { attentionKind, chimeDecision, freshCards, strongestKind } from './new-tickets.ts';
import { createFeedScheduler, HIDDEN_TICK_MS } from './poll-loop.ts';
import { SeenTickets } from './seen-tickets.ts';
import { type Stations, withStationNews } from './stations.ts';
import { type HubClock, hubTimeAt, parseTillOffset } from './till-clock.ts';

const CHIME_TICK_MS = 1000;

export type FeedApi = Pick<KdsApiClient, 'feed' | 'me' | 'seen'>;

/** Its moments are monotonic. */
export interface FeedState {
  store: FeedStore;
  me: Me | null;
  stations: Stations;
  clock: HubClock | null;
  utcOffsetMinutes: number | null;
  /** The last good poll, or the opening. */
  heardAt: number;
  /** The hub sees this screen at another address too. */
  conflict: boolean;
  /** The last cards that came or changed. */
  news: { cards: readonly KitchenCard[]; at: number };
}

/** Keeps the cards of a kitchen screen in step with the hub, and tells the hub which of them were seen. */
export class KitchenFeed {
  readonly state: Watched<FeedState>;
  private readonly api: FeedApi;
  private readonly openedAt = performance.now();
  private readonly seen = new SeenTickets();
  private scheduler: ReturnType<typeof createFeedScheduler> | undefined;
  private play: (kind: TicketKind) => void = () => {};
  private inView: readonly KitchenCard[] | null = null;
  private failures = 0;
  private chimedAt: number | null = null;

  constructor(api: FeedApi, stationIds: readonly string[], me: Me | null) {
    this.api = api;
    this.state = watched<FeedState>({
      store: EMPTY_STORE,
      me: null,
      stations: { ids: stationIds, french: new Map(), arabic: new Map() },
      clock: null,
      utcOffsetMinutes: null,
      heardAt: this.openedAt,
      conflict: false,
      news: { cards: [], at: 0 },
    });
    if (me) this.takeMe(me);
  }

  /** Polls until the returned function is called, or the screen is unpaired. */
  start(play: (kind: TicketKind) => void): () => void {
    const scheduler = createFeedScheduler(() => (document.hidden ? this.hiddenTick() : this.feedTick()));
    const onVisibility = () => {
      this.show(this.inView);
      if (!document.hidden) scheduler.kick();
    };
    this.scheduler = scheduler;
    this.play = play;
    const reminders = setInterval(() => this.chime(null), CHIME_TICK_MS);
    document.addEventListener('visibilitychange', onVisibility);
    scheduler.kick();
    return () => {
      scheduler.stop();
      clearInterval(reminders);
      document.removeEventListener('visibilitychange', onVisibility);
    };
  }

  pollNow(): void {
    this.scheduler?.kick();
  }

  /** The cards that a cook can see, as they are drawn; null while something covers them. */
  show(cards: readonly KitchenCard[] | null): void {
    this.inView = cards;
    this.seen.look(document.hidden ? null : cards);
  }

  takeActionAnswer(card: KitchenCard): void {
    this.change({ store: applyCardLocally(this.state.get().store, card, performance.now()) });
  }

  /** Whether a hub that is away now may have printed it meanwhile. */
  isUnconfirmed(card: KitchenCard): boolean {
    return this.state.get().store.dirty.has(card.key) || this.seen.isUnreported(card);
  }

  private async feedTick(): Promise<number> {
    const more = await this.readFeed().catch((error) => this.fail(error));
    await this.reportSeen();
    // Asked until it is known: after a power cut the tablet may be up before the till.
    if (this.failures === 0 && !this.state.get().me)
      await this.api.me().then(
        (me) => this.takeMe(me),
        () => {},
      );
    return more ? 0 : nextPollDelay(this.failures);
  }

  /** Keeps the pairing alive, but does not count as a screen that shows its cards. */
  private async hiddenTick(): Promise<number> {
    await this.api.me().then(
      (me) => this.takeMe(me),
      (error) => this.fail(error),
    );
    return HIDDEN_TICK_MS;
  }

  private async readFeed(): Promise<boolean> {
    const { cursor: since, epoch } = this.state.get().store;
    const answer = await this.api.feed({ since, epoch, visible: true });
    const now = performance.now();
    // Read anew: an action may have been answered meanwhile.
    const before = this.state.get();
    const { store, replaced } = applyFeedAnswer(before.store, answer, { requestedSince: since, now });
    const clock = { serverNow: answer.serverNow, anchor: now };
    const fresh = replaced ? [] : freshCards(before.store, store, hubTimeAt(clock, this.openedAt));
    this.failures = 0;
    this.change({
      store,
      clock,
      stations: withStationNews(before.stations, answer),
      utcOffsetMinutes: parseTillOffset(answer.tillTime) ?? before.utcOffsetMinutes,
      heardAt: now,
      conflict: false,
      ...(fresh.length > 0 && { news: { cards: fresh, at: now } }),
    });
    this.chime(strongestKind(fresh));
    return answer.more;
  }

  private async reportSeen(): Promise<void> {
    const batch = this.seen.nextBatch(this.state.get().store.cards.values());
    if (batch.length === 0 || document.hidden) return;
    try {
      const { cards } = await this.api.seen(batch);
      this.seen.confirm(batch);
      this.change({ store: mergeCards(this.state.get().store, cards, performance.now()) });
    } catch (error) {
      if (!(error instanceof KdsApiError)) return;
      if (error.status === 404) this.seen.confirm(batch);
      if (error.unpaired) this.scheduler?.stop();
    }
  }

  private takeMe(me: Me): void {
    const stations = withStationNews(this.state.get().stations, { ...me, stations: me.screen.stations });
    this.change({ me, stations, conflict: false });
  }

  private fail(error: unknown): void {
    this.failures += 1;
    if (!(error instanceof KdsApiError)) return;
    if (error.unpaired) this.scheduler?.stop();
    if (error.conflict) this.change({ conflict: true });
  }

  private chime(cue: TicketKind | null): void {
    const { store, clock } = this.state.get();
    const now = performance.now();
    const waiting = [...store.cards.values()].filter(
      (card) => clock && !isLeftBehind(card, hubTimeAt(clock, now)),
    );
    const attention = attentionKind(waiting);
    const { play, lastAt } = chimeDecision(this.chimedAt, { now, cue, attention });
    this.chimedAt = lastAt;
    if (play) this.play(play);
  }

  private change(changes: Partial<FeedState>): void {
    this.state.set({ ...this.state.get(), ...changes });
  }
}
