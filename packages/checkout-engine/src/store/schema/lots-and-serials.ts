import { table } from './table.ts';

export const tables = [
  // One lot number of a product at an outlet. Its quantity is the sum of the movements that carry its id.
  table('stock_lot', {
    30: [
      'lot_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'outlet_id TEXT NOT NULL',
      'product_id TEXT NOT NULL',
      'lot_number TEXT NOT NULL',
      'expiry_date TEXT',
      'received_at TEXT NOT NULL',
      'recalled_at TEXT',
      'recall_reason TEXT',
      'recalled_by_staff_id TEXT',
      'UNIQUE (tenant_id, outlet_id, product_id, lot_number)',
    ],
  }),

  // What a sale line drew from each lot, in the order of the allocation; returns give back from the last
  // one.
  table(
    'sale_line_lot',
    {
      30: [
        'line_id TEXT NOT NULL',
        'lot_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'seq INTEGER NOT NULL',
        'PRIMARY KEY (line_id, lot_id)',
      ],
    },
    {
      indexes: { 30: ['idx_sale_line_lot_lot ON sale_line_lot (lot_id)'] },
    },
  ),

  // What a return line put back into each lot.
  table('return_line_lot', {
    30: [
      'return_line_id TEXT NOT NULL',
      'original_line_id TEXT NOT NULL',
      'lot_id TEXT NOT NULL',
      'quantity TEXT NOT NULL',
      'PRIMARY KEY (return_line_id, lot_id)',
    ],
  }),

  // One unit followed by its serial number or IMEI, and where it is now. A unit that left can come back into
  // its row.
  table(
    'product_serial',
    {
      71: [
        'serial_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'serial TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('in_stock', 'sold', 'in_transit', 'gone'))",
        'outlet_id TEXT NOT NULL',
        'sale_id TEXT',
        'sale_line_id TEXT',
        'warranty_ends_on TEXT',
        'created_at TEXT NOT NULL',
        'updated_at TEXT NOT NULL',
        'UNIQUE (tenant_id, product_id, serial)',
      ],
    },
    {
      indexes: {
        71: [
          'idx_product_serial_lookup ON product_serial (tenant_id, serial)',
          'idx_product_serial_stock ON product_serial (tenant_id, outlet_id, product_id, status)',
        ],
      },
    },
  ),

  // The history of every unit, written together with each change of `product_serial` and never changed.
  table(
    'serial_event',
    {
      71: [
        'event_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'serial_id TEXT NOT NULL REFERENCES product_serial(serial_id)',
        'product_id TEXT NOT NULL',
        'serial TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('received', 'sold', 'returned', 'transfer_out', 'transfer_in', 'count_added', 'count_removed', 'written_off', 'supplier_return'))",
        'outlet_id TEXT NOT NULL',
        'staff_id TEXT',
        'occurred_at TEXT NOT NULL',
        'business_date TEXT',
        'document_id TEXT',
        'document_number TEXT',
        'supplier_id TEXT',
        'supplier_name TEXT',
        'sale_id TEXT',
        'sale_line_id TEXT',
        'return_id TEXT',
        'customer_id TEXT',
        'warranty_ends_on TEXT',
        'note TEXT',
      ],
    },
    {
      indexes: { 71: ['idx_serial_event_serial ON serial_event (serial_id, occurred_at)'] },
    },
  ),

  // The units a sale line sold, with the end of their warranty as it stood at the sale.
  table(
    'sale_line_serial',
    {
      71: [
        'line_id TEXT NOT NULL',
        'serial_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'serial TEXT NOT NULL',
        'warranty_ends_on TEXT',
        'seq INTEGER NOT NULL',
        'PRIMARY KEY (line_id, serial_id)',
      ],
    },
    {
      indexes: { 71: ['idx_sale_line_serial_serial ON sale_line_serial (serial_id)'] },
    },
  ),

  // The units a return line took back.
  table(
    'return_line_serial',
    {
      71: [
        'return_line_id TEXT NOT NULL',
        'original_line_id TEXT NOT NULL',
        'serial_id TEXT NOT NULL',
        'serial TEXT NOT NULL',
        'PRIMARY KEY (return_line_id, serial_id)',
      ],
    },
    {
      indexes: { 71: ['idx_return_line_serial_original ON return_line_serial (original_line_id)'] },
    },
  ),
];
