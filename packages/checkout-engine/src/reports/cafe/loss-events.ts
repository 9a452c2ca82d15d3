/*
 * Derives loss events from the kitchen tickets of a day's orders. Each line that a changing or
 * cancelling ticket takes away becomes one event, with a kind and, for some kinds, an estimated
 * value. `OrderHistory` serves one order at a time: it compares the tickets of all its stations to
 * tell the kind, and goes back through earlier revisions for the price. Content that can't be read
 * or priced is counted in the reading's `skipped`.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { isStationIdShape } from '@kavru/domain/cafe/kitchen-stations';
import { MAD_SCALE } from '@kavru/domain/money';
import { compareCodes } from '@kavru/domain/text-order';
import type { Sliced } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import { tallyIn } from '../stored-figures.ts';
import { NO_MONEY } from './figures.ts';
import type { CardTicket, KitchenCard } from './kitchen-cards.ts';
import type { Name } from './product-names.ts';
import type { Reading } from './report-day.ts';
import { type Change, type LinePrice, readChanges, readPrices } from './stored-lines.ts';

/** Cancelled with its order, taken off it, changed, moved to another station, refunded. */
type LossKind = 'annule' | 'retire' | 'remplace' | 'deplace' | 'rembourse';

/** The others cost nothing, or stand among the refunds. */
const LOSS_KINDS_VALUED: readonly LossKind[] = ['annule', 'retire'];

/** Something that a station was told to drop. */
export interface LossEvent extends Name {
  businessDate: string;
  orderId: string;
  orderNumber: number;
  station: string;
  kind: LossKind;
  productId: string;
  quantity: string;
  /** With tax; null for a kind that is not valued. */
  estimatedValue: string | null;
  /**
   * Taken from the order revision that the ticket belongs to.
   */
  reason: string | null;
  at: string;
}

/** Oldest first. */
export function* lossEventsOfDay(
  reading: Reading,
  businessDate: string,
  orders: readonly KitchenCard[][],
): Sliced<LossEvent[]> {
  const events: LossEvent[] = [];
  for (const cards of orders) {
    const atStations = cards.filter((card) => isStationIdShape(card[0]!.station));
    // Decided on columns already loaded, so an order that lost nothing costs no further query. It
    // also ensures that `lossEventsOfOrder` gets at least one card.
    if (!atStations.some((card) => card.some(takesAway))) continue;
    events.push(...lossEventsOfOrder(reading, businessDate, atStations));
    yield;
  }
  return events.sort((a, b) => {
    // Not a number if either time can't be parsed; the two are then compared as text. Events of
    // the same moment keep the order in which they were found.
    const later = Date.parse(a.at) - Date.parse(b.at);
    return Number.isNaN(later) ? compareCodes(a.at, b.at) : later;
  });
}

function takesAway({ kind, delivery }: CardTicket): boolean {
  return delivery !== 'superseded' && (kind === 'modified' || kind === 'cancelled');
}

/** Whether the ticket still counted when that revision was written. */
function isLiveAt({ delivery, superseded_by_revision }: CardTicket, revision: number): boolean {
  // A ticket superseded by revision 4 still counted at revision 3 but no longer at 4. Superseded
  // without a known revision, it counts at none.
  return delivery !== 'superseded' || (superseded_by_revision ?? 0) > revision;
}

function lossEventsOfOrder(
  { db, tenantId, skipped }: Reading,
  businessDate: string,
  cards: KitchenCard[],
): LossEvent[] {
  const { order_id: orderId, order_number: orderNumber } = cards[0]![0]!;
  // One history for all cards of the order, so a revision that several stations refer to is read
  // once.
  const history = new OrderHistory(db, orderId, cards, moneyScaleIn(db, tenantId));
  return cards.flatMap((card) =>
    card.filter(takesAway).flatMap((ticket) => {
      const changes = history.changesOf(ticket);
      // An unreadable ticket is counted once and yields no events.
      if (!changes) skipped.malformedTickets += 1;
      const removals = changes?.filter(({ sign }) => sign === '-') ?? [];
      return removals.map((removal): LossEvent => {
        const kind = history.kindOf(ticket, removal);
        const isValued = LOSS_KINDS_VALUED.includes(kind);
        const value = isValued ? history.valueLost(card, ticket, removal) : null;
        // A price that can't be found is counted too, but the event stays in the list with a value
        // of zero. A true zero is an object and doesn't end up here.
        if (isValued && !value) skipped.malformedTickets += 1;
        const { productId, nameFr, nameAr } = removal;
        return {
          businessDate,
          orderId,
          orderNumber,
          station: ticket.station,
          kind,
          productId,
          nameFr,
          nameAr,
          quantity: removal.quantity.toString(),
          estimatedValue: isValued ? (value ?? NO_MONEY).toString() : null,
          reason: history.revisionOf(ticket.revision).reason,
          at: ticket.created_at,
        };
      });
    }),
  );
}

