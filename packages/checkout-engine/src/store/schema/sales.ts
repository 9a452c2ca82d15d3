/*
 * Describes the tables behind selling: posted sales with their lines and payments, number
 * counters, baskets set aside and print jobs. `sale` is the parent; `sale_line`, `tender` and
 * `print_job` refer to it by `sale_id`, so with foreign keys enforced the sale row has to be in
 * place first. `sale_draft` stands apart and names the sale it became in `converted_sale_id`,
 * without a foreign key. Quantities and amounts are TEXT, which keeps decimals exactly as written,
 * while counts, points and flags are INTEGER. Features that came later add nullable columns, so
 * older sales read NULL there.
 */
import { table } from './table.ts';

/**
 * `UNIQUE (tenant_id, checkout_id)` stops one checkout from being posted twice for a tenant. A
 * CHECK passes on NULL, so a sale without a basket discount needs no `basket_discount_kind`. The
 * methods of `tender` grow by `newValues`: three at 17, then 'cheque' and 'bank_transfer' at 63,
 * 'loyalty' at 69 and 'mobile_money' at 77, which makes seven. Keep the written form of that
 * CHECK, because later versions search the stored SQL for it. The step at 27 sets 'MAD' only where
 * `currency` is NULL. The receipt index is unique per register and leaves out sales without a
 * number.
 */
