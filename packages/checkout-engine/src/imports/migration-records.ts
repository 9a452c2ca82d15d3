import type { Db } from '../store/db.ts';
import type { CustomerData, CustomerTotals } from './customer-rows.ts';
import {
  DRAFT_COLUMNS,
  DRAFTS_LISTED,
  type Draft,
  type DraftRow,
  draftFromRow,
  draftRowOf,
  type JudgedRow,
  type RowCounts,
  type StoredDraft,
} from './drafts.ts';
import { MigrationBatchNotFoundError } from './errors.ts';
import type { MigrationKind } from './import-fields.ts';
import type { StockData, StockTotals } from './stock-rows.ts';
import type { SupplierData, SupplierTotals } from './supplier-rows.ts';

export type MigrationData = CustomerData | SupplierData | StockData;
export type KindTotals = CustomerTotals | SupplierTotals | StockTotals;

/** One previewed file of customers, suppliers or stock. */
export interface MigrationBatch extends Draft<RowCounts & KindTotals> {
  kind: MigrationKind;
  status: 'draft' | 'posted' | 'discarded';
  /** The day on which the file's balances and quantities stood. */
  cutoffDate: string;
}

export interface MigrationView extends MigrationBatch {
  rows: DraftRow<MigrationData>[];
}

const BATCHES = `SELECT batch_id AS batchId, kind, cutoff_date AS cutoffDate, ${DRAFT_COLUMNS}
  FROM migration_batch WHERE tenant_id = ?`;
const BATCH = `${BATCHES} AND batch_id = ?`;
const LATEST = `${BATCHES} ORDER BY created_at DESC, rowid DESC LIMIT ?`;
const ROWS = `SELECT row_number AS rowNumber, error, data_json AS data
  FROM migration_row WHERE batch_id = ? ORDER BY row_number`;

export function loadBatch(db: Db, tenantId: string, batchId: string): MigrationBatch {
  const row = db.get<StoredDraft<MigrationBatch>>(BATCH, tenantId, batchId);
  if (!row) throw new MigrationBatchNotFoundError(`no migration batch ${batchId}`);
  return draftFromRow<MigrationBatch>(row);
}

export function getDataMigration(db: Db, tenantId: string, batchId: string): MigrationView {
  const batch = loadBatch(db, tenantId, batchId);
  return { ...batch, rows: db.all<JudgedRow<string>>(ROWS, batchId).map(draftRowOf<MigrationData>) };
}

/** The newest first. */
export function listDataMigrations(db: Db, tenantId: string): MigrationBatch[] {
  return db
    .all<StoredDraft<MigrationBatch>>(LATEST, tenantId, DRAFTS_LISTED)
    .map(draftFromRow<MigrationBatch>);
}
