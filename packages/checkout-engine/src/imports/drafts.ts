import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { cutText, permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import type { ColumnMapping } from './column-mapping.ts';

// What all imports share: a file is previewed into a draft of judged rows, and posting proves what it booked.

export const SOURCE_NAME_MAX = 200;
export const NAME_MAX = 200;
const DRAFTS_LISTED = 100;

export interface PreviewFile extends StaffRequest {
  csvText: string;
  sourceName: string;
  /** Where a copy of the text is kept. */
  sourcePath: string | null;
  mapping?: ColumnMapping | undefined;
}

export interface JudgedRow<Data> {
  rowNumber: number;
  /** In French, for the owner; null when the row will be booked. */
  error: string | null;
  /** The page shows its keys as columns, in their order. */
  data: Data;
}

export interface DraftRow<Data> extends JudgedRow<Data> {
  action: 'create' | 'skip';
}

export interface RowCounts {
  rows: number;
  valid: number;
  errors: number;
}

export interface Draft<Totals> {
  batchId: string;
  sourceName: string;
  sourceSha256: string;
  sourcePath: string | null;
  mapping: ColumnMapping;
  totals: Totals;
  rowCount: number;
  validCount: number;
  errorCount: number;
  createdAt: string;
  postedAt: string | null;
  reconciliation: Reconciliation | null;
}

/** Gives the staff member who may bring earlier data in. */
export function importer(ctx: EngineContext, request: StaffRequest, action: string): string {
  return permittedAuthor(ctx, request, 'data.migration', action).staffId;
}

export function countRows(rows: readonly JudgedRow<unknown>[]): RowCounts {
  const valid = rows.filter((row) => row.error === null).length;
  return { rows: rows.length, valid, errors: rows.length - valid };
}

export function validData<Data>(rows: readonly JudgedRow<Data>[]): Data[] {
  return rows.filter((row) => row.error === null).map((row) => row.data);
}

// Both kinds of draft are stored in the same columns.

export const NEW_DRAFT_COLUMNS = `tenant_id, device_id, status, source_name, source_sha256, source_path, mapping_json,
  totals_json, row_count, valid_count, error_count, created_by_staff_id, created_at`;

export const NEW_DRAFT_VALUES = `@tenantId, @deviceId, 'draft', @sourceName, @sourceSha256, @sourcePath, @mapping,
  @totals, @rows, @valid, @errors, @staffId, @createdAt`;

export function newDraftValues(
  file: PreviewFile,
  staffId: string,
  mapping: ColumnMapping,
  totals: RowCounts,
) {
  return {
    tenantId: file.tenantId,
    deviceId: file.deviceId,
    sourceName: cutText(file.sourceName, SOURCE_NAME_MAX),
    sourceSha256: sha256Hex(file.csvText),
    sourcePath: file.sourcePath,
    mapping: JSON.stringify(mapping),
    totals: JSON.stringify(totals),
    rows: totals.rows,
    valid: totals.valid,
    errors: totals.errors,
    staffId,
    createdAt: new Date().toISOString(),
  };
}

export const DRAFT_COLUMNS = `status, source_name AS sourceName, source_sha256 AS sourceSha256,
  source_path AS sourcePath, mapping_json AS mapping, totals_json AS totals, row_count AS rowCount,
  valid_count AS validCount, error_count AS errorCount, created_at AS createdAt, posted_at AS postedAt,
  reconciliation_json AS reconciliation`;

type StoredDraft<View> = Omit<View, 'mapping' | 'totals' | 'reconciliation'> & {
  mapping: string;
  totals: string;
  reconciliation: string | null;
};

interface DraftTable {
  /** Selects the drafts of one tenant. */
  drafts: string;
  idColumn: string;
  rowTable: string;
  notFound: (id: string) => Error;
}

/** The ways to read one kind of draft: alone, with its rows, or the newest ones. */
export function draftReaders<View extends Draft<unknown>, Data>(table: DraftTable) {
  const one = `${table.drafts} AND ${table.idColumn} = ?`;
  const newest = `${table.drafts} ORDER BY created_at DESC, rowid DESC LIMIT ?`;
  const rows = `SELECT row_number AS rowNumber, error, data_json AS data
    FROM ${table.rowTable} WHERE ${table.idColumn} = ? ORDER BY row_number`;

  function load(db: Db, tenantId: string, id: string): View {
    const row = db.get<StoredDraft<View>>(one, tenantId, id);
    if (!row) throw table.notFound(id);
    return draftFromRow<View>(row);
  }

  return {
    load,
    withRows: (db: Db, tenantId: string, id: string): View & { rows: DraftRow<Data>[] } => ({
      ...load(db, tenantId, id),
      rows: db.all<JudgedRow<string>>(rows, id).map(draftRowOf<Data>),
    }),
    list: (db: Db, tenantId: string): View[] =>
      db.all<StoredDraft<View>>(newest, tenantId, DRAFTS_LISTED).map(draftFromRow<View>),
  };
}

function draftFromRow<View extends Draft<unknown>>(row: StoredDraft<View>): View {
  return {
    ...row,
    mapping: JSON.parse(row.mapping),
    totals: JSON.parse(row.totals),
    reconciliation: JSON.parse(row.reconciliation ?? 'null'),
  } as View;
}

function draftRowOf<Data>({ rowNumber, error, data }: JudgedRow<string>): DraftRow<Data> {
  return { rowNumber, action: actionOf(error), error, data: JSON.parse(data) as Data };
}

export function actionOf(error: string | null): DraftRow<unknown>['action'] {
  return error === null ? 'create' : 'skip';
}

// The proof

export interface Check {
  label: string;
  /** What the preview showed. */
  expected: string;
  /** What was read back from the books. */
  booked: string;
  ok: boolean;
}

export interface Reconciliation {
  ok: boolean;
  checks: Check[];
}

export function check(
  label: string,
  expected: { toString(): string },
  booked: { toString(): string },
): Check {
  const texts = { expected: expected.toString(), booked: booked.toString() };
  return { label, ...texts, ok: texts.expected === texts.booked };
}

/** A difference is a fault of the program: thrown inside the posting transaction, it takes everything back. */
export function reconciled(what: string, checks: Check[]): Reconciliation {
  const failed = checks.filter(({ ok }) => !ok);
  if (failed.length > 0) throw new Error(`${what} reconciliation failed: ${JSON.stringify(failed)}`);
  return { ok: true, checks };
}
