import type { Db } from '../../store/db.ts';
import type { CloudProductHead } from './cloud-product-state.ts';

// The cloud sends a state once. One that finds no place among what the till has is kept until it does, or until the
// cloud sends the product again.

/** At each page of a pull. */
const TRIED_AT_ONCE = 200;

const KEEP = `INSERT INTO skipped_product (product_id, tenant_id, state, turn) VALUES (?, ?, ?, 0)
  ON CONFLICT (product_id) DO UPDATE SET state = excluded.state, turn = 0`;

export function keepSkippedProduct(db: Db, tenantId: string, entry: CloudProductHead): void {
  db.run(KEEP, entry.productId, tenantId, JSON.stringify(entry));
}

const FORGET = 'DELETE FROM skipped_product WHERE product_id = ?';

export function forgetSkippedProduct(db: Db, productId: string): void {
  db.run(FORGET, productId);
}

const STATE_OF = 'SELECT state FROM skipped_product WHERE tenant_id = ? AND product_id = ?';

export function skippedProduct(db: Db, tenantId: string, productId: string): CloudProductHead | null {
  const row = db.get<{ state: string }>(STATE_OF, tenantId, productId);
  return row ? (JSON.parse(row.state) as CloudProductHead) : null;
}

const NEXT = `UPDATE skipped_product SET turn = turn + 1 WHERE product_id IN (
    SELECT product_id FROM skipped_product WHERE tenant_id = ? ORDER BY turn, rowid LIMIT ${TRIED_AT_ONCE})
  RETURNING state`;

/** Those that were tried least often. */
export function nextSkippedProducts(db: Db, tenantId: string): CloudProductHead[] {
  return db.all<{ state: string }>(NEXT, tenantId).map(({ state }) => JSON.parse(state) as CloudProductHead);
}
