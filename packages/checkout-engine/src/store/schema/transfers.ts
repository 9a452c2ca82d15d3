/*
 * Lays out the tables for goods moving between outlets as a history: the columns stand under the
 * schema version that created a table or added to it, and indexes and data steps hang on the same
 * version numbers. A transfer has lines and, from version 37, receipts whose own lines say what
 * each part brought. A request has separate lines and is tied to transfers by plain id columns
 * without a foreign key. Counters and feed cursors are kept in one row per tenant. A file that has
 * passed a version does not run it again, so a change needs a new version, not an edit to an old
 * list.
 */
import { remade, table } from './table.ts';

/**
 * Shared by both definitions of stock_transfer_request, at versions 40 and 42, so that the rebuilt
 * table keeps these columns word for word. The rebuild is needed because SQLite cannot alter the
 * CHECK of an existing table, and 42 admits the status 'rejected'. A column added here would enter
 * both definitions, yet a file already past 42 would go without it; later ones stand under their
 * own version, as the claim columns of 43 do. The columns of the answer may be null, since a
 * pending request has none yet.
 */
const requestAndAnswer = [
  'requester_outlet_id TEXT NOT NULL',
  'requester_register_id TEXT NOT NULL',
  'requester_device_id TEXT NOT NULL',
  'source_outlet_id TEXT NOT NULL',
  'note TEXT',
  'requested_at TEXT NOT NULL',
  'requested_by_staff_id TEXT',
  'draft_transfer_id TEXT',
  'fulfilled_transfer_id TEXT',
  'fulfilled_transfer_number TEXT',
  'fulfilled_at TEXT',
  'declined_at TEXT',
  'declined_by_staff_id TEXT',
  'decline_reason TEXT',
  'cancelled_at TEXT',
  'cancel_reason TEXT',
];

/**
 * A transfer used to have at most one receipt, kept in its own row, and a partial one ended it. Each becomes a
 * receipt of its own under the transfer's id.
 */
const GIVE_RECEIVED_TRANSFERS_THEIR_RECEIPT = `
  INSERT INTO stock_transfer_receipt
      (receipt_id, transfer_id, device_id, staff_id, received_at, business_date, reason, note, final, local)
    SELECT transfer_id, transfer_id, received_device_id, received_by_staff_id, received_at,
      substr(received_at, 1, 10), receive_reason, receive_note, 1,
      EXISTS (SELECT 1 FROM stock_transfer_line AS line
        WHERE line.transfer_id = stock_transfer.transfer_id AND line.in_movement_id IS NOT NULL)
    FROM stock_transfer WHERE received_at IS NOT NULL
    ON CONFLICT DO NOTHING;
  INSERT INTO stock_transfer_receipt_line
      (receipt_id, line_id, quantity_received, quantity_damaged, unit_cost, in_movement_id, received_lot_id)
    SELECT line.transfer_id, line.line_id, line.quantity_received, coalesce(line.quantity_damaged, '0.000'),
      line.unit_cost, line.in_movement_id, line.received_lot_id
    FROM stock_transfer_line AS line JOIN stock_transfer_receipt AS receipt ON receipt.receipt_id = line.transfer_id
    WHERE line.quantity_received IS NOT NULL
    ON CONFLICT DO NOTHING;
  UPDATE stock_transfer SET status = 'received' WHERE status = 'partially_received';
`;

/**
 * The data step at 37 fills both receipt tables, so both must exist when it runs, and receipts go
 * in before their lines, which are joined to them by the transfer's id. A transfer received at
 * '2026-03-02T09:00:00.000Z' gets the business date '2026-03-02', and local is 1 only if one of
 * its lines has an in_movement_id. 'partially_received' stays in the status check although that
 * step turns such rows into 'received'. The unique indexes on numbers cover 'out' rows alone, so
 * copies of other tills' transfers may repeat a number.
 */
