import { countDueChanges } from '../catalogue/scheduled-prices.ts';
import type { Db } from '../store/db.ts';
import { type ProductStock, stockMovedAfter } from './on-hand.ts';

/** After more movements than these, reading the whole catalogue again is as well. */
const MAX_MOVEMENTS = 5000;

// The count sees this connection's changes alone. The pragma grows with every change that another process makes.
const POSITIONS = `SELECT
  (SELECT revision FROM catalogue_revision) + (SELECT data_version FROM pragma_data_version) AS revision,
  (SELECT coalesce(max(rowid), 0) FROM stock_movement) AS movement`;

/**
 * Names the state of products, prices and stock: a screen that has read one of them can ask what changed since. Prices
 * that were planned take effect without a change of any row, so those in force count too.
 */
export function catalogueVersion(db: Db, tenantId: string): string {
  const { revision, movement } = db.get<{ revision: number; movement: number }>(POSITIONS)!;
  return `${revision}.${countDueChanges(db, tenantId, Date.now())}-${movement}`;
}

export interface StockChange {
  version: string;
  stock: ProductStock[];
}

/** What was sold, received or counted since `version`, or null when more than the stock has changed. */
export function stockSince(db: Db, tenantId: string, outletId: string, version: string): StockChange | null {
  const current = catalogueVersion(db, tenantId);
  const [articles, movement] = current.split('-');
  const [knownArticles, knownMovement] = version.split('-');
  const movements = Number(movement) - Number(knownMovement);
  if (knownArticles !== articles || !(movements >= 0 && movements <= MAX_MOVEMENTS)) return null;
  return { version: current, stock: stockMovedAfter(db, tenantId, outletId, Number(knownMovement)) };
}
