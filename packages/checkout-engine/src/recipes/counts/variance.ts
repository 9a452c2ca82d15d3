/*
 * Reports for each ingredient how its stock got from opening to closing, and how far the counts
 * differed from what the recipes used. A query becomes a window, either business dates or the time
 * between two counts, and the window becomes the half-open span that the journal and the count
 * lines are read by. Opening stock is not stored: it is worked back from the stock of now by
 * undoing the movements since the start. The journal is summed in slices with pauses between them,
 * while the other reads happen in one go.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { worthOf } from '@kavru/domain/cafe/batch-figures';
import { partInPercent } from '@kavru/domain/percent';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { businessDayBoundsUtc } from '@kavru/domain/time/local-time';
import { NO_QUANTITY, sumOf } from '../../amounts.ts';
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import type { ProductUnit } from '../../catalogue/product-record.ts';
import { getLocaleSettings } from '../../locale/settings.ts';
import type { Sliced } from '../../slices.ts';
import type { MovementReason } from '../../stock/movements.ts';
import type { Db } from '../../store/db.ts';
import { PeriodInvalidError } from '../errors.ts';
import { checkPeriod } from '../request-rules.ts';
import { byNameAndSku, flaggedItems, readOnHand, type StockItem } from '../stock-items.ts';
import { costIn, roundedText, unitCostsFor, VALUE_SCALE } from '../unit-costs.ts';
import { latestCounts } from './count-views.ts';
import { type Flows, type Span, sumMovements } from './movement-sums.ts';

// Where the stock went: what the recipes say was used, against what the counts found.

const COUNTS_OFFERED = 100;

/**
 * The three groups must not share a reason, since `other` subtracts them all from the total and
 * would take a shared one off twice. A reason in none of them, apart from `count`, shows up under
 * `other`.
 */
const RECEIPT_REASONS: readonly MovementReason[] = ['receipt', 'transfer_in', 'opening'];
const THEORETICAL_REASONS: readonly MovementReason[] = ['recipe', 'recipe_return'];
const WASTE_REASONS: readonly MovementReason[] = ['waste', 'damage'];

/** Business dates, or the time between a count and the one before it; by default the latest. */
export type VarianceQuery = { from: string; to: string } | { countId?: string | undefined };

interface Window {
  mode: 'count' | 'range';
  /** Null up to the first count. */
  lo: string | null;
  /**
   * For a count this is its own instant, which still belongs to the window; for a range it is the
   * first instant outside. `spanOf` evens out the difference.
   */
  hi: string;
  countId: string | null;
  previousCountId: string | null;
}

export interface Variance extends Window {
  rows: VarianceRow[];
  /** To choose from, newest first. */
  counts: CountMoment[];
}

interface CountMoment {
  countId: string;
  occurredAt: string;
}

/** closing = opening + receipts − theoretical − waste + countAdjustment + other */
interface VarianceRow extends Counting {
  productId: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  opening: string;
  receipts: string;
  theoretical: string;
  waste: string;
  other: string;
  countAdjustment: string;
  closing: string;
  /** Of the theoretical use; below zero when stock is missing. */
  variancePercent: string | null;
  /**
   * Null when nothing was measured. It is given even when `sinceEarlierCount` holds, unlike the
   * percentage, which would set a difference grown over a longer time against the use of this
   * window alone.
   */
  varianceValue: string | null;
  /** The value rests on today's cost, since the count knew none. */
  estimated: boolean;
}

interface Counting {
  counted: boolean;
  /** Its first count ever, which measures nothing. */
  initial: boolean;
  /** The previous count left it out, so its difference grew over more than this window. */
  sinceEarlierCount: boolean;
}

const NOT_COUNTED: Counting = { counted: false, initial: false, sinceEarlierCount: false };