export const tables = [
  // Posted sales are never edited or deleted. A `tenant_id` that ends in "#ref" marks a copy of another
  // till's sale, taken in to return it here: it never counts among this till's own.
  table(
    'sale',
    {
      17: [
        'sale_id TEXT PRIMARY KEY',
        'checkout_id TEXT NOT NULL',
        'tenant_id TEXT NOT NULL',
        'entity_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'device_epoch TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'posted_at TEXT NOT NULL',
        'calculation_version TEXT NOT NULL',
        'subtotal TEXT NOT NULL',
        'tax_total TEXT NOT NULL',
        'total TEXT NOT NULL',
        'cash_tendered TEXT NOT NULL',
        'change_given TEXT NOT NULL',
        'receivable_amount TEXT NOT NULL',
        'customer_id TEXT',
        'voided_by_sale_id TEXT',
        "basket_discount_kind TEXT CHECK (basket_discount_kind IN ('percent', 'amount'))",
        'basket_discount_value TEXT',
        'basket_discount_reason TEXT',
        'basket_discount_total TEXT',
        'UNIQUE (tenant_id, checkout_id)',
      ],
      20: ['receipt_number TEXT'],
      27: ['currency TEXT', 'utc_offset_minutes INTEGER'],
      31: [
        'promotion_basket_id TEXT',
        'promotion_basket_name TEXT',
        'promotion_basket_total TEXT',
        'loyalty_customer_id TEXT',
        'loyalty_points INTEGER',
      ],
      44: ['cafe_order_id TEXT', 'order_number INTEGER', 'order_mode TEXT', 'order_business_date TEXT'],
      53: ['order_ref TEXT', 'order_register_id TEXT'],
      61: ['table_id TEXT', 'table_label TEXT', 'covers INTEGER', 'server_staff_id TEXT'],
      70: ['price_group_id TEXT', 'price_group_name TEXT', 'price_customer_id TEXT'],
      80: ['fiscal_json TEXT'],
    },
    {
      indexes: {
        17: ['idx_sale_business_date ON sale (tenant_id, business_date)'],
        20: [
          'UNIQUE idx_sale_receipt_number ON sale (register_id, receipt_number) WHERE receipt_number IS NOT NULL',
        ],
        32: [
          'idx_sale_tenant_posted ON sale (tenant_id, posted_at)',
          'idx_sale_tenant_receipt ON sale (tenant_id, receipt_number)',
          'idx_sale_tenant_day_posted ON sale (tenant_id, business_date, posted_at)',
          'idx_sale_customer ON sale (tenant_id, customer_id) WHERE customer_id IS NOT NULL',
        ],
      },
      dataSteps: { 27: "UPDATE sale SET currency = 'MAD' WHERE currency IS NULL" },
    },
  ),
  // The lines of a sale with the prices and taxes as they were applied.
  table(
    'sale_line',
    {
      17: [
        'line_id TEXT PRIMARY KEY',
        'sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
        'product_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'unit_price TEXT NOT NULL',
        'line_subtotal TEXT NOT NULL',
        'tax_category_id TEXT NOT NULL',
        'tax_rate_percent TEXT NOT NULL',
        'tax_amount TEXT NOT NULL',
        'line_total TEXT NOT NULL',
        'override_reason TEXT',
        'sold_cartons TEXT',
        'sold_units TEXT',
        'discount_amount TEXT',
        'discount_reason TEXT',
        'basket_discount_share TEXT',
      ],
      24: ['label_price TEXT'],
      31: [
        'promotion_id TEXT',
        'promotion_name TEXT',
        'promotion_discount TEXT',
        'promotion_basket_share TEXT',
      ],
      44: [
        'cafe_line_id TEXT',
        'name_fr TEXT',
        'name_ar TEXT',
        'base_unit_price TEXT',
        'modifiers_json TEXT',
        'kitchen_note TEXT',
        'combo_json TEXT',
        'combo_share TEXT',
      ],
      70: ['list_unit_price TEXT', "group_price_kind TEXT CHECK (group_price_kind IN ('list', 'percent'))"],
    },
    {
      indexes: {
        32: ['idx_sale_line_sale ON sale_line (sale_id)'],
        44: ['idx_sale_line_cafe_line ON sale_line (sale_id, cafe_line_id) WHERE cafe_line_id IS NOT NULL'],
      },
    },
  ),
  // One row per payment part of a posted sale.
  table(
    'tender',
    {
      17: [
        'tender_id TEXT PRIMARY KEY',
        'sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
        "method TEXT NOT NULL CHECK (method IN ('cash', 'external_terminal', 'credit'))",
        'amount TEXT NOT NULL',
        'reference TEXT',
      ],
      63: ['bank_name TEXT', 'due_date TEXT'],
      69: ['points INTEGER', 'customer_id TEXT'],
      77: ['provider TEXT'],
    },
    {
      indexes: { 32: ['idx_tender_sale ON tender (sale_id)'] },
      newValues: {
        63: { method: ['cheque', 'bank_transfer'] },
        69: { method: ['loyalty'] },
        77: { method: ['mobile_money'] },
      },
    },
  ),
  // The last receipt and credit-note number of each register, raised inside the posting transaction: no gaps.
  table('document_counter', {
    20: [
      'register_id TEXT NOT NULL',
      "kind TEXT NOT NULL CHECK (kind IN ('sale', 'credit_note'))",
      'last_number INTEGER NOT NULL',
      'PRIMARY KEY (register_id, kind)',
    ],
  }),
  // Baskets kept aside for later.
  table(
    'sale_draft',
    {
      23: [
        'draft_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'label TEXT',
        'customer_id TEXT',
        'lines_json TEXT NOT NULL',
        'basket_discount_json TEXT',
        'line_count INTEGER NOT NULL',
        'total_snapshot TEXT',
        "status TEXT NOT NULL CHECK (status IN ('parked', 'open', 'converted', 'cancelled'))",
        'created_by_staff_id TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'updated_at TEXT NOT NULL',
        'resolved_by_staff_id TEXT',
        'resolved_at TEXT',
        'converted_sale_id TEXT',
        'cancel_reason TEXT',
      ],
      81: ['order_mode TEXT'],
      82: ['table_id TEXT', 'covers INTEGER'],
    },
    { indexes: { 23: ['idx_sale_draft_status ON sale_draft (tenant_id, status)'] } },
  ),
  // Written with each sale and read by nobody; printing goes through `print_queue`.
  table('print_job', {
    17: [
      'print_job_id TEXT PRIMARY KEY',
      'sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
      'document_kind TEXT NOT NULL',
      "status TEXT NOT NULL CHECK (status IN ('queued', 'printed', 'failed')) DEFAULT 'queued'",
      'is_duplicate INTEGER NOT NULL DEFAULT 0',
      'created_at TEXT NOT NULL',
      'printed_at TEXT',
    ],
  }),
];
