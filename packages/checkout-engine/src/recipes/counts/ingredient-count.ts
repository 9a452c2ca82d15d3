/*
 * Posts a count of café ingredients and corrects the stock to match it. The request id becomes the
 * count id, and a hash of the request tells a repeat from a different request under the same id.
 * Within one transaction the lines are checked, the count row is written, and each line stores
 * expected, counted and difference, with a stock movement where they differ. The view that is
 * returned also supplies the figures for the audit entry.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { COUNT_LINES_MAX } from '@kavru/domain/input-limits';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { wholeQuantity } from '../../amounts.ts';
import { cafeOn } from '../../cafe/pack-switch.ts';
import type { EngineContext, TillRequest } from '../../context-types.ts';
import { deviceAtEpoch } from '../../devices/identity.ts';
import { businessDateNow } from '../../locale/settings.ts';
import { writeMovementInTx } from '../../stock/movements.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { CountInvalidError, CountRequestConflictError, IngredientCountRequiredError } from '../errors.ts';
import { recipeManager } from '../gates.ts';
import {
  asReceived,
  BAD_REQUEST_ID,
  cleanNote,
  entriesOf,
  exactInput,
  idsIn,
  isId,
} from '../request-rules.ts';
import { namedItem, readOnHand, stockItem, stockItems } from '../stock-items.ts';
import { costIn, unitCostsFor } from '../unit-costs.ts';
import { type CountView, countView } from './count-views.ts';

/**
 * The limit itself is still accepted; only more than this is refused.
 */
const COUNTED_MAX = wholeQuantity(1_000_000);
const INGREDIENT_COUNT_NOTE = 'Inventaire ingrédients';

/** Keeps the count of a single product away from what a café counts on its sheet. */
export function assertNotIngredientCount(db: Db, tenantId: string, productId: string): void {
  if (cafeOn(db, tenantId) && stockItem(db, tenantId, productId)?.flag === 'ingredient') {
    throw new IngredientCountRequiredError(productId);
  }
}

export interface PostIngredientCount extends TillRequest {
  requestId: string;
  note?: string | null | undefined;
  lines: readonly { productId: string; counted: string }[];
}

const EARLIER = 'SELECT tenant_id AS tenantId, request_hash AS hash FROM ingredient_count WHERE count_id = ?';
const INSERT_COUNT = `INSERT INTO ingredient_count
  (count_id, tenant_id, outlet_id, request_hash, note, staff_id, business_date, occurred_at)
  VALUES (@countId, @tenantId, @outletId, @hash, @note, @staffId, @businessDate, @at)`;

/** Brings the stock of each ingredient to what was found on the shelf. */
export function postIngredientCount(ctx: EngineContext, p: PostIngredientCount): CountView {
  const { db } = ctx;
  const { tenantId, requestId: countId } = p;
  const by = recipeManager(ctx, p, 'count café ingredients');
  // The outlet is the one the device belongs to, not something the request can choose.
  const { outletId } = deviceAtEpoch(db, p.deviceId, tenantId, p.deviceEpoch);
  if (!isId(countId)) throw new CountInvalidError(BAD_REQUEST_ID);
  // Hashes the note and lines as they came in, before cleaning and checks, so that an unchanged
  // repeat gives the same hash whatever happened to the catalogue since.
  const hash = payloadHash({ note: p.note ?? null, lines: asReceived(p.lines, 'productId', 'counted') });

  return withTransaction(db, () => {
    // Looked up by id alone. An id used by another tenant therefore ends in a conflict and does
    // not show that tenant's count.
    const earlier = db.get<{ tenantId: string; hash: string }>(EARLIER, countId);
    if (earlier) {
      if (earlier.tenantId !== tenantId || earlier.hash !== hash)
        throw new CountRequestConflictError(countId);
      return countView(db, countId);
    }
    // Checked after the lookup of an earlier count, so a repeat still gets its answer when an
    // ingredient has been archived in the meantime.
    const note = cleanNote(p.note, CountInvalidError);
    const found = checkedLines(db, tenantId, p.lines);

    // One instant gives both the time and the business date, so the two cannot fall on different
    // sides of a change of day.
    const now = new Date();
    const count = { countId, tenantId, outletId, staffId: by.staffId, at: now.toISOString() };
    db.run(INSERT_COUNT, {
      ...count,
      hash,
      note,
      businessDate: businessDateNow(db, tenantId, now.getTime()),
    });
    // Comes after the count row, to which the lines refer, and before the view, which reads them
    // back.
    writeLines(db, count, found);
    const view = countView(db, countId);
    ctx.audit({
      ...by,
      action: 'stock.ingredient_count',
      subjectType: 'ingredient_count',
      subjectId: countId,
      detail: { lines: view.lines.map((line) => [line.productId, line.expected, line.counted]) },
    });
    return view;
  });
}

