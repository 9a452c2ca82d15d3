import type { Db } from '../store/db.ts';
import {
  DRAFT_COLUMNS,
  DRAFTS_LISTED,
  type Draft,
  type DraftRow,
  draftFromRow,
  draftRowOf,
  type JudgedRow,
  type StoredDraft,
} from './drafts.ts';
import { SalesImportNotFoundError } from './errors.ts';
import type { PastSaleData, PastSalesTotals } from './sales-import-rows.ts';

/** One previewed file of past sales. Its id goes by `batchId`, so that one page shows it beside the migrations. */
export interface SalesImport extends Draft<PastSalesTotals> {
  kind: 'sales';
  status: 'draft' | 'posted' | 'discarded' | 'deleted';
  deletedAt: string | null;
}

export interface SalesImportView extends SalesImport {
  rows: DraftRow<PastSaleData>[];
}

const IMPORTS = `SELECT import_id AS batchId, 'sales' AS kind, ${DRAFT_COLUMNS}, deleted_at AS deletedAt
  FROM sales_import WHERE tenant_id = ?`;
const IMPORT = `${IMPORTS} AND import_id = ?`;
const LATEST = `${IMPORTS} ORDER BY created_at DESC, rowid DESC LIMIT ?`;
const ROWS = `SELECT row_number AS rowNumber, error, data_json AS data
  FROM sales_import_row WHERE import_id = ? ORDER BY row_number`;
const POSTED_WITH_FILE = `SELECT import_id AS importId FROM sales_import
  WHERE tenant_id = ? AND source_sha256 = ? AND status = 'posted'`;

export function loadSalesImport(db: Db, tenantId: string, importId: string): SalesImport {
  const row = db.get<StoredDraft<SalesImport>>(IMPORT, tenantId, importId);
  if (!row) throw new SalesImportNotFoundError(`no sales import ${importId}`);
  return draftFromRow<SalesImport>(row);
}

export function getSalesImport(db: Db, tenantId: string, importId: string): SalesImportView {
  const salesImport = loadSalesImport(db, tenantId, importId);
  return { ...salesImport, rows: db.all<JudgedRow<string>>(ROWS, importId).map(draftRowOf<PastSaleData>) };
}

/** The newest first. */
export function listSalesImports(db: Db, tenantId: string): SalesImport[] {
  return db.all<StoredDraft<SalesImport>>(LATEST, tenantId, DRAFTS_LISTED).map(draftFromRow<SalesImport>);
}

export function postedWithFile(db: Db, tenantId: string, sha256: string): string | null {
  return db.get<{ importId: string }>(POSTED_WITH_FILE, tenantId, sha256)?.importId ?? null;
}