export const tables = [
  // Goods on their way between two outlets: this till's own transfers ("out") and copies of those that
  // concern it ("in").
  table(
    'stock_transfer',
    {
      35: [
        'transfer_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        "direction TEXT NOT NULL CHECK (direction IN ('out', 'in'))",
        'number TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('draft', 'sent', 'received', 'partially_received', 'closed', 'cancelled'))",
        'from_outlet_id TEXT NOT NULL',
        'from_register_id TEXT NOT NULL',
        'from_device_id TEXT NOT NULL',
        'to_outlet_id TEXT NOT NULL',
        'to_register_id TEXT',
        'note TEXT',
        'created_by_staff_id TEXT',
        'created_at TEXT NOT NULL',
        'sent_by_staff_id TEXT',
        'sent_at TEXT',
        'claimed_at TEXT',
        'received_by_staff_id TEXT',
        'received_device_id TEXT',
        'received_at TEXT',
        'receive_reason TEXT',
        'receive_note TEXT',
        'closed_at TEXT',
        'close_note TEXT',
        'cancelled_at TEXT',
        'cancel_reason TEXT',
        'cloud_seq TEXT',
      ],
      37: ['claim_epoch INTEGER', 'claimed_by_device_id TEXT', 'claim_released_at TEXT'],
      40: ['request_id TEXT'],
    },
    {
      indexes: {
        35: [
          "UNIQUE ux_stock_transfer_out_number ON stock_transfer (tenant_id, number) WHERE direction = 'out'",
          'idx_stock_transfer_tenant ON stock_transfer (tenant_id, direction, status)',
        ],
      },
    },
  ),

  // One product of a transfer; once sent, one lot of it.
  table(
    'stock_transfer_line',
    {
      35: [
        'line_id TEXT PRIMARY KEY',
        'transfer_id TEXT NOT NULL REFERENCES stock_transfer(transfer_id)',
        'line_no INTEGER NOT NULL',
        'product_id TEXT NOT NULL',
        'sku TEXT',
        'name_fr TEXT',
        'quantity TEXT NOT NULL',
        'lot_id TEXT',
        'lot_number TEXT',
        'expiry_date TEXT',
        'unit_cost TEXT',
        'quantity_received TEXT',
        'quantity_damaged TEXT',
        'out_movement_id TEXT',
        'in_movement_id TEXT',
        'received_lot_id TEXT',
      ],
      71: ['serials_json TEXT'],
    },
    {
      indexes: { 35: ['idx_stock_transfer_line_transfer ON stock_transfer_line (transfer_id, line_no)'] },
    },
  ),

  // A transfer may arrive in several parts; each part is one receipt, recorded once whoever reports it.
  table(
    'stock_transfer_receipt',
    {
      37: [
        'receipt_id TEXT PRIMARY KEY',
        'transfer_id TEXT NOT NULL REFERENCES stock_transfer(transfer_id)',
        'device_id TEXT',
        'register_id TEXT',
        'staff_id TEXT',
        'received_at TEXT NOT NULL',
        'business_date TEXT',
        'reason TEXT',
        'note TEXT',
        'final INTEGER NOT NULL DEFAULT 1',
        'local INTEGER NOT NULL DEFAULT 0',
        'damaged_value TEXT',
      ],
    },
    {
      indexes: {
        37: [
          'idx_stock_transfer_receipt_transfer ON stock_transfer_receipt (transfer_id, received_at)',
          'idx_stock_transfer_receipt_day ON stock_transfer_receipt (local, business_date)',
        ],
      },
      dataSteps: { 37: GIVE_RECEIVED_TRANSFERS_THEIR_RECEIPT },
    },
  ),

  // What a receipt brought of each line, in good condition and damaged.
  table('stock_transfer_receipt_line', {
    37: [
      'receipt_id TEXT NOT NULL REFERENCES stock_transfer_receipt(receipt_id)',
      'line_id TEXT NOT NULL',
      'quantity_received TEXT NOT NULL',
      'quantity_damaged TEXT NOT NULL',
      'unit_cost TEXT',
      'damaged_value TEXT',
      'in_movement_id TEXT',
      'received_lot_id TEXT',
      'PRIMARY KEY (receipt_id, line_id)',
    ],
    71: ['serials_json TEXT', 'damaged_serials_json TEXT'],
  }),

  // The last transfer number of this till.
  table('transfer_counter', {
    35: ['tenant_id TEXT PRIMARY KEY', 'last_number INTEGER NOT NULL'],
  }),

  // How far the transfer feeds have been read, and the destinations known for preparing a transfer offline.
  table('transfer_sync_state', {
    35: [
      'tenant_id TEXT PRIMARY KEY',
      "cursor TEXT NOT NULL DEFAULT '0'",
      'destinations_json TEXT',
      'updated_at TEXT',
    ],
    40: ["request_cursor TEXT NOT NULL DEFAULT '0'"],
  }),

  // An outlet asking another one for stock: requests made here ("out") and those addressed to us ("in").
  table(
    'stock_transfer_request',
    {
      40: [
        'request_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        "direction TEXT NOT NULL CHECK (direction IN ('out', 'in'))",
        'number TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('pending', 'fulfilled', 'declined', 'cancelled'))",
        ...requestAndAnswer,
        'cloud_seq TEXT',
        'created_at TEXT NOT NULL',
      ],
      42: remade(
        [
          'request_id TEXT PRIMARY KEY',
          'tenant_id TEXT NOT NULL',
          "direction TEXT NOT NULL CHECK (direction IN ('out', 'in'))",
          'number TEXT NOT NULL',
          "status TEXT NOT NULL CHECK (status IN ('pending', 'fulfilled', 'declined', 'cancelled', 'rejected'))",
          ...requestAndAnswer,
          'approved_at TEXT',
          'approved_by_owner_label TEXT',
          'rejected_at TEXT',
          'reject_reason TEXT',
          'cloud_seq TEXT',
          'created_at TEXT NOT NULL',
        ],
        { referencedBy: ['stock_transfer_request_line'] },
      ),
      43: ['claimed_by_device_id TEXT', 'claimed_at TEXT', 'claim_epoch INTEGER NOT NULL DEFAULT 0'],
    },
    {
      indexes: {
        40: [
          "UNIQUE ux_stock_transfer_request_out_number ON stock_transfer_request (tenant_id, number) WHERE direction = 'out'",
          'idx_stock_transfer_request_tenant ON stock_transfer_request (tenant_id, direction, status)',
        ],
      },
    },
  ),

  // One product asked for, and how much of it was sent so far.
  table('stock_transfer_request_line', {
    40: [
      'request_id TEXT NOT NULL REFERENCES stock_transfer_request(request_id)',
      'line_id TEXT NOT NULL',
      'line_no INTEGER NOT NULL',
      'product_id TEXT NOT NULL',
      'sku TEXT',
      'name_fr TEXT',
      'quantity TEXT NOT NULL',
      'PRIMARY KEY (request_id, line_id)',
    ],
    43: ["quantity_fulfilled TEXT NOT NULL DEFAULT '0.000'"],
  }),

  // The last request number of this till.
  table('transfer_request_counter', {
    40: ['tenant_id TEXT PRIMARY KEY', 'last_number INTEGER NOT NULL'],
  }),
];
