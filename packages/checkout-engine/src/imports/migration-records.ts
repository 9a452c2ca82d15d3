import type { CustomerData, CustomerTotals } from './customer-rows.ts';
import { DRAFT_COLUMNS, type Draft, type DraftRow, draftReaders, type RowCounts } from './drafts.ts';
import { MigrationBatchNotFoundError } from './errors.ts';
import type { MigrationKind } from './import-fields.ts';
import type { StockData, StockTotals } from './stock-rows.ts';
import type { SupplierData, SupplierTotals } from './supplier-rows.ts';

export type MigrationData = CustomerData | SupplierData | StockData;
export type KindTotals = CustomerTotals | SupplierTotals | StockTotals;

/** One previewed file of customers, suppliers or stock. */
interface MigrationBatch extends Draft<RowCounts & KindTotals> {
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

const batches = draftReaders<MigrationBatch, MigrationData>({
  drafts: BATCHES,
  idColumn: 'batch_id',
  rowTable: 'migration_row',
  notFound: (batchId) => new MigrationBatchNotFoundError(`no migration batch ${batchId}`),
});

export const loadBatch = batches.load;
export const getDataMigration = batches.withRows;
export const listDataMigrations = batches.list;
