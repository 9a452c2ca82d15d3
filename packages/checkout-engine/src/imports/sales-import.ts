import { newId, newJournalId, sha256Hex } from '@kavru/domain/ids-and-hashes';
import { sumOfStored } from '../amounts.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { mapSliced, type Sliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { readMappedFile } from './column-mapping.ts';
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
import { SalesImportAlreadyImportedError, SalesImportClosedError } from './errors.ts';
import { SALES_IMPORT_FIELDS } from './import-fields.ts';
import { draftAmount } from './merchant-numbers.ts';
import { ticketKey } from './past-sale-cells.ts';
import {
  getSalesImport,
  loadSalesImport,
  postedWithFile,
  type SalesImportView,
} from './sales-import-records.ts';
import { firstSaleDate, importedTickets, judgePastSales, type PastSalesShop } from './sales-import-rows.ts';

// What the merchant's previous till sold, for the sales history alone: no stock, cash, credit or tax comes of it, and
// the cloud is not told.

export interface SalesImportRequest extends StaffRequest {
  importId: string;
}

const INSERT_IMPORT = `INSERT INTO sales_import (import_id, ${NEW_DRAFT_COLUMNS}) VALUES (@importId, ${NEW_DRAFT_VALUES})`;
const INSERT_ROW =
  'INSERT INTO sales_import_row (import_id, row_number, data_json, error) VALUES (?, ?, ?, ?)';

/**
 * A dry run: every row is judged and kept in a new draft. The till sells while the rows are judged, and waits only for
 * the draft to be written. What changes meanwhile is found when it is posted.
 */
export function* previewSalesImport(
  ctx: EngineContext,
  params: PreviewFile & PastSalesShop,
): Sliced<SalesImportView & { headers: string[] }> {
  const { db } = ctx;
  const { tenantId } = params;
  const staffId = importer(ctx, params, 'import past sales');
  const sourceSha256 = sha256Hex(params.csvText);
  assertFileNotPosted(db, tenantId, sourceSha256);

  const { headers, mapping, records } = yield* readMappedFile(
    SALES_IMPORT_FIELDS,
    params,
    ({ sku, productName }) => (sku || productName ? [] : ['productName' as const]),
  );
  const { rows, totals } = yield* judgePastSales(db, params, records);
  const texts = yield* mapSliced(rows, ({ data }) => JSON.stringify(data));
  const importId = newId();

  withTransaction(db, () => {
    db.run(INSERT_IMPORT, { ...newDraftValues(params, staffId, mapping, totals), importId });
    for (const [place, { rowNumber, error }] of rows.entries())
      db.run(INSERT_ROW, importId, rowNumber, texts[place]!, error);
    audit(ctx, { ...params, importId }, staffId, 'sales_import.previewed', {
      ...countRows(rows),
      sourceSha256,
    });
  });
  const draft = loadSalesImport(db, tenantId, importId);
  return {
    ...draft,
    headers,
    rows: yield* mapSliced(rows, (row) => ({ ...row, action: actionOf(row.error) })),
  };
}

function assertFileNotPosted(db: Db, tenantId: string, sha256: string): void {
  const standing = postedWithFile(db, tenantId, sha256);
  if (standing !== null) throw new SalesImportAlreadyImportedError(standing);
}

const SET_POSTED = `UPDATE sales_import
  SET status = 'posted', posted_by_staff_id = ?, posted_at = ?, reconciliation_json = ? WHERE import_id = ?`;

/** Takes every valid row in, or none. Posting again adds nothing. */
export function postSalesImport(ctx: EngineContext, params: SalesImportRequest): SalesImportView {
  const { db } = ctx;
  const { tenantId, importId } = params;
  const staffId = importer(ctx, params, 'post a sales import');
  const at = new Date().toISOString();

  return withTransaction(db, () => {
    const draft = getSalesImport(db, tenantId, importId);
    const { status, sourceSha256 } = draft;
    if (status === 'posted') return draft;
    if (status !== 'draft') throw new SalesImportClosedError(`sales import ${importId} is ${status}`);
    assertFileNotPosted(db, tenantId, sourceSha256);
    const { valid: lines, tickets, totalTtc, firstDate, lastDate } = draft.totals;
    const firstSale = firstSaleDate(db, tenantId);
    if (firstSale !== null && lastDate !== null && lastDate >= firstSale) {
      throw new SalesImportClosedError(
        `sales were posted from ${firstSale} since the preview; analyse the file again`,
        'outdated',
      );
    }

    assertTicketsStillNew(db, tenantId, draft);
    db.run(SET_POSTED, staffId, at, JSON.stringify(writeLinesInTx(db, tenantId, draft)), importId);
    audit(ctx, params, staffId, 'sales_import.posted', {
      lines,
      tickets,
      totalTtc,
      firstDate,
      lastDate,
      sourceSha256,
    });
    return { ...draft, ...loadSalesImport(db, tenantId, importId) };
  });
}

