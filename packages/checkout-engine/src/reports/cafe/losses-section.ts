/*
 * Gathers a period's losses day by day: refunds by reason, events after the kitchen had the order,
 * their value by product, and the sold-out rows. `addDay` takes returns and cards that its caller
 * has already read, and must be called in date order. Counts and sums cover the whole period,
 * while the list of events is cut to its latest part. `figures` turns the running sums into text
 * at the end.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { MAD_SCALE } from '@kavru/domain/money';
import { RETURN_REASON_CODES } from '@kavru/domain/payment-methods';
import { compareCodes, compareFrench } from '@kavru/domain/text-order';
import { NO_QUANTITY, sumOf } from '../../amounts.ts';
import type { Sliced } from '../../slices.ts';
import type { ShopDay } from '../active-days.ts';
import { tallyIn } from '../stored-figures.ts';
import { moneyOf, NO_MONEY, unitsOf } from './figures.ts';
import type { KitchenCard } from './kitchen-cards.ts';
import { type LossEvent, lossEventsOfDay } from './loss-events.ts';
import { type Name, ProductNames } from './product-names.ts';
import type { Reading, ReturnRow } from './report-day.ts';
import { type SoldOutRow, soldOutOfDay } from './sold-out-marks.ts';

/**
 * Bounds the list that the report carries, not the counts or the values.
 */
const CAFE_LOSS_EVENTS_MAX = 500;

export interface Losses {
  /** The latest events of the period, oldest first. */
  afterSend: LossEvent[];
  /**
   * Counts the events that were cut from `afterSend` too.
   */
  afterSendTotal: number;
  afterSendTruncated: boolean;
  /**
   * Holds only events with an estimated value, so its quantities leave out moved, changed and
   * refunded lines.
   */
  afterSendByProduct: ({ productId: string; quantity: string; estimatedValue: string } & Name)[];
  /** Of orders only. */
  refunds: { count: number; total: string; byReason: { reasonCode: string; count: number; total: string }[] };
  soldOut: SoldOutRow[];
}

interface LostProduct extends Name {
  productId: string;
  quantity: Fixed;
  value: Fixed;
}

/**
 * The order in which reasons are listed: the known codes first, then those without a reason. Any
 * other code follows after these.
 */
const REASON_ORDER: readonly string[] = [...RETURN_REASON_CODES, 'unspecified'];

/** What was dropped or given back after the kitchen had the order, and what ran out. */
export class LossesSection {
  private readonly reading: Reading;
  private readonly names: ProductNames;
  private latest: LossEvent[] = [];
  private eventCount = 0;
  private readonly products = new Map<string, LostProduct>();
  private readonly reasons = new Map<string, { count: number; total: Fixed }>();
  private readonly soldOut: SoldOutRow[] = [];

  constructor(reading: Reading) {
    this.reading = reading;
    this.names = new ProductNames(reading);
  }

  *addDay({ date }: ShopDay, returns: readonly ReturnRow[], orders: readonly KitchenCard[][]): Sliced<void> {
    for (const { orderId, reasonCode, refundTotal } of returns) {
      // A return that belongs to no order is left out of both the count and the total.
      if (orderId === null) continue;
      const reason = tallyIn(this.reasons, reasonCode, () => ({ count: 0, total: NO_MONEY }));
      reason.count += 1;
      reason.total = reason.total.add(moneyOf(refundTotal));
    }

    const events = yield* lossEventsOfDay(this.reading, date, orders);
    // Every event is valued here, before the list is cut below, so old events still count in the
    // sums by product.
    for (const event of events) this.addValue(event);
    this.eventCount += events.length;
    // Keeps the tail by position, which is the latest only because days arrive in order. With 480
    // events held and 50 new ones, the first 30 of 530 are dropped.
    this.latest = this.latest.concat(events).slice(-CAFE_LOSS_EVENTS_MAX);
    this.soldOut.push(...soldOutOfDay(this.reading, date, this.names));
  }

  private addValue({ productId, nameFr, nameAr, quantity, estimatedValue }: LossEvent): void {
    if (estimatedValue === null) return;
    const before = this.products.get(productId) ?? { quantity: NO_QUANTITY, value: NO_MONEY };
    // The entry is written anew each time, so a product renamed during the period ends up under
    // the name of its last valued event.
    this.products.set(productId, {
      productId,
      nameFr,
      nameAr,
      quantity: before.quantity.add(unitsOf(quantity)),
      value: before.value.add(moneyOf(estimatedValue)),
    });
  }

  figures(): Losses {
    // Sorted once, so that the total and the list by reason are drawn from the same entries.
    const reasons = [...this.reasons].sort(([a], [b]) => rankOf(a) - rankOf(b) || compareCodes(a, b));
    const refunded = reasons.map(([, { total }]) => total);
    return {
      afterSend: this.latest,
      afterSendTotal: this.eventCount,
      afterSendTruncated: this.eventCount > CAFE_LOSS_EVENTS_MAX,
      afterSendByProduct: [...this.products.values()]
        .sort(dearestFirst)
        .map(({ quantity, value, ...name }) => ({
          ...name,
          quantity: quantity.toString(),
          estimatedValue: value.toString(),
        })),
      refunds: {
        count: reasons.reduce((sum, [, { count }]) => sum + count, 0),
        total: sumOf(refunded, MAD_SCALE).toString(),
        byReason: reasons.map(([reasonCode, { count, total }]) => ({
          reasonCode,
          count,
          total: total.toString(),
        })),
      },
      soldOut: this.soldOut,
    };
  }
}

function rankOf(reasonCode: string): number {
  // Codes outside the list all share the last rank, and the caller then sorts them by code.
  return REASON_ORDER.includes(reasonCode) ? REASON_ORDER.indexOf(reasonCode) : REASON_ORDER.length;
}

function dearestFirst(a: LostProduct, b: LostProduct): number {
  // The product id settles ties of value and name, so the order doesn't depend on which product
  // was lost first.
  return b.value.cmp(a.value) || compareFrench(a.nameFr, b.nameFr) || compareCodes(a.productId, b.productId);
}
