import { table } from './table.ts';

export const tables = [
  // A CSV file of products: checked as a draft first, then posted once and for good.
  table(
    'product_import_batch',
    {
      17: [
        'batch_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('draft', 'posted'))",
        'row_count INTEGER NOT NULL',
        'valid_count INTEGER NOT NULL',
        'error_count INTEGER NOT NULL',
        'created_at TEXT NOT NULL',
        'posted_at TEXT',
      ],
    },
    { indexes: { 17: ['idx_product_import_batch_tenant ON product_import_batch (tenant_id)'] } },
  ),
  // The lines of the file as they were checked. Posting uses the ids that were fixed then.
  table(
    'product_import_row',
    {
      17: [
        'row_id TEXT PRIMARY KEY',
        'batch_id TEXT NOT NULL REFERENCES product_import_batch(batch_id)',
        'row_number INTEGER NOT NULL',
        'sku TEXT',
        'name_fr TEXT',
        'name_ar TEXT',
        'unit TEXT',
        'unit_price TEXT',
        'tax_category_id TEXT',
        'carton_size INTEGER',
        'reorder_threshold TEXT',
        'barcode TEXT',
        'active INTEGER',
        'product_id TEXT',
        'error TEXT',
      ],
      24: ['category_name TEXT', 'extra_barcodes TEXT', 'scale_code TEXT'],
      65: ['brand TEXT', 'unit_label TEXT'],
    },
    { indexes: { 17: ['idx_product_import_row_batch ON product_import_row (batch_id)'] } },
  ),
];