/** A file that was corrected and analysed again leaves two drafts with the same tickets. */
function assertTicketsStillNew(db: Db, tenantId: string, { rows }: SalesImportView): void {
  const imported = importedTickets(db, tenantId);
  for (const { rowNumber, error, data } of rows) {
    if (error === null && data.reference !== null && imported.has(ticketKey(data.saleDate, data.reference))) {
      throw new SalesImportClosedError(
        `the ticket of row ${rowNumber} was imported since the preview; analyse the file again`,
        'outdated',
      );
    }
  }
}

const INSERT_LINE = `INSERT INTO imported_sale_line (line_id, import_id, tenant_id, row_number, sale_date, reference,
    product_id, sku, product_label, quantity, unit_price, tax_rate_percent, line_subtotal, tax_amount, line_total,
    payment_method, payment_label, customer_label)
  VALUES (@lineId, @importId, @tenantId, @rowNumber, @saleDate, @reference, @productId, @sku, @productName, @quantity,
    @unitPrice, @vatRate, @lineSubtotal, @taxAmount, @lineTotal, @paymentMethod, @paymentLabel, @customer)`;
const WRITTEN_LINES =
  'SELECT line_total AS ttc, line_subtotal AS ht FROM imported_sale_line WHERE import_id = ?';

function writeLinesInTx(
  db: Db,
  tenantId: string,
  { batchId: importId, rows, totals }: SalesImportView,
): Reconciliation {
  for (const { rowNumber, error, data } of rows) {
    if (error === null)
      db.run(INSERT_LINE, { ...data, lineId: newJournalId(), importId, tenantId, rowNumber });
  }
  const scale = moneyScaleIn(db, tenantId);
  const lines = db.all<{ ttc: string; ht: string }>(WRITTEN_LINES, importId);
  return reconciled('sales import', [
    check('lignes valides', totals.valid, lines.length),
    check('total TTC', draftAmount(totals.totalTtc, scale), sumOfStored(lines, 'ttc', scale)),
    check('total HT', draftAmount(totals.totalHt, scale), sumOfStored(lines, 'ht', scale)),
  ]);
}

const SET_DISCARDED = "UPDATE sales_import SET status = 'discarded' WHERE import_id = ?";

export function discardSalesImport(ctx: EngineContext, params: SalesImportRequest): void {
  const { tenantId, importId } = params;
  const staffId = importer(ctx, params, 'discard a sales import');
  withTransaction(ctx.db, () => {
    const { status } = loadSalesImport(ctx.db, tenantId, importId);
    if (status === 'discarded') return;
    if (status !== 'draft') throw new SalesImportClosedError(`sales import ${importId} is ${status}`);
    ctx.db.run(SET_DISCARDED, importId);
    audit(ctx, params, staffId, 'sales_import.discarded');
  });
}

const DELETE_LINES = 'DELETE FROM imported_sale_line WHERE import_id = ?';
const SET_DELETED = `UPDATE sales_import SET status = 'deleted', deleted_by_staff_id = ?, deleted_at = ?
  WHERE import_id = ?`;

/** Takes the lines of a posted import out of the history again. Its file may then be imported anew. */
export function deleteSalesImport(ctx: EngineContext, params: SalesImportRequest): SalesImportView {
  const { db } = ctx;
  const { tenantId, importId } = params;
  const staffId = importer(ctx, params, 'delete a sales import');
  withTransaction(db, () => {
    const { status, totals, sourceSha256 } = loadSalesImport(db, tenantId, importId);
    if (status === 'deleted') return;
    if (status !== 'posted') {
      throw new SalesImportClosedError(
        `sales import ${importId} is ${status}; only a posted import is deleted (discard a draft)`,
      );
    }
    const { changes: lines } = db.run(DELETE_LINES, importId);
    db.run(SET_DELETED, staffId, new Date().toISOString(), importId);
    audit(ctx, params, staffId, 'sales_import.deleted', { lines, totalTtc: totals.totalTtc, sourceSha256 });
  });
  return getSalesImport(db, tenantId, importId);
}

function audit(
  ctx: EngineContext,
  request: SalesImportRequest,
  staffId: string,
  action: string,
  detail?: object,
): void {
  const { tenantId, deviceId, importId } = request;
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action,
    subjectType: 'sales_import',
    subjectId: importId,
    detail,
  });
}
