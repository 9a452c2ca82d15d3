import type { Connection } from './db.ts';
import { unlessDiskFull } from './transaction.ts';
import { ensureUnversionedTable } from './unversioned-table.ts';

// What the till and the cloud do not agree on yet.

/** Of earlier versions. The account itself tells what the cloud has not confirmed. */
const DROP_DISMISSALS = 'DROP TABLE IF EXISTS staff_dismissal';

/** Products of the cloud that found no place here, as it sent them. Those with the lowest turn are tried next. */
const SKIPPED_PRODUCTS = `skipped_product (
  product_id TEXT PRIMARY KEY,
  tenant_id TEXT NOT NULL,
  state TEXT NOT NULL,
  turn INTEGER NOT NULL
)`;

const IS_KNOWN = "SELECT 1 FROM sqlite_master WHERE name = 'skipped_product'";

/** The cloud sends a state once: what was skipped before this table existed only comes again from the beginning. */
const PULL_SKIPPED_AGAIN = `UPDATE catalogue_sync_state SET applied_version = 0 WHERE EXISTS (
  SELECT 1 FROM audit_event a WHERE a.action = 'catalogue.cloud_skipped' AND NOT EXISTS (
    SELECT 1 FROM product p WHERE p.product_id = a.subject_id AND p.cloud_version >= a.detail ->> 'version'))`;

export function ensureUnsettledTables(db: Connection): void {
  unlessDiskFull(() => {
    db.exec(DROP_DISMISSALS);
    // Before the table is there: a till that loses power in between does it at its next start.
    if (!db.get(IS_KNOWN)) db.run(PULL_SKIPPED_AGAIN);
  });
  ensureUnversionedTable(db, SKIPPED_PRODUCTS);
}
