/*
 * Builds kitchen cards, their dishes and options, and a page of the feed, all set around one fixed
 * instant. Each builder returns a complete default and spreads the caller's changes last. A test
 * therefore states only what matters to it.
 */
import type { KitchenCard } from '../kitchen-screen/hub/hub-client.ts';

type Ticket = NonNullable<KitchenCard['latest']>;
type Line = Ticket['content']['lines'][number];

/** What the hub's clock says when a test begins. */
export const HUB_NOW = Date.parse('2026-01-15T11:07:59Z');

/**
 * Negative seconds lie in the past: -59 gives 11:07:00.
 */
export const hubInstant = (seconds: number): string => new Date(HUB_NOW + seconds * 1000).toISOString();

/**
 * The name doubles as line id and product id, so two lines of one dish need a cafeLineId of their
 * own to be told apart.
 */
export function dish(nameFr: string, more: Partial<Line> = {}): Line {
  return {
    cafeLineId: nameFr,
    productId: nameFr,
    quantity: '1.000',
    nameFr,
    nameAr: null,
    modifiers: [],
    kitchenNote: null,
    combo: null,
    ...more,
  };
}

export function option(nameFr: string, more: Partial<Line['modifiers'][number]> = {}) {
  const group = { groupId: 'extras', groupNameFr: 'Extras', groupNameAr: null };
  return { optionId: nameFr, nameFr, nameAr: null, ...group, ...more } as Line['modifiers'][number];
}

/** The new card of one tajine, unless it is told otherwise. */
export function kitchenCard(
  orderNumber: number,
  more: Partial<KitchenCard> = {},
  ticket: Partial<Ticket> = {},
): KitchenCard {
  const line = dish('Tajine');
  const latest: Ticket = {
    ticketId: `t${orderNumber}`,
    revision: 1,
    kind: 'new',
    revisionAt: hubInstant(0),
    content: { diff: [{ sign: '+', quantity: line.quantity, line }], lines: [line] },
    printed: false,
    fallbackAt: null,
    fallbackReason: null,
    ...ticket,
  };
  // Read after the ticket's changes are merged, so a ticket of revision 2 is also unacked at
  // revision 2. Replacing latest through more instead leaves guard and unacked on the default
  // ticket.
  const { ticketId, revision, kind } = latest;
  return {
    key: `o${orderNumber}:cuisine`,
    orderId: `o${orderNumber}`,
    station: 'cuisine',
    orderNumber,
    mode: 'sur_place',
    label: null,
    orderStatus: 'open',
    version: 1,
    guard: { ticketId, recallCount: 0 },
    firstTicketAt: hubInstant(0),
    latest,
    unacked: [{ ticketId, revision, kind }],
    state: 'new',
    readyAt: null,
    recalledAt: null,
    ...more,
  };
}

/** One answer of the feed. */
export function feedPage(cards: KitchenCard[], more: object = {}) {
  // The time here is a number of milliseconds, while the cards carry ISO strings.
  return {
    serverNow: HUB_NOW,
    feedEpoch: 'e1',
    cursor: 1,
    lastSeq: 1,
    resync: false,
    more: false,
    cards,
    stationLabels: {},
    tillTime: { timeZone: 'Africa/Casablanca', utcOffsetMinutes: 60 },
    ...more,
  };
}
