import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY, quantityOfMilli } from '../../amounts.ts';
import type { Sliced } from '../../slices.ts';
import type { MovementReason } from '../../stock/movements.ts';
import type { Db } from '../../store/db.ts';
import { milliExpr } from '../../store/schema/stock.ts';
import { idList, storedQuantity } from '../stock-items.ts';

const SLICE_MS = 24 * 60 * 60 * 1000;

/** Instants from `from` on and before `until`. An empty `from` lies before all time. */
export interface Span {
  from: string;
  until: string;
}

/** How the stock of one product moved. */
export interface Flows {
  /** Inside the span. */
  byReason: Map<MovementReason, Fixed>;
  /** From its start until now. */
  sinceStart: Fixed;
  /** The corrections by counts inside the span, each with the cost that was known then. */
  corrections: { quantity: Fixed; unitCost: string | null }[];
}

const LAST_ROW = 'SELECT coalesce(max(rowid), 0) AS lastRow FROM stock_movement';

// Without the plus, SQLite would follow the row numbers instead of the index by product and time.
const OF_PRODUCT = `m.tenant_id = @tenantId AND m.outlet_id = @outletId AND m.product_id = id.value
  AND m.occurred_at >= @start AND +m.rowid <= @lastRow`;

const NEXT_INSTANT = `SELECT min((SELECT m.occurred_at FROM stock_movement m WHERE ${OF_PRODUCT}
    ORDER BY m.occurred_at LIMIT 1)) AS at
  FROM json_each(@ids) id`;

const IN_SLICE = `FROM json_each(@ids) id CROSS JOIN stock_movement m ON ${OF_PRODUCT} AND m.occurred_at < @end`;

const SUMS = `SELECT m.product_id AS productId, m.reason, m.occurred_at < @until AS inside,
    sum(${milliExpr('m.quantity_delta')}) AS milli
  ${IN_SLICE} GROUP BY 1, 2, 3`;

const CORRECTIONS = `SELECT m.product_id AS productId, m.quantity_delta AS quantity, m.unit_cost AS unitCost
  ${IN_SLICE} WHERE m.reason = 'count' AND m.occurred_at < @until`;

/**
 * Adds up the journal as it stands at the start, a day at a time: in between the till goes on selling, and what
 * it books meanwhile is left out. Days without a movement are skipped, so a wrong clock costs nothing.
 */
export function* sumMovements(
  db: Db,
  place: { tenantId: string; outletId: string },
  productIds: readonly string[],
  { from, until }: Span,
): Sliced<Map<string, Flows>> {
  const flows = new Map<string, Flows>(
    productIds.map((id) => [id, { byReason: new Map(), sinceStart: NO_QUANTITY, corrections: [] }]),
  );
  const journal = { ...place, ...db.get<{ lastRow: number }>(LAST_ROW)!, ids: idList(productIds), until };
  const nextInstant = (start: string) =>
    db.get<{ at: string | null }>(NEXT_INSTANT, { ...journal, start })!.at;

  for (let start = nextInstant(from); start !== null; ) {
    const end = dayAfter(start);
    addSlice(db, { ...journal, start, end }, flows);
    yield;
    start = nextInstant(end);
  }
  return flows;
}

/** Sorts after every instant. */
const END_OF_TIME = '~';

function dayAfter(instant: string): string {
  const end = new Date(Date.parse(instant) + SLICE_MS).toJSON() as string | null;
  return end !== null && end > instant ? end : END_OF_TIME;
}

function addSlice(db: Db, slice: Record<string, string | number>, flows: ReadonlyMap<string, Flows>): void {
  const sums = db.all<{ productId: string; reason: MovementReason; inside: number; milli: number }>(
    SUMS,
    slice,
  );
  for (const { productId, reason, inside, milli } of sums) {
    const flow = flows.get(productId)!;
    const quantity = quantityOfMilli(milli);
    flow.sinceStart = flow.sinceStart.add(quantity);
    if (inside) flow.byReason.set(reason, quantity.add(flow.byReason.get(reason) ?? NO_QUANTITY));
  }

  const corrected = sums.filter((sum) => sum.inside && sum.reason === 'count').map((sum) => sum.productId);
  if (corrected.length === 0) return;
  type Row = { productId: string; quantity: string; unitCost: string | null };
  for (const { productId, quantity, unitCost } of db.all<Row>(CORRECTIONS, {
    ...slice,
    ids: idList(corrected),
  })) {
    flows.get(productId)!.corrections.push({ quantity: storedQuantity(quantity), unitCost });
  }
}
