/*
 * Reads what a café needs for counting its ingredients: the sheet to fill in and the counts
 * already posted. The sheet starts from the sorted current ingredients and looks up stock, packs
 * and last count for the whole list at once. Posted counts are read in two steps, first the heads
 * and then the lines of those heads in a single query, which countViews puts together. Nothing is
 * written here.
 */
import { groupBy } from '@kavru/domain/group-by';
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import type { ProductUnit } from '../../catalogue/product-record.ts';
import { listLimit } from '../../input-rules.ts';
import type { Db } from '../../store/db.ts';
import { offeredPacks, type Pack } from '../ingredients/purchase-packs.ts';
import { byNameAndSku, currentIngredients, idList, readOnHand } from '../stock-items.ts';

// The sheet that is to be filled

export interface CountSheetRow {
  productId: string;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  /**
   * The stock at the time the sheet is read. Posting a count reads the stock again and does not
   * rely on this figure.
   */
  expected: string;
  /** To count in sacks and cases. */
  pack: Pack | null;
  /**
   * For this outlet alone; a count at another outlet leaves it null.
   */
  lastCountedAt: string | null;
}

// Follows each ingredient's own lines, the newest first: many are never counted, however many counts there are.
const LAST_COUNTED = `SELECT id.value AS productId, (SELECT c.occurred_at
    FROM ingredient_count_line l CROSS JOIN ingredient_count c ON c.count_id = l.count_id
    WHERE l.product_id = id.value AND c.tenant_id = ? AND c.outlet_id = ? ORDER BY l.rowid DESC LIMIT 1) AS at
  FROM json_each(?) id`;

export function getCountSheet(db: Db, tenantId: string, outletId: string): CountSheetRow[] {
  assertCafeEnabled(db, tenantId);
  const ingredients = currentIngredients(db, tenantId).sort(byNameAndSku);
  const ids = ingredients.map((item) => item.productId);
  const onHand = readOnHand(db, tenantId, outletId, ids);
  const packs = offeredPacks(db, ingredients);
  const counted = db.all<{ productId: string; at: string | null }>(
    LAST_COUNTED,
    tenantId,
    outletId,
    idList(ids),
  );
  const lastCounted = new Map(counted.map((row) => [row.productId, row.at]));
  // Mapping over the ingredients keeps their sorted order. Of the packs on offer the first is
  // shown, and null stands for none.
  return ingredients.map(({ productId, nameFr, nameAr, unit }) => ({
    productId,
    nameFr,
    nameAr,
    unit,
    expected: onHand(productId).toString(),
    pack: packs.get(productId)?.[0] ?? null,
    lastCountedAt: lastCounted.get(productId) ?? null,
  }));
}

// The counts that were posted

export const COUNTS_USUAL = 50;
export const COUNTS_MAX = 200;

export interface CountHead {
  countId: string;
  note: string | null;
  staffName: string | null;
  occurredAt: string;
  businessDate: string;
}

export interface CountView extends CountHead {
  lines: CountLine[];
}

interface CountLine {
  productId: string;
  nameFr: string;
  expected: string;
  counted: string;
  delta: string;
  unitCost: string | null;
  /** The ingredient had never been counted. */
  initial: boolean;
}

/**
 * The left join keeps a count whose staff row is not found; its `staffName` is then null.
 */
const HEADS = `SELECT c.count_id AS countId, c.note, s.display_name AS staffName, c.occurred_at AS occurredAt,
    c.business_date AS businessDate
  FROM ingredient_count c LEFT JOIN staff s ON s.staff_id = c.staff_id`;
const HEAD_OF_ID = `${HEADS} WHERE c.count_id = ?`;
/**
 * `rowid` settles the order of counts with the same time, the later insert first.
 */
const LATEST = `${HEADS} WHERE c.tenant_id = ? AND c.outlet_id = ? ORDER BY c.occurred_at DESC, c.rowid DESC LIMIT ?`;

/**
 * Takes the ids as a JSON list, so one statement serves any number of counts. In SQLite, CROSS
 * JOIN fixes the join order: the ids lead and the lines are looked up for them. A line whose
 * product is not found stays, with an empty name.
 */
const LINES = `SELECT l.count_id AS countId, l.product_id AS productId, coalesce(p.name_fr, '') AS nameFr, l.expected,
    l.counted, l.delta, l.unit_cost AS unitCost, l.initial
  FROM json_each(?) id CROSS JOIN ingredient_count_line l ON l.count_id = id.value
    LEFT JOIN product p ON p.product_id = l.product_id ORDER BY l.rowid`;

/** Newest first. */
export function latestCounts(db: Db, tenantId: string, outletId: string, limit: number): CountHead[] {
  return db.all<CountHead>(LATEST, tenantId, outletId, limit);
}

export function listIngredientCounts(
  db: Db,
  tenantId: string,
  outletId: string,
  limit = COUNTS_USUAL,
): CountView[] {
  assertCafeEnabled(db, tenantId);
  // 20.7 becomes 20, while 0, 0.9 and NaN all end as undefined, so that listLimit treats them as
  // no limit given.
  const most = listLimit(Math.trunc(limit) || undefined, COUNTS_USUAL, COUNTS_MAX);
  return countViews(db, latestCounts(db, tenantId, outletId, most));
}

/** Of a count that exists. */
export function countView(db: Db, countId: string): CountView {
  // An unknown id would give an empty list and so undefined, despite the type.
  return countViews(db, db.all<CountHead>(HEAD_OF_ID, countId))[0]!;
}

function countViews(db: Db, heads: readonly CountHead[]): CountView[] {
  type Row = Omit<CountLine, 'initial'> & { countId: string; initial: number };
  // SQLite has no boolean type, so `initial` arrives as a number and is turned into one here.
  // `countId` serves for grouping and is then dropped.
  const lines = groupBy(
    db.all<Row>(LINES, idList(heads.map((head) => head.countId))),
    (row) => row.countId,
    ({ countId: _, ...row }) => ({ ...row, initial: row.initial === 1 }),
  );
  // Follows the order of the heads; a count without lines gets an empty list.
  return heads.map((head) => ({ ...head, lines: lines.get(head.countId) ?? [] }));
}
