import { table } from './table.ts';

export const tables = [
  // A supplier of the tenant.
  table(
    'supplier',
    {
      17: [
        'supplier_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'display_name TEXT NOT NULL',
        'phone TEXT',
        'active INTEGER NOT NULL DEFAULT 1',
        'created_at TEXT NOT NULL',
      ],
      32: ['opening_balance TEXT', 'opening_balance_date TEXT'],
    },
    {
      indexes: { 17: ['idx_supplier_tenant ON supplier (tenant_id)'] },
    },
  ),

  // The last number given to each kind of document. It is drawn inside the transaction of its document, so
  // there are no gaps.
  table('purchasing_counter', {
    29: [
      'tenant_id TEXT NOT NULL',
      "kind TEXT NOT NULL CHECK (kind IN ('purchase_order', 'receipt', 'invoice', 'payment', 'return'))",
      'last_number INTEGER NOT NULL',
      'PRIMARY KEY (tenant_id, kind)',
    ],
  }),

  // An order to a supplier, written here or sent by the owner through the cloud. Its status only moves
  // forward.
  table('purchase_order', {
    29: [
      'po_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'supplier_id TEXT NOT NULL REFERENCES supplier(supplier_id)',
      'number TEXT NOT NULL',
      "status TEXT NOT NULL CHECK (status IN ('draft', 'sent', 'partially_received', 'received', 'closed', 'cancelled'))",
      'expected_date TEXT',
      'note TEXT',
      'created_by_staff_id TEXT NOT NULL',
      'created_at TEXT NOT NULL',
      'sent_at TEXT',
      'closed_at TEXT',
      'close_reason TEXT',
      'UNIQUE (tenant_id, number)',
    ],
    34: ['central_po_id TEXT', 'central_number TEXT', 'central_created_by TEXT'],
  }),

  // What was ordered; never changed.
  table(
    'purchase_order_line',
    {
      29: [
        'po_line_id TEXT PRIMARY KEY',
        'po_id TEXT NOT NULL REFERENCES purchase_order(po_id)',
        'line_no INTEGER NOT NULL',
        'product_id TEXT NOT NULL',
        'quantity_ordered TEXT NOT NULL',
        'unit_cost_expected TEXT',
      ],
    },
    {
      indexes: { 29: ['idx_po_line_po ON purchase_order_line (po_id)'] },
    },
  ),

  // One delivery taken in, with or without an order.
  table('supplier_receipt', {
    29: [
      'receipt_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'supplier_id TEXT NOT NULL REFERENCES supplier(supplier_id)',
      'po_id TEXT REFERENCES purchase_order(po_id)',
      'number TEXT NOT NULL',
      'total TEXT NOT NULL',
      'note TEXT',
      'received_by_staff_id TEXT NOT NULL',
      'received_at TEXT NOT NULL',
      'UNIQUE (tenant_id, number)',
    ],
  }),

  // What a delivery brought; each line points to the stock movement it made.
  table(
    'supplier_receipt_line',
    {
      29: [
        'receipt_line_id TEXT PRIMARY KEY',
        'receipt_id TEXT NOT NULL REFERENCES supplier_receipt(receipt_id)',
        'po_line_id TEXT REFERENCES purchase_order_line(po_line_id)',
        'product_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'unit_cost TEXT NOT NULL',
        'line_total TEXT NOT NULL',
        'over_reason TEXT',
        'stock_movement_id TEXT NOT NULL',
      ],
      71: ['serials_json TEXT'],
    },
    {
      indexes: { 29: ['idx_receipt_line_po_line ON supplier_receipt_line (po_line_id)'] },
    },
  ),

  // A supplier's invoice, compared with the deliveries it covers when it is recorded.
  table('supplier_invoice', {
    29: [
      'invoice_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'supplier_id TEXT NOT NULL REFERENCES supplier(supplier_id)',
      'number TEXT NOT NULL',
      'supplier_reference TEXT NOT NULL',
      'invoice_date TEXT NOT NULL',
      'due_date TEXT',
      'total_excl_tax TEXT NOT NULL',
      'tax_total TEXT NOT NULL',
      'total TEXT NOT NULL',
      'received_total TEXT NOT NULL',
      'variance TEXT NOT NULL',
      "match_status TEXT NOT NULL CHECK (match_status IN ('matched', 'variance', 'unmatched'))",
      'note TEXT',
      'created_by_staff_id TEXT NOT NULL',
      'created_at TEXT NOT NULL',
      'UNIQUE (tenant_id, number)',
      'UNIQUE (tenant_id, supplier_id, supplier_reference)',
    ],
  }),

  // The deliveries an invoice covers; a delivery is invoiced once.
  table('supplier_invoice_receipt', {
    29: [
      'invoice_id TEXT NOT NULL REFERENCES supplier_invoice(invoice_id)',
      'receipt_id TEXT NOT NULL UNIQUE REFERENCES supplier_receipt(receipt_id)',
      'PRIMARY KEY (invoice_id, receipt_id)',
    ],
  }),

  // Money paid to a supplier, or given back by one.
  table('supplier_payment', {
    29: [
      'payment_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'supplier_id TEXT NOT NULL REFERENCES supplier(supplier_id)',
      'number TEXT NOT NULL',
      "direction TEXT NOT NULL CHECK (direction IN ('payment', 'refund'))",
      'amount TEXT NOT NULL',
      "method TEXT NOT NULL CHECK (method IN ('cash', 'bank_transfer', 'cheque', 'other'))",
      'reference TEXT',
      'cash_movement_id TEXT',
      'note TEXT',
      'paid_by_staff_id TEXT NOT NULL',
      'paid_at TEXT NOT NULL',
      'UNIQUE (tenant_id, number)',
    ],
  }),

  // How a payment is spread over invoices.
  table('supplier_payment_allocation', {
    29: [
      'payment_id TEXT NOT NULL REFERENCES supplier_payment(payment_id)',
      'invoice_id TEXT NOT NULL REFERENCES supplier_invoice(invoice_id)',
      'amount TEXT NOT NULL',
      'PRIMARY KEY (payment_id, invoice_id)',
    ],
  }),

  // Goods sent back to a supplier.
  table('supplier_return', {
    29: [
      'return_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'supplier_id TEXT NOT NULL REFERENCES supplier(supplier_id)',
      'receipt_id TEXT REFERENCES supplier_receipt(receipt_id)',
      'number TEXT NOT NULL',
      'total TEXT NOT NULL',
      'reason TEXT NOT NULL',
      'created_by_staff_id TEXT NOT NULL',
      'created_at TEXT NOT NULL',
      'UNIQUE (tenant_id, number)',
    ],
  }),

  // What was sent back; each line points to the stock movement it made.
  table('supplier_return_line', {
    29: [
      'return_line_id TEXT PRIMARY KEY',
      'return_id TEXT NOT NULL REFERENCES supplier_return(return_id)',
      'product_id TEXT NOT NULL',
      'quantity TEXT NOT NULL',
      'unit_cost TEXT NOT NULL',
      'line_total TEXT NOT NULL',
      'stock_movement_id TEXT NOT NULL',
    ],
    71: ['serials_json TEXT'],
  }),

  // How far the owner's central orders have been read, and which list of suppliers the cloud already has.
  table(
    'central_purchase_state',
    {
      34: [
        'id INTEGER PRIMARY KEY CHECK (id = 1)',
        'inbound_cursor INTEGER NOT NULL DEFAULT 0',
        'suppliers_hash TEXT',
      ],
    },
    {
      dataSteps: { 34: 'INSERT OR IGNORE INTO central_purchase_state (id) VALUES (1)' },
    },
  ),
];
