import type { Connection } from './db.ts';
import { isDiskFull } from './transaction.ts';

/**
 * Indexes that change no result, only how fast it comes. They carry no schema version: every file gets
 * them when it is opened, and one that lacks them works all the same.
 */
const SPEED_INDEXES = [
  'idx_product_barcode_main ON product (tenant_id, barcode) WHERE barcode IS NOT NULL',
  "idx_audit_country_refused ON audit_event (tenant_id) WHERE action = 'settings.country_refused'",
  'idx_product_sku_any_case ON product (tenant_id, sku COLLATE NOCASE)',
];

export function ensureSpeedIndexes(db: Connection): void {
  try {
    for (const index of SPEED_INDEXES) db.exec(`CREATE INDEX IF NOT EXISTS ${index}`);
  } catch (error) {
    // A full disk must not keep the till from opening.
    if (!isDiskFull(error)) throw error;
  }
}
