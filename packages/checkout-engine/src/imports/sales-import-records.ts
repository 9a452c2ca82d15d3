import type { Db } from '../store/db.ts';
import { DRAFT_COLUMNS, type Draft, type DraftRow, draftReaders } from './drafts.ts';
import { SalesImportNotFoundError } from './errors.ts';
import type { PastSaleData, PastSalesTotals } from './sales-import-rows.ts';

/** One previewed file of past sales. Its id goes by `batchId`, so that one page shows it beside the migrations. */
interface SalesImport extends Draft<PastSalesTotals> {
  kind: 'sales';
  status: 'draft' | 'posted' | 'discarded' | 'deleted';
  deletedAt: string | null;
}

export interface SalesImportView extends SalesImport {
  rows: DraftRow<PastSaleData>[];
}

const IMPORTS = `SELECT import_id AS batchId, 'sales' AS kind, ${DRAFT_COLUMNS}, deleted_at AS deletedAt
  FROM sales_import WHERE tenant_id = ?`;

const imports = draftReaders<SalesImport, PastSaleData>({
  drafts: IMPORTS,
  idColumn: 'import_id',
  rowTable: 'sales_import_row',
  notFound: (importId) => new SalesImportNotFoundError(`no sales import ${importId}`),
});

export const loadSalesImport = imports.load;
export const getSalesImport = imports.withRows;
export const listSalesImports = imports.list;

const POSTED_WITH_FILE = `SELECT import_id AS importId FROM sales_import
  WHERE tenant_id = ? AND source_sha256 = ? AND status = 'posted'`;

export function postedWithFile(db: Db, tenantId: string, sha256: string): string | null {
  return db.get<{ importId: string }>(POSTED_WITH_FILE, tenantId, sha256)?.importId ?? null;
}
