import { type Category, listCategories } from '../catalogue/categories.ts';
import { type Product, productsByIds } from '../catalogue/product-record.ts';
import { countDueChanges } from '../catalogue/scheduled-prices.ts';
import type { Db } from '../store/db.ts';
import { getStockOnHand, type ProductStock, stockMovedAfter } from './on-hand.ts';

/** After more movements or edited products than these, reading the whole catalogue again is as well. */
const MAX_MOVEMENTS = 5000;
const MAX_EDITED = 200;

// The count sees this connection's changes alone. The pragma grows with every change that another process makes.
const POSITIONS = `SELECT
  (SELECT revision FROM catalogue_revision) + (SELECT data_version FROM pragma_data_version) AS revision,
  (SELECT coalesce(max(rowid), 0) FROM stock_movement) AS movement,
  (SELECT edits FROM catalogue_revision) AS edits`;

/** Names the state of the products and their prices alone. */
export function articlesVersion(db: Db): string {
  const { revision, edits } = db.get<Record<'revision' | 'edits', number>>(POSITIONS)!;
  return `${revision}.${edits}`;
}

/**
 * Names the state of products, prices and stock: a screen that has read one of them can ask what changed since. Prices
 * that were planned take effect without a change of any row, so those in force count too.
 */
export function catalogueVersion(db: Db, tenantId: string): string {
  const { revision, movement, edits } = db.get<Record<'revision' | 'movement' | 'edits', number>>(POSITIONS)!;
  return `${revision}.${countDueChanges(db, tenantId, Date.now())}-${movement}-${edits}`;
}

export interface CatalogueChange {
  version: string;
  stock: ProductStock[];
  /** Only when products were added or changed. Archived ones are among them, and the categories count them anew. */
  edited?: { products: (Product & { onHand: string })[]; categories: Category[] };
}

const EDITED = `SELECT product_id AS productId FROM product_edit WHERE edit > ? LIMIT ${MAX_EDITED + 1}`;

/** What was sold, received, counted or edited since `version`, or null when all must be read again. */
export function catalogueSince(
  db: Db,
  tenantId: string,
  outletId: string,
  version: string,
): CatalogueChange | null {
  const current = catalogueVersion(db, tenantId);
  const [articles, movement, edits] = current.split('-');
  const [knownArticles, knownMovement, knownEdits] = version.split('-');
  const movements = Number(movement) - Number(knownMovement);
  const newEdits = Number(edits) - Number(knownEdits);
  if (knownArticles !== articles || !(movements >= 0 && movements <= MAX_MOVEMENTS && newEdits >= 0))
    return null;
  const moved = { version: current, stock: stockMovedAfter(db, tenantId, outletId, Number(knownMovement)) };
  if (newEdits === 0) return moved;

  const ids = db.all<{ productId: string }>(EDITED, Number(knownEdits)).map((row) => row.productId);
  if (ids.length > MAX_EDITED) return null;
  const products = productsByIds(db, tenantId, ids).map((product) => ({
    ...product,
    onHand: getStockOnHand(db, tenantId, outletId, product.productId),
  }));
  return { ...moved, edited: { products, categories: listCategories(db, tenantId) } };
}
