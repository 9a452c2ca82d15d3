import { newId } from '@kavru/domain/ids-and-hashes';
import { isCalendarDate } from '@kavru/domain/time/local-time';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { businessDateNow } from '../locale/settings.ts';
import { atOnce } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { readMappedFile } from './column-mapping.ts';
import { customerRules } from './customer-rows.ts';
import {
  actionOf,
  check,
  countRows,
  importer,
  NEW_DRAFT_COLUMNS,
  NEW_DRAFT_VALUES,
  newDraftValues,
  type PreviewFile,
  type Reconciliation,
  reconciled,
} from './drafts.ts';
import { CutoffInFutureError, MigrationBatchClosedError } from './errors.ts';
import { MIGRATION_FIELDS, type MigrationKind } from './import-fields.ts';
import {
  getDataMigration,
  type KindTotals,
  loadBatch,
  type MigrationData,
  type MigrationView,
} from './migration-records.ts';
import type { MigrationRules, Posting } from './migration-rules.ts';
import { stockRules } from './stock-rows.ts';
import { supplierRules } from './supplier-rows.ts';

// Customers, suppliers and stock as they stood in the merchant's earlier books. What is posted is never undone.

/** A batch's rows and totals were written by the rules of its own kind, and go back to no others. */
const RULES = { customers: customerRules, suppliers: supplierRules, stock: stockRules } as Record<
  MigrationKind,
  MigrationRules<string, MigrationData, KindTotals>
>;

export interface PreviewMigration extends PreviewFile {
  kind: MigrationKind;
  cutoffDate: string;
  /** The customers agreed to be called; without it their phones are left out. */
  phonesConsented: boolean;
}

export interface BatchRequest extends StaffRequest {
  batchId: string;
}

const INSERT_BATCH = `INSERT INTO migration_batch (batch_id, kind, cutoff_date, ${NEW_DRAFT_COLUMNS})
  VALUES (@batchId, @kind, @cutoffDate, ${NEW_DRAFT_VALUES})`;
const INSERT_ROW =
  'INSERT INTO migration_row (batch_id, row_number, data_json, action, error) VALUES (?, ?, ?, ?, ?)';

/** A dry run: every row is judged and kept in a new draft, and nothing is booked. */
export function previewDataMigration(
  ctx: EngineContext,
  params: PreviewMigration,
): MigrationView & { headers: string[] } {
  const { db } = ctx;
  const { tenantId, kind, cutoffDate, phonesConsented } = params;
  const staffId = importer(ctx, params, "migrate a merchant's existing data");
  assertCutoff(db, tenantId, cutoffDate);
  if (!Object.hasOwn(RULES, kind)) throw new RangeError(`unknown migration kind ${kind}`);

  const { headers, mapping, records } = atOnce(readMappedFile<string>(MIGRATION_FIELDS[kind], params));
  const preview = { tenantId, phonesConsented, scale: moneyScaleIn(db, tenantId) };
  const { rows, totals } = RULES[kind].judge(db, preview, records);
  const counts = countRows(rows);
  const draft = newDraftValues(params, staffId, mapping, { ...counts, ...totals });
  const batch = { ...params, batchId: newId() };
  const { batchId } = batch;

  withTransaction(db, () => {
    db.run(INSERT_BATCH, { ...draft, batchId, kind, cutoffDate });
    for (const { rowNumber, data, error } of rows) {
      db.run(INSERT_ROW, batchId, rowNumber, JSON.stringify(data), actionOf(error), error);
    }
    audit(ctx, batch, staffId, 'migration.previewed', { kind, ...counts, sourceSha256: draft.sourceSha256 });
  });
  return { ...getDataMigration(db, tenantId, batchId), headers };
}

function assertCutoff(db: Db, tenantId: string, cutoffDate: string): void {
  if (!isCalendarDate(cutoffDate)) throw new RangeError('cutoffDate must be YYYY-MM-DD');
  const today = businessDateNow(db, tenantId);
  if (cutoffDate > today) throw new CutoffInFutureError(`cutoffDate ${cutoffDate} is after today, ${today}`);
}

