/*
 * Lays out the SQLite tables for two ways of bringing in old data, each built from a header row
 * for the file and one row per line. The header holds the status, the column mapping, the totals
 * and the row counts, and the line rows point back to it by its id together with their row number.
 * Past sales have a third table, whose lines hold the dated amounts and name both their import and
 * the row they came from. Header rows have to exist before their lines wherever foreign keys are
 * enforced.
 */
import { table } from './table.ts';

/**
 * The unique index on `sales_import` covers posted rows only. One file may therefore have several
 * drafts or discarded attempts, but a second row with the same tenant and `source_sha256` cannot
 * become 'posted'. Once the first is set to 'deleted' it leaves the index, and the same file can
 * be posted again. In `imported_sale_line`, row 12 of one import can give one sale line at most,
 * while row 12 of another import is free. A null `payment_method` passes its CHECK, because SQLite
 * refuses a row only when the condition is false; an unlisted word is refused.
 */
export const tables = [
  // A file of customers, suppliers or opening stock from the merchant's earlier books: previewed first, then
  // posted or discarded.
  table(
    'migration_batch',
    {
      32: [
        'batch_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('customers', 'suppliers', 'stock'))",
        "status TEXT NOT NULL CHECK (status IN ('draft', 'posted', 'discarded'))",
        'cutoff_date TEXT NOT NULL',
        'source_name TEXT NOT NULL',
        'source_sha256 TEXT NOT NULL',
        'source_path TEXT',
        'mapping_json TEXT NOT NULL',
        'totals_json TEXT NOT NULL',
        'row_count INTEGER NOT NULL',
        'valid_count INTEGER NOT NULL',
        'error_count INTEGER NOT NULL',
        'created_by_staff_id TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'posted_by_staff_id TEXT',
        'posted_at TEXT',
        'reconciliation_json TEXT',
      ],
    },
    {
      indexes: { 32: ['idx_migration_batch_tenant ON migration_batch (tenant_id, created_at)'] },
    },
  ),

  // One line of such a file as it was understood.
  table('migration_row', {
    32: [
      'batch_id TEXT NOT NULL REFERENCES migration_batch(batch_id)',
      'row_number INTEGER NOT NULL',
      'data_json TEXT NOT NULL',
      "action TEXT NOT NULL CHECK (action IN ('create', 'update', 'skip'))",
      'error TEXT',
      'result_id TEXT',
      'PRIMARY KEY (batch_id, row_number)',
    ],
  }),

  // A file of past sales from the merchant's previous till. A file stands at most once.
  table(
    'sales_import',
    {
      68: [
        'import_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('draft', 'posted', 'discarded', 'deleted'))",
        'source_name TEXT NOT NULL',
        'source_sha256 TEXT NOT NULL',
        'source_path TEXT',
        'mapping_json TEXT NOT NULL',
        'totals_json TEXT NOT NULL',
        'row_count INTEGER NOT NULL',
        'valid_count INTEGER NOT NULL',
        'error_count INTEGER NOT NULL',
        'created_by_staff_id TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'posted_by_staff_id TEXT',
        'posted_at TEXT',
        'reconciliation_json TEXT',
        'deleted_by_staff_id TEXT',
        'deleted_at TEXT',
      ],
    },
    {
      indexes: {
        68: [
          'idx_sales_import_tenant ON sales_import (tenant_id, created_at)',
          "UNIQUE idx_sales_import_posted_file ON sales_import (tenant_id, source_sha256) WHERE status = 'posted'",
        ],
      },
    },
  ),

  // One line of such a file as it was understood.
  table('sales_import_row', {
    68: [
      'import_id TEXT NOT NULL REFERENCES sales_import(import_id)',
      'row_number INTEGER NOT NULL',
      'data_json TEXT NOT NULL',
      'error TEXT',
      'PRIMARY KEY (import_id, row_number)',
    ],
  }),

  // A past sale kept for reports only: it moves no stock, no cash and no credit.
  table(
    'imported_sale_line',
    {
      68: [
        'line_id TEXT PRIMARY KEY',
        'import_id TEXT NOT NULL REFERENCES sales_import(import_id)',
        'tenant_id TEXT NOT NULL',
        'row_number INTEGER NOT NULL',
        'sale_date TEXT NOT NULL',
        'reference TEXT',
        'product_id TEXT',
        'sku TEXT',
        'product_label TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'unit_price TEXT NOT NULL',
        'tax_rate_percent TEXT NOT NULL',
        'line_subtotal TEXT NOT NULL',
        'tax_amount TEXT NOT NULL',
        'line_total TEXT NOT NULL',
        "payment_method TEXT CHECK (payment_method IN ('cash', 'card', 'cheque', 'transfer', 'credit', 'other'))",
        'payment_label TEXT',
        'customer_label TEXT',
        'UNIQUE (import_id, row_number)',
      ],
    },
    {
      indexes: { 68: ['idx_imported_sale_line_date ON imported_sale_line (tenant_id, sale_date)'] },
    },
  ),
];