const TICKET_CONTENT = 'SELECT lines_json AS json FROM kitchen_ticket WHERE ticket_id = ?';
const REVISION =
  'SELECT lines_json AS json, reason FROM cafe_order_revision WHERE order_id = ? AND revision = ?';

interface Revision {
  prices: ReadonlyMap<string, LinePrice>;
  reason: string | null;
}

/** The tickets and revisions of one order, each read when it is first needed. */
class OrderHistory {
  private readonly db: Db;
  private readonly orderId: string;
  private readonly tickets: readonly CardTicket[];
  private readonly currencyScale: number;
  /**
   * Keyed by the ticket object itself, so lookups must use the same row objects as the cards. The
   * wrapper tells a ticket that was read and found unreadable from one not read yet.
   */
  private readonly changes = new Map<CardTicket, { list: Change[] | null }>();
  private readonly revisions = new Map<number, Revision>();

  constructor(db: Db, orderId: string, cards: readonly KitchenCard[], currencyScale: number) {
    this.db = db;
    this.orderId = orderId;
    this.tickets = cards.flat();
    this.currencyScale = currencyScale;
  }

  changesOf(ticket: CardTicket): Change[] | null {
    return tallyIn(this.changes, ticket, () => ({
      list: readChanges(this.db.get<{ json: string }>(TICKET_CONTENT, ticket.ticket_id)?.json ?? null),
    })).list;
  }

  revisionOf(revision: number): Revision {
    return tallyIn(this.revisions, revision, () => {
      const row = this.db.get<{ json: string; reason: string | null }>(REVISION, this.orderId, revision);
      const prices = row ? readPrices(row.json, this.currencyScale) : new Map<string, LinePrice>();
      // A revision that isn't stored has no prices and no reason, so the search in `valueLost`
      // simply goes on to an earlier one.
      return { prices, reason: row?.reason ?? null };
    });
  }

  kindOf(ticket: CardTicket, { cafeLineId }: Change): LossKind {
    // A ticket that can't be read counts as not adding the line.
    const addsIt = (other: CardTicket) =>
      this.changesOf(other)?.some((change) => change.sign === '+' && change.cafeLineId === cafeLineId);
    // Another station's ticket of the same revision, unless it has been superseded.
    const isBeside = (other: CardTicket) =>
      other.revision === ticket.revision &&
      other.station !== ticket.station &&
      isLiveAt(other, other.revision);

    // The order of these tests matters. A line can vanish from one station through a cancelling
    // ticket while the same revision adds it at another: that is a move, and must be found before
    // the ticket's own kind is looked at.
    if (ticket.operation === 'refund') return 'rembourse';
    if (this.tickets.filter(isBeside).some(addsIt)) return 'deplace';
    if (ticket.kind === 'cancelled') return 'annule';
    // A ticket that removes and adds the same line has changed it; one that only removes it has
    // taken it off.
    return addsIt(ticket) ? 'remplace' : 'retire';
  }

  /**
   * At the price that the line had when the station last heard of it. A line that came from another check was on no
   * ticket of this one: it has the price of the last revision that held it.
   */
  valueLost(card: KitchenCard, { revision }: CardTicket, { cafeLineId, quantity }: Change): Fixed | null {
    const priceAt = (earlier: number) => this.revisionOf(earlier).prices.get(cafeLineId);
    // Cards are in revision order, so the last match is the newest. With tickets at revision 1 and
    // at 3, the latter superseded by 4, a removal at 5 takes its price from revision 1.
    const base = card.findLast((ticket) => ticket.revision < revision && isLiveAt(ticket, revision));
    let price = base && priceAt(base.revision);
    // Runs only while no price is found, from the revision just before the removal down to 1.
    for (let earlier = revision - 1; !price && earlier > 0; earlier -= 1) price = priceAt(earlier);
    // Multiplies before dividing, so rounding happens once. Of 3 pieces at 10.00 in all, dropping
    // all 3 gives 30.00 / 3 = 10.00, whereas a rounded unit price of 3.33 would give 9.99.
    return price ? price.total.mulExact(quantity).div(price.quantity, MAD_SCALE) : null;
  }
}