/** The counted quantities by ingredient, in the order of the sheet. */
function checkedLines(db: Db, tenantId: string, lines: unknown): Map<string, Fixed> {
  const entries = entriesOf(lines, 1, COUNT_LINES_MAX);
  if (!entries) throw new CountInvalidError(`a count has 1 to ${COUNT_LINES_MAX} lines`);
  const items = stockItems(db, tenantId, idsIn(entries, 'productId'));
  const found = new Map<string, Fixed>();
  for (const [index, entry] of entries.entries()) {
    const item = namedItem(items, entry.productId);
    if (item?.flag !== 'ingredient') throw new CountInvalidError('not a non-archived café ingredient', index);
    // Compares the id of the item found. A second line for it is refused, as it would be unclear
    // which quantity holds.
    if (found.has(item.productId))
      throw new CountInvalidError('this ingredient is already on the count', index);
    // Zero is a valid count, for an empty shelf. It is an object here, so `!counted` catches only
    // input that could not be read.
    const counted = exactInput(entry.counted, QUANTITY_SCALE);
    if (!counted || counted.cmp(COUNTED_MAX) > 0) {
      throw new CountInvalidError(
        `the counted quantity must be 0 to ${COUNTED_MAX} with at most 3 decimals`,
        index,
      );
    }
    found.set(item.productId, counted);
  }
  return found;
}

// The first count of an ingredient, at whichever outlet, establishes its stock and measures no loss.
const INSERT_LINE = `INSERT INTO ingredient_count_line
  (count_id, product_id, expected, counted, delta, unit_cost, movement_id, initial)
  VALUES (@countId, @productId, @expected, @counted, @delta, @unitCost, @movementId,
    NOT EXISTS (SELECT 1 FROM ingredient_count_line WHERE product_id = @productId))`;

function writeLines(
  db: Db,
  count: { countId: string; tenantId: string; outletId: string; staffId: string; at: string },
  found: ReadonlyMap<string, Fixed>,
): void {
  const { countId, tenantId, outletId, staffId } = count;
  // Stock and costs are read once before the loop. That holds because an ingredient occurs once
  // per count, so no movement written here changes a later line. keys() is called anew for each
  // reader, as an iterator can be used up only once.
  const onHand = readOnHand(db, tenantId, outletId, found.keys());
  const costs = unitCostsFor(db, tenantId, found.keys());
  for (const [productId, counted] of found) {
    const expected = onHand(productId);
    // Expected 12 and counted 9.5 give -2.5. From a stock of -2, a count of 3 gives +5.
    const delta = counted.sub(expected);
    const unitCost = costIn(costs, productId).cost;
    // A count that agrees with the stock moves nothing, but its line is still written, with a null
    // movement.
    const movementId = delta.isZero()
      ? null
      : writeMovementInTx(db, {
          tenantId,
          outletId,
          productId,
          staffId,
          unitCost,
          quantityDelta: delta,
          reason: 'count',
          note: INGREDIENT_COUNT_NOTE,
          documentId: countId,
          occurredAt: count.at,
        });
    // The check for `initial` runs before this row exists, so the line does not find itself. Later
    // stock movements leave the stored figures as they are.
    db.run(INSERT_LINE, {
      countId,
      productId,
      unitCost,
      movementId,
      expected: expected.toString(),
      counted: counted.toString(),
      delta: delta.toString(),
    });
  }
}
