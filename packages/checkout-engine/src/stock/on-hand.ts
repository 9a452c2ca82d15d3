import { milliToQuantity } from '../amounts.ts';
import { readableDecimal } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';
import { milliExpr, RECOUNT_STOCK_ON_HAND } from '../store/schema/stock.ts';
import { customersWithWrongBalance, RECOUNT_BALANCES } from '../store/totals/customer-balances.ts';
import { RECOUNT_LOTS } from '../store/totals/lot-totals.ts';
import { withTransaction } from '../store/transaction.ts';

const ON_HAND = `SELECT on_hand_milli FROM stock_on_hand
  WHERE tenant_id = ? AND outlet_id = ? AND product_id = ?`;

/** Quantity in stock with three decimals; below zero when more was sold than booked in. */
export function getStockOnHand(db: Db, tenantId: string, outletId: string, productId: string): string {
  const row = db.get<{ on_hand_milli: number }>(ON_HAND, tenantId, outletId, productId);
  return milliToQuantity(row?.on_hand_milli ?? 0);
}

const ALL_ON_HAND = `SELECT product_id AS productId, on_hand_milli AS milli FROM stock_on_hand
  WHERE tenant_id = ? AND outlet_id = ?`;

/** Quantities by product. A product that never moved at the outlet is not among them. */
export function stockOnHandMap(db: Db, tenantId: string, outletId: string): Map<string, string> {
  const rows = db.all<{ productId: string; milli: number }>(ALL_ON_HAND, tenantId, outletId);
  return new Map(rows.map((row) => [row.productId, milliToQuantity(row.milli)]));
}

export interface ProductStock {
  productId: string;
  onHand: string;
}

const MOVED_AFTER = `${ALL_ON_HAND}
  AND product_id IN (SELECT product_id FROM stock_movement WHERE rowid > ?)`;

/** The quantities of the products that moved after a place in the journal, which only ever grows. */
export function stockMovedAfter(db: Db, tenantId: string, outletId: string, rowid: number): ProductStock[] {
  return db
    .all<{ productId: string; milli: number }>(MOVED_AFTER, tenantId, outletId, rowid)
    .map(({ productId, milli }) => ({ productId, onHand: milliToQuantity(milli) }));
}

// Reports

export interface StockLevel {
  productId: string;
  sku: string;
  onHand: string;
}

type LevelRow = Omit<StockLevel, 'onHand'> & { onHandMilli: number };

const AT_OR_BELOW_THRESHOLD = `SELECT productId, sku, onHandMilli, threshold, thresholdMilli FROM (
    SELECT p.product_id AS productId, p.sku, p.name_fr, coalesce(s.on_hand_milli, 0) AS onHandMilli,
      p.reorder_threshold AS threshold, ${milliExpr('p.reorder_threshold')} AS thresholdMilli
    FROM product p LEFT JOIN stock_on_hand s
      ON s.tenant_id = p.tenant_id AND s.outlet_id = ? AND s.product_id = p.product_id
    WHERE p.tenant_id = ? AND p.active = 1 AND p.reorder_threshold IS NOT NULL)
  WHERE onHandMilli <= thresholdMilli ORDER BY name_fr`;

/** Products to order again. One without a threshold is never among them. */
export function listProductsBelowReorderThreshold(
  db: Db,
  tenantId: string,
  outletId: string,
): (StockLevel & { reorderThreshold: string })[] {
  return db
    .all<LevelRow & { threshold: string; thresholdMilli: number }>(AT_OR_BELOW_THRESHOLD, outletId, tenantId)
    .filter(({ threshold }) => readableDecimal(threshold) !== null)
    .map(({ productId, sku, onHandMilli, thresholdMilli }) => ({
      productId,
      sku,
      onHand: milliToQuantity(onHandMilli),
      reorderThreshold: milliToQuantity(thresholdMilli),
    }));
}

const NEGATIVE = `SELECT p.product_id AS productId, p.sku, s.on_hand_milli AS onHandMilli
  FROM stock_on_hand s JOIN product p ON p.product_id = s.product_id
  WHERE s.tenant_id = ? AND s.outlet_id = ? AND s.on_hand_milli < 0 AND p.active = 1 ORDER BY p.name_fr`;

/** Products of which more left the shop than was booked in. */
export function listNegativeStockProducts(db: Db, tenantId: string, outletId: string): StockLevel[] {
  return db
    .all<LevelRow>(NEGATIVE, tenantId, outletId)
    .map(({ productId, sku, onHandMilli }) => ({ productId, sku, onHand: milliToQuantity(onHandMilli) }));
}

// Checking the stock on hand against the journal. Both read the whole journal: work for a quiet hour.

interface StockMismatch {
  outletId: string;
  productId: string;
  /** What the movements add up to. */
  journal: string;
  /** What the till takes for the stock on hand. */
  projection: string;
}

export interface ProjectionCheck {
  ok: boolean;
  mismatches: StockMismatch[];
  /** Only where there are any: the customers whose balance differs from their ledger. */
  wrongBalances?: string[];
}

const WRONG_SUMS = `SELECT m.outlet_id AS outletId, m.product_id AS productId,
    sum(${milliExpr('m.quantity_delta')}) AS journalMilli, coalesce(s.on_hand_milli, 0) AS projectionMilli
  FROM stock_movement m LEFT JOIN stock_on_hand s
    ON s.tenant_id = m.tenant_id AND s.outlet_id = m.outlet_id AND s.product_id = m.product_id
  WHERE m.tenant_id = ? GROUP BY m.outlet_id, m.product_id
  HAVING journalMilli <> projectionMilli ORDER BY min(m.rowid)`;

const STOCK_WITHOUT_MOVEMENT = `SELECT s.outlet_id AS outletId, s.product_id AS productId,
    0 AS journalMilli, s.on_hand_milli AS projectionMilli
  FROM stock_on_hand s
  WHERE s.tenant_id = ? AND s.on_hand_milli <> 0 AND NOT EXISTS (SELECT 1 FROM stock_movement m
    WHERE m.tenant_id = s.tenant_id AND m.outlet_id = s.outlet_id AND m.product_id = s.product_id)`;

export function verifyStockProjection(db: Db, tenantId: string): ProjectionCheck {
  const mismatches = [WRONG_SUMS, STOCK_WITHOUT_MOVEMENT]
    .flatMap((sql) =>
      db.all<{ outletId: string; productId: string; journalMilli: number; projectionMilli: number }>(
        sql,
        tenantId,
      ),
    )
    .map(({ outletId, productId, journalMilli, projectionMilli }) => ({
      outletId,
      productId,
      journal: milliToQuantity(journalMilli),
      projection: milliToQuantity(projectionMilli),
    }));
  const wrongBalances = customersWithWrongBalance(db, tenantId);
  if (wrongBalances.length > 0) return { ok: false, mismatches, wrongBalances };
  return { ok: mismatches.length === 0, mismatches };
}

/** Counts the stock on hand of every tenant anew from the journal, lot by lot as well, and what customers owe. */
export function rebuildStockProjection(db: Db): void {
  const recount = RECOUNT_STOCK_ON_HAND + RECOUNT_LOTS + RECOUNT_BALANCES;
  const statements = recount.split(';').filter((statement) => statement.trim() !== '');
  withTransaction(db, () => {
    for (const statement of statements) db.run(statement);
  });
}