export function* getVariance(
  db: Db,
  tenantId: string,
  outletId: string,
  query: VarianceQuery = {},
): Sliced<Variance> {
  assertCafeEnabled(db, tenantId);
  const place = { tenantId, outletId };
  const counts = latestCounts(db, tenantId, outletId, COUNTS_OFFERED).map(({ countId, occurredAt }) => ({
    countId,
    occurredAt,
  }));
  // Without dates or a count id the latest count is taken; if there is none either, `countWindow`
  // gets undefined.
  const window =
    'from' in query
      ? rangeWindow(db, tenantId, query)
      : countWindow(db, place, query.countId ?? counts[0]?.countId);
  if (window.mode === 'count' && window.countId === null) return { ...window, rows: [], counts };

  // Nothing may pause between reading the stock and starting on the journal: both have to be of one moment.
  const span = spanOf(window);
  const ingredients = flaggedItems(db, tenantId).sort(byNameAndSku);
  const ids = ingredients.map((item) => item.productId);
  const countings = countingsIn(db, place, span, window.previousCountId);
  const onHand = readOnHand(db, tenantId, outletId, ids);
  // Sales booked during the pauses are in neither figure: the stock was read before, and the sums
  // stop at the last row noted on starting. That is what lets `varianceRow` subtract one from the
  // other.
  const flowsById = yield* sumMovements(db, place, ids, span);

  // Today's cost is looked up for products with at least one correction that has none of its own.
  const uncosted = ids.filter((id) => flowsById.get(id)!.corrections.some((row) => row.unitCost === null));
  const costs = unitCostsFor(db, tenantId, uncosted);
  const rows = ingredients.flatMap((item) => {
    const { productId } = item;
    const flows = flowsById.get(productId)!;
    const counting = countings.get(productId) ?? NOT_COUNTED;
    // The sums are tested reason by reason, so an archived item with 2 received and 2 wasted keeps
    // its row although the total is zero. One without movements is idle too, as `every` holds for
    // an empty list.
    const isIdle = !counting.counted && [...flows.byReason.values()].every((sum) => sum.isZero());
    if (item.flag === 'archived' && isIdle) return [];
    return [varianceRow(item, onHand(productId), flows, counting, costIn(costs, productId).cost)];
  });
  return { ...window, rows, counts };
}

// The window

type Place = { tenantId: string; outletId: string };

function rangeWindow(db: Db, tenantId: string, { from, to }: { from: string; to: string }): Window {
  checkPeriod(from, to);
  const { timeZone } = getLocaleSettings(db, tenantId);
  const lo = businessDayBoundsUtc(timeZone, from).start;
  const hi = businessDayBoundsUtc(timeZone, to).end;
  return { mode: 'range', lo, hi, countId: null, previousCountId: null };
}

/**
 * Counts of the same instant are ordered by row number, so the one before is well defined even
 * then. The named count comes first and its predecessor, if there is one, second.
 */
const COUNT_AND_PREVIOUS = `SELECT count_id AS countId, occurred_at AS occurredAt FROM ingredient_count
  WHERE tenant_id = @tenantId AND outlet_id = @outletId
    AND (occurred_at, rowid) <= (SELECT occurred_at, rowid FROM ingredient_count WHERE count_id = @countId)
  ORDER BY occurred_at DESC, rowid DESC LIMIT 2`;

/**
 * An undefined id means that nothing has been counted yet. The window then runs up to now, and the
 * caller returns it without rows.
 */
function countWindow(db: Db, place: Place, countId: string | undefined): Window {
  if (countId === undefined) {
    return { mode: 'count', lo: null, hi: new Date().toISOString(), countId: null, previousCountId: null };
  }
  const [count, previous] =
    typeof countId === 'string' ? db.all<CountMoment>(COUNT_AND_PREVIOUS, { ...place, countId }) : [];
  // The inner select finds a count by its id alone, while the outer one keeps to this outlet. For
  // a count of another outlet the first row is therefore a different count or missing, and the
  // comparison refuses it. An id that is no string ends here too.
  if (count?.countId !== countId) throw new PeriodInvalidError(`unknown count ${countId}`);
  const previousCountId = previous?.countId ?? null;
  return { mode: 'count', lo: previous?.occurredAt ?? null, hi: count.occurredAt, countId, previousCountId };
}