const SET_POSTED = `UPDATE migration_batch
  SET status = 'posted', posted_by_staff_id = ?, posted_at = ?, reconciliation_json = ? WHERE batch_id = ?`;

/** Books every valid row or none. Posting again books nothing more. */
export function postDataMigration(
  ctx: EngineContext,
  params: BatchRequest & { outletId: string },
): MigrationView {
  const { db } = ctx;
  const { tenantId, deviceId, outletId, batchId } = params;
  const staffId = importer(ctx, params, 'post a data migration batch');
  const at = new Date().toISOString();

  return withTransaction(db, () => {
    const batch = getDataMigration(db, tenantId, batchId);
    if (batch.status === 'posted') return batch;
    if (batch.status === 'discarded') throw new MigrationBatchClosedError(`batch ${batchId} was discarded`);
    const { kind, cutoffDate, sourceSha256 } = batch;
    assertCutoff(db, tenantId, cutoffDate);
    const where = { tenantId, deviceId, outletId, scale: moneyScaleIn(db, tenantId) };
    const reconciliation = bookInTx(db, batch, {
      ...where,
      staffId,
      at,
      batchId,
      cutoffDate,
      marker: `(migration:${batchId})`,
    });
    db.run(SET_POSTED, staffId, at, JSON.stringify(reconciliation), batchId);
    audit(ctx, params, staffId, 'migration.posted', {
      kind,
      booked: batch.validCount,
      cutoffDate,
      sourceSha256,
    });
    return { ...batch, ...loadBatch(db, tenantId, batchId) };
  });
}

const SET_RESULT = 'UPDATE migration_row SET result_id = ? WHERE batch_id = ? AND row_number = ?';
const BOOKED_ROWS = 'SELECT count(result_id) AS count FROM migration_row WHERE batch_id = ?';

function bookInTx(db: Db, { kind, batchId, rows, totals }: MigrationView, posting: Posting): Reconciliation {
  const rules = RULES[kind];
  // Each analysis of a file leaves a draft. Posting two of them would double balances and stock for good.
  const alreadyThere = rules.alreadyThere(db, posting.tenantId);
  for (const { rowNumber, data } of rows.filter((row) => row.error === null)) {
    const conflict = alreadyThere(data);
    if (conflict) {
      throw new MigrationBatchClosedError(
        `row ${rowNumber} changed since the preview (${conflict}); analyse the file again`,
        'outdated',
      );
    }
    db.run(SET_RESULT, rules.bookInTx(db, posting, data), batchId, rowNumber);
  }
  return reconciled('migration', [
    check('lignes valides', totals.valid, db.get<{ count: number }>(BOOKED_ROWS, batchId)!.count),
    ...rules.reconcile(db, posting, totals),
  ]);
}

const SET_DISCARDED = "UPDATE migration_batch SET status = 'discarded' WHERE batch_id = ?";

export function discardDataMigration(ctx: EngineContext, params: BatchRequest): void {
  const { tenantId, batchId } = params;
  const staffId = importer(ctx, params, 'discard a data migration batch');
  withTransaction(ctx.db, () => {
    const { status, kind } = loadBatch(ctx.db, tenantId, batchId);
    if (status === 'discarded') return;
    if (status === 'posted') {
      throw new MigrationBatchClosedError(
        `batch ${batchId} is posted; a posted migration is never undone (post a correction instead)`,
      );
    }
    ctx.db.run(SET_DISCARDED, batchId);
    audit(ctx, params, staffId, 'migration.discarded', { kind });
  });
}

function audit(
  ctx: EngineContext,
  batch: BatchRequest,
  staffId: string,
  action: string,
  detail: object,
): void {
  const { tenantId, deviceId, batchId } = batch;
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action,
    subjectType: 'migration_batch',
    subjectId: batchId,
    detail,
  });
}
