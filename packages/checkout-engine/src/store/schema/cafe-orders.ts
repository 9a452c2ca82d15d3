import { rewriteTable } from '../migrations/table-changes.ts';
import { type Step, table } from './table.ts';

/** Tickets are also acknowledged at the till since then, so the column takes any text. */
const dropCheckOnAckSource: Step = (db) =>
  rewriteTable(db, 50, 'kitchen_ticket', (sql) =>
    sql.replace(/\back_source\s+TEXT\s+CHECK\s*\((?:[^()]|\([^()]*\))*\)/i, 'ack_source TEXT'),
  );

export const tables = [
  // An order or a table check: our own, or a copy of one that another till holds (`replica_of`).
  table(
    'cafe_order',
    {
      44: [
        'order_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'order_number INTEGER NOT NULL',
        "mode TEXT NOT NULL CHECK (mode IN ('sur_place', 'emporter', 'livraison'))",
        'label TEXT',
        "payment TEXT NOT NULL CHECK (payment IN ('now', 'pickup'))",
        "status TEXT NOT NULL CHECK (status IN ('open', 'paid', 'cancelled'))",
        'current_revision INTEGER NOT NULL',
        'sale_id TEXT',
        'shift_id TEXT',
        'created_by_staff_id TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'updated_at TEXT NOT NULL',
      ],
      50: [
        'handed_over_at TEXT',
        'handed_over_by_staff_id TEXT',
        'notify_phone TEXT',
        'notify_consent_at TEXT',
        'notify_consent_by_staff_id TEXT',
      ],
      53: [
        'order_prefix TEXT',
        'replica_of TEXT',
        'holder_seq INTEGER NOT NULL DEFAULT 0',
        'taken_over_at TEXT',
        'repl_seq INTEGER NOT NULL DEFAULT 0',
        'replica_received_at TEXT',
      ],
      61: [
        'table_id TEXT',
        'covers INTEGER',
        'server_staff_id TEXT',
        'seated_at TEXT',
        'bill_printed_revision INTEGER',
        'split_of TEXT',
      ],
      // Guests have paid their part of the bill at this till, and the sale is not booked yet.
      83: ['guests_paying INTEGER NOT NULL DEFAULT 0'],
    },
    {
      indexes: {
        44: [
          'UNIQUE idx_cafe_order_number ON cafe_order (tenant_id, register_id, business_date, order_number)',
          'idx_cafe_order_open ON cafe_order (tenant_id, register_id, status)',
        ],
        48: ['idx_cafe_order_tenant_day ON cafe_order (tenant_id, business_date, order_id)'],
        50: ['idx_cafe_order_notify_phone ON cafe_order (tenant_id) WHERE notify_phone IS NOT NULL'],
        53: [
          'idx_cafe_order_replica ON cafe_order (tenant_id, replica_of, status)',
          'idx_cafe_order_repl_seq ON cafe_order (tenant_id, repl_seq)',
        ],
        61: ['idx_cafe_order_table ON cafe_order (tenant_id, table_id, status) WHERE table_id IS NOT NULL'],
      },
    },
  ),

  // Every change of an order, with the whole order after it. A row also answers a repeated request.
  table(
    'cafe_order_revision',
    {
      44: [
        'order_id TEXT NOT NULL',
        'revision INTEGER NOT NULL',
        'tenant_id TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('sent', 'modified', 'cancelled', 'paid'))",
        'lines_json TEXT NOT NULL',
        'total TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'reason TEXT',
        "operation TEXT NOT NULL CHECK (operation IN ('send', 'pay_now', 'revise', 'cancel', 'refund', 'pay'))",
        'request_id TEXT NOT NULL',
        'request_hash TEXT NOT NULL',
        'return_id TEXT',
        'change_seq INTEGER NOT NULL',
        'staff_id TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'PRIMARY KEY (order_id, revision)',
      ],
    },
    {
      indexes: {
        44: ['UNIQUE idx_cafe_rev_request ON cafe_order_revision (tenant_id, request_id)'],
        47: ['idx_cafe_rev_seq ON cafe_order_revision (tenant_id, change_seq)'],
      },
      newValues: { 51: { operation: ['add'] }, 61: { operation: ['transfer', 'comp'] } },
    },
  ),

  // The last order number of a register on a business date.
  table('order_counter', {
    44: [
      'tenant_id TEXT NOT NULL',
      'register_id TEXT NOT NULL',
      'business_date TEXT NOT NULL',
      'last_number INTEGER NOT NULL',
      'PRIMARY KEY (tenant_id, register_id, business_date)',
    ],
  }),

  // What one station has to prepare after one revision of an order, and how far it got there.
  table(
    'kitchen_ticket',
    {
      44: [
        'ticket_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'order_id TEXT NOT NULL',
        'revision INTEGER NOT NULL',
        'station TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('new', 'modified', 'cancelled'))",
        'lines_json TEXT NOT NULL',
        "delivery TEXT NOT NULL DEFAULT 'pending' CHECK (delivery IN ('pending', 'sent', 'failed', 'superseded', 'shown'))",
        'delivered_via TEXT',
        'first_sent_at TEXT',
        'last_attempt_at TEXT',
        'last_error TEXT',
        'print_count INTEGER NOT NULL DEFAULT 0',
        'superseded_by_revision INTEGER',
        'acknowledged_at TEXT',
        "ack_source TEXT CHECK (ack_source IN ('kds', 'staff'))",
        'ack_staff_id TEXT',
        'change_seq INTEGER NOT NULL',
        'created_at TEXT NOT NULL',
        'UNIQUE (order_id, revision, station)',
      ],
      47: [
        'route TEXT',
        'screen_served_at TEXT',
        'screen_seen_at TEXT',
        'screen_seen_by TEXT',
        'ack_screen_id TEXT',
        'ready_at TEXT',
        'ready_by_screen_id TEXT',
        'recalled_at TEXT',
        'recall_count INTEGER NOT NULL DEFAULT 0',
        'fallback_at TEXT',
        'fallback_reason TEXT',
      ],
      50: ['ready_by_staff_id TEXT'],
      84: ['first_ready_at TEXT', 'claim_count INTEGER NOT NULL DEFAULT 0'],
    },
    {
      rebuilds: { 50: dropCheckOnAckSource },
      indexes: {
        44: [
          'idx_kitchen_ticket_pending ON kitchen_ticket (tenant_id, delivery)',
          'idx_kitchen_ticket_order_station ON kitchen_ticket (order_id, station, revision)',
        ],
        47: ['idx_kitchen_ticket_seq ON kitchen_ticket (tenant_id, change_seq)'],
        48: [
          "idx_kitchen_ticket_screen_open ON kitchen_ticket (tenant_id) WHERE route = 'screen' AND fallback_at IS NULL AND acknowledged_at IS NULL AND delivery <> 'superseded'",
        ],
      },
    },
  ),

  // The last value of the sequence that stamps every change which screens and other tills must see.
  table('cafe_change_counter', {
    44: ['tenant_id TEXT PRIMARY KEY', 'last_seq INTEGER NOT NULL'],
  }),

  // Messages telling customers that their order is ready; the phone number goes as soon as a message is
  // final.
  table(
    'notification_outbox',
    {
      50: [
        'notification_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'order_id TEXT NOT NULL',
        'channel TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'recipient TEXT',
        'body TEXT NOT NULL',
        'status TEXT NOT NULL',
        'attempts INTEGER NOT NULL DEFAULT 0',
        'transport TEXT',
        'last_error TEXT',
        'created_at TEXT NOT NULL',
        'next_attempt_at TEXT NOT NULL',
        'finished_at TEXT',
      ],
    },
    {
      indexes: {
        50: [
          'UNIQUE idx_notification_order_kind ON notification_outbox (order_id, kind)',
          'idx_notification_due ON notification_outbox (tenant_id, status, next_attempt_at)',
        ],
      },
    },
  ),

  // A secondary till's link to the hub of its café.
  table('cafe_link', {
    53: [
      'tenant_id TEXT PRIMARY KEY',
      'hub_host TEXT NOT NULL',
      'hub_port INTEGER NOT NULL',
      'hub_token TEXT NOT NULL',
      'hub_mac_key TEXT',
      'screen_id TEXT NOT NULL',
      'hub_device_id TEXT',
      'hub_name TEXT',
      'prefix TEXT',
      'status TEXT NOT NULL',
      'verify_number INTEGER',
      'cursor_in INTEGER NOT NULL DEFAULT 0',
      'cursor_out INTEGER NOT NULL DEFAULT 0',
      'hub_epoch TEXT',
      'last_ok_at TEXT',
      'last_error TEXT',
      'hub_state_json TEXT',
      'paired_at TEXT NOT NULL',
      'paired_by_staff_id TEXT NOT NULL',
    ],
    58: ['hub_cert_fp TEXT'],
  }),

  // A hub that this till left without being heard. The orders that were on their way then wait for its word here.
  table('cafe_old_link', {
    84: [
      'screen_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'hub_host TEXT NOT NULL',
      'hub_port INTEGER NOT NULL',
      'hub_token TEXT NOT NULL',
      'hub_cert_fp TEXT NOT NULL',
      'left_at TEXT NOT NULL',
      'orders_json TEXT NOT NULL',
    ],
  }),

  // The hub's epoch: another value tells the other tills that its change sequence began again.
  table('cafe_hub', {
    53: ['tenant_id TEXT PRIMARY KEY', 'epoch TEXT NOT NULL', 'created_at TEXT NOT NULL'],
  }),

  // Requests to move an open order from one till to another.
  table(
    'cafe_handover',
    {
      53: [
        'request_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'order_id TEXT NOT NULL',
        'from_device_id TEXT NOT NULL',
        'to_device_id TEXT NOT NULL',
        'revision INTEGER NOT NULL',
        'requested_at TEXT NOT NULL',
        'expires_at TEXT NOT NULL',
        'status TEXT NOT NULL',
        'reason TEXT',
        'done_at TEXT',
      ],
    },
    {
      indexes: { 53: ['idx_cafe_handover_order ON cafe_handover (tenant_id, order_id, status)'] },
    },
  ),
];
