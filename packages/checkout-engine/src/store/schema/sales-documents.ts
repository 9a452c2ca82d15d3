/*
 * Describes issued documents, the sales they cover, their number counters and the settings of each
 * tenant. A document keeps buyer, lines, VAT and payments as JSON in its own row, so it can be
 * shown again without reading the sales. `sales_document_sale` holds the link to sales as rows,
 * which lets an index find the documents of a given sale.
 */
import { table } from './table.ts';

/**
 * The unique index counts numbers per register and kind, the same pair that keys
 * `sales_document_counter`: one register can hold number '7' in two kinds, but not twice in one.
 * `demo_watermark` comes at 79 as NOT NULL and so needs its default, since SQLite must give the
 * existing rows a value. `fiscal_json` is nullable instead, and older documents keep NULL there.
 */
export const tables = [
  // Invoices, quotes and delivery notes as they were issued. Later only their state changes.
  table(
    'sales_document',
    {
      64: [
        'document_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'number TEXT NOT NULL',
        'status TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'issued_at TEXT NOT NULL',
        'issued_by_staff_id TEXT NOT NULL',
        'customer_id TEXT',
        'buyer_json TEXT NOT NULL',
        'lines_json TEXT NOT NULL',
        'vat_json TEXT NOT NULL',
        'subtotal TEXT NOT NULL',
        'tax_total TEXT NOT NULL',
        'total TEXT NOT NULL',
        "sales_json TEXT NOT NULL DEFAULT '[]'",
        "payments_json TEXT NOT NULL DEFAULT '[]'",
        'basket_json TEXT',
        'valid_until TEXT',
        'show_prices INTEGER NOT NULL DEFAULT 1',
        'note TEXT',
        'converted_draft_id TEXT',
        'converted_at TEXT',
        'voided_at TEXT',
        'voided_by_staff_id TEXT',
        'void_reason TEXT',
      ],
      79: ['demo_watermark INTEGER NOT NULL DEFAULT 0'],
      80: ['fiscal_json TEXT'],
    },
    {
      indexes: {
        64: [
          'UNIQUE idx_sales_document_number ON sales_document (register_id, kind, number)',
          'idx_sales_document_list ON sales_document (tenant_id, kind, issued_at)',
        ],
      },
    },
  ),
  // Which sales a document covers.
  table(
    'sales_document_sale',
    {
      64: [
        'document_id TEXT NOT NULL',
        'sale_id TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'PRIMARY KEY (document_id, sale_id)',
      ],
    },
    { indexes: { 64: ['idx_sales_document_sale ON sales_document_sale (sale_id, kind)'] } },
  ),
  // The last number of each kind of document per register, without gaps.
  table('sales_document_counter', {
    64: [
      'register_id TEXT NOT NULL',
      'kind TEXT NOT NULL',
      'last_number INTEGER NOT NULL',
      'PRIMARY KEY (register_id, kind)',
    ],
  }),
  // Prefixes, validity and legal mentions. A missing key means its default.
  table('sales_document_setting', {
    64: [
      'tenant_id TEXT PRIMARY KEY',
      'settings_json TEXT NOT NULL',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT',
    ],
  }),
];
