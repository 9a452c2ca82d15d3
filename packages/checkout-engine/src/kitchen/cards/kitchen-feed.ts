import { KDS_SHOWN_MS } from '@kavru/domain/cafe/kitchen-fallback';
import { isWholeNumber } from '@kavru/domain/json-values';
import { lastChangeSeq } from '../../order-book/change-sequence.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { requireKdsEnabled } from '../routing/screen-settings.ts';
import {
  type ActiveScreen,
  kitchenScreenRow,
  type ScreenRef,
  screenRefOf,
} from '../screens/screen-access.ts';
import { instantAt } from '../till-action.ts';
import { type CardEntry, cardKey, type KitchenCard, loadCards, sortCards } from './kitchen-cards.ts';

const DELTA_LIMIT = 500;
/** How long a card that is done with stays in snapshots. */
const DONE_READY_MS = 60 * 60_000;
const DONE_CANCELLED_MS = 10 * 60_000;

export interface FeedRequest {
  screen: ScreenRef;
  /** The cursor and the epoch that the screen holds. Without a cursor it gets all its cards. */
  since?: number | null | undefined;
  epoch?: string | null | undefined;
  /** The listener's, new at each of its starts. */
  feedEpoch: string;
  now?: number | undefined;
}

export interface KitchenFeed {
  serverNow: number;
  feedEpoch: string;
  lastSeq: number;
  /** The screen asked for changes and gets all its cards instead. */
  resync: boolean;
  cards: KitchenCard[];
  /** There may be further changes: ask again at once. */
  more: boolean;
  cursor: number;
}

/** `servedTicketIds` are those that reach a screen for the first time. */
export function kdsFeed(db: Db, request: FeedRequest): { feed: KitchenFeed; servedTicketIds: string[] } {
  const ref = screenRefOf(request.screen);
  const { tenantId } = ref;
  requireKdsEnabled(db, tenantId);
  const screen = kitchenScreenRow(db, ref);
  const { since = null, now = Date.now() } = request;
  const lastSeq = lastChangeSeq(db, tenantId);
  // A screen whose stations were changed has to start again.
  const feedEpoch = screen.stationsRev ? `${request.feedEpoch}.s${screen.stationsRev}` : request.feedEpoch;

  const isDelta = request.epoch === feedEpoch && isWholeNumber(since, 0, lastSeq);
  const { entries, cutAt } = isDelta
    ? changedCards(db, screen, since)
    : { entries: currentCards(db, screen, now), cutAt: null };
  const unserved = entries.flatMap(({ live }) => live).filter((ticket) => ticket.screen_served_at === null);
  return {
    feed: {
      serverNow: now,
      feedEpoch,
      lastSeq,
      resync: since !== null && !isDelta,
      cards: sortCards(entries.map(({ card }) => card)),
      more: cutAt !== null,
      cursor: cutAt ?? lastSeq,
    },
    servedTicketIds: markKdsServed(db, {
      tenantId,
      ticketIds: unserved.map((ticket) => ticket.ticket_id),
      now,
    }),
  };
}

const ON_THIS_SCREEN = "route IN ('screen', 'both') AND +station IN (SELECT value FROM json_each(@stations))";

// Four indexes are read side by side, from the cursor on. A change without a station is one of the whole order.
const CHANGES = `SELECT change_seq AS seq, order_id AS orderId, station FROM kitchen_ticket
    WHERE tenant_id = @tenantId AND change_seq > @since AND ${ON_THIS_SCREEN}
  UNION ALL SELECT change_seq, order_id, NULL FROM cafe_order_revision WHERE tenant_id = @tenantId AND change_seq > @since
  UNION ALL SELECT change_seq, order_id, NULL FROM restaurant_course_fire WHERE tenant_id = @tenantId AND change_seq > @since
  UNION ALL SELECT repl_seq, order_id, NULL FROM cafe_order
    WHERE tenant_id = @tenantId AND repl_seq > @since AND +table_id IS NOT NULL
  ORDER BY seq LIMIT ${DELTA_LIMIT}`;

/** Cards that are gone too, so that the screen takes them down. `cutAt` is the last change of a full page. */
function changedCards(db: Db, { tenantId, stations }: ActiveScreen, since: number) {
  const changes = db.all<{ seq: number; orderId: string; station: string | null }>(CHANGES, {
    tenantId,
    since,
    stations: JSON.stringify(stations),
  });
  const keys = new Set(
    changes.flatMap(({ orderId, station }) =>
      (station === null ? stations : [station]).map((at) => cardKey(orderId, at)),
    ),
  );
  const cards = loadCards(
    db,
    tenantId,
    changes.map(({ orderId }) => orderId),
    stations,
  );
  return {
    entries: [...cards.values()].filter(({ card }) => keys.has(card.key)),
    cutAt: changes.length === DELTA_LIMIT ? changes.at(-1)!.seq : null,
  };
}

const RECENT_ORDERS = `SELECT order_id AS orderId FROM cafe_order o WHERE tenant_id = @tenantId AND created_at > @horizon
  AND EXISTS (SELECT 1 FROM kitchen_ticket WHERE order_id = o.order_id AND ${ON_THIS_SCREEN})`;

function currentCards(db: Db, { tenantId, stations }: ActiveScreen, now: number): CardEntry[] {
  const horizon = instantAt(now - KDS_SHOWN_MS);
  const orders = db.all<{ orderId: string }>(RECENT_ORDERS, {
    tenantId,
    horizon,
    stations: JSON.stringify(stations),
  });
  const cards = loadCards(
    db,
    tenantId,
    orders.map(({ orderId }) => orderId),
    stations,
  );
  return [...cards.values()].filter((entry) => isCurrent(entry, now));
}

function isCurrent({ latest }: CardEntry, now: number): boolean {
  if (!latest) return false;
  if (latest.ready_at !== null) return now - Date.parse(latest.ready_at) <= DONE_READY_MS;
  if (latest.kind !== 'cancelled' || latest.acknowledged_at === null) return true;
  return now - Date.parse(latest.acknowledged_at) <= DONE_CANCELLED_MS;
}

const UNSERVED = `ticket_id IN (SELECT value FROM json_each(@ids)) AND +tenant_id = @tenantId
  AND route IN ('screen', 'both') AND screen_served_at IS NULL`;
const SELECT_UNSERVED = `SELECT ticket_id AS ticketId FROM kitchen_ticket WHERE ${UNSERVED} ORDER BY rowid`;
const STAMP_SERVED = `UPDATE kitchen_ticket SET screen_served_at = @now WHERE ${UNSERVED}`;

/** Draws no change sequence: that one screen got a card is no news for the others. */
function markKdsServed(
  db: Db,
  {
    tenantId,
    ticketIds = [],
    now,
  }: { tenantId: string; ticketIds?: readonly string[]; now?: number | undefined },
): string[] {
  if (ticketIds.length === 0) return [];
  const tickets = { tenantId, ids: JSON.stringify(ticketIds) };
  return withTransaction(db, () => {
    const stamped = db.all<{ ticketId: string }>(SELECT_UNSERVED, tickets);
    db.run(STAMP_SERVED, { ...tickets, now: instantAt(now) });
    return stamped.map(({ ticketId }) => ticketId);
  });
}