/** The corrections of a count belong to the window that ends with it. */
function spanOf({ mode, lo, hi }: Window): Span {
  // Spans leave out their end, so both bounds of a count window move on by 1 ms. With counts at
  // 20:00:00.000 on two days, the span runs from 20:00:00.001 to just before 20:00:00.001: the
  // earlier count's corrections stay out and the later one's come in.
  const bound = (instant: string) =>
    mode === 'count' ? new Date(Date.parse(instant) + 1).toISOString() : instant;
  return { from: lo === null ? '' : bound(lo), until: bound(hi) };
}

/**
 * A range may hold several counts of one product, hence the grouping; if one of them was its
 * first, the product is marked initial. Without a previous count the id is null, which equals
 * nothing, so `onPrevious` is 0.
 */
const COUNTED = `SELECT l.product_id AS productId, max(l.initial) AS initial,
    EXISTS (SELECT 1 FROM ingredient_count_line WHERE count_id = @previousCountId AND product_id = l.product_id) AS onPrevious
  FROM ingredient_count c CROSS JOIN ingredient_count_line l ON l.count_id = c.count_id
  WHERE c.tenant_id = @tenantId AND c.outlet_id = @outletId AND c.occurred_at >= @from AND c.occurred_at < @until
  GROUP BY l.product_id`;

function countingsIn(
  db: Db,
  place: Place,
  span: Span,
  previousCountId: string | null,
): Map<string, Counting> {
  type Row = { productId: string; initial: number; onPrevious: number };
  return new Map(
    db.all<Row>(COUNTED, { ...place, ...span, previousCountId }).map(({ productId, initial, onPrevious }) => {
      // Ranges have no previous count and so never set this. It holds for a product counted on the
      // 1st and the 6th when the count before the 6th, on the 2nd, left it out.
      const sinceEarlierCount = previousCountId !== null && !initial && !onPrevious;
      return [productId, { counted: true, initial: initial === 1, sinceEarlierCount }];
    }),
  );
}

// The figures

function varianceRow(
  { productId, nameFr, nameAr, unit }: StockItem,
  onHand: Fixed,
  { byReason, sinceStart, corrections }: Flows,
  counting: Counting,
  costToday: string | null,
): VarianceRow {
  const moved = (reasons: Iterable<MovementReason>) =>
    sumOf(
      [...reasons].map((reason) => byReason.get(reason) ?? NO_QUANTITY),
      QUANTITY_SCALE,
    );
  const all = moved(byReason.keys());
  // With 4.9 on hand and -4.1 moved since the start, the opening was 9.0. Movements after the
  // window have to be in `sinceStart` as well, because the stock of now contains them.
  const opening = onHand.sub(sinceStart);
  // Use is booked as a negative movement, so the sign is turned; returns make the figure smaller.
  const theoretical = moved(THEORETICAL_REASONS).neg();
  const adjustment = moved(['count']);

  // A correction other than zero counts as measured even if no count line was found for the
  // product. A first count does not, since its difference has no earlier count to start from.
  const measured = !counting.initial && (counting.counted || !adjustment.isZero());
  // Each correction is valued at the cost recorded with it, and today's cost steps in just where
  // that is null.
  const value = worthOf(corrections.map((row) => ({ ...row, unitCost: row.unitCost ?? costToday })));
  return {
    productId,
    nameFr,
    nameAr,
    unit,
    opening: opening.toString(),
    receipts: moved(RECEIPT_REASONS).toString(),
    theoretical: theoretical.toString(),
    waste: moved(WASTE_REASONS).neg().toString(),
    other: all.sub(moved([...RECEIPT_REASONS, ...THEORETICAL_REASONS, ...WASTE_REASONS, 'count'])).toString(),
    countAdjustment: adjustment.toString(),
    closing: opening.add(all).toString(),
    variancePercent: measured && !counting.sinceEarlierCount ? partInPercent(adjustment, theoretical) : null,
    varianceValue: measured ? roundedText(value, VALUE_SCALE) : null,
    estimated: measured && costToday !== null && corrections.some((row) => row.unitCost === null),
    ...counting,
  };
}
