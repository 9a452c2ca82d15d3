import { table } from './table.ts';

export const tables = [
  // A customer of the tenant. Anonymising replaces the name and clears the phone; the row itself stays.
  table(
    'customer',
    {
      17: [
        'customer_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'display_name TEXT NOT NULL',
        'phone TEXT',
        'credit_ceiling TEXT',
        'active INTEGER NOT NULL DEFAULT 1',
        'created_at TEXT NOT NULL',
      ],
      28: ['anonymized_at TEXT'],
      33: ['dir_snapshot_at TEXT'],
      70: ['group_id TEXT', 'group_set_at TEXT'],
    },
    {
      indexes: { 17: ['idx_customer_tenant ON customer (tenant_id)'] },
    },
  ),

  // Every change of what a customer owes, never deleted. The balance is nothing but the sum of these entries.
  table(
    'customer_ledger_entry',
    {
      17: [
        'entry_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'customer_id TEXT NOT NULL REFERENCES customer(customer_id)',
        "kind TEXT NOT NULL CHECK (kind IN ('credit_sale', 'repayment', 'adjustment_increase', 'adjustment_decrease'))",
        'amount TEXT NOT NULL',
        'sale_id TEXT',
        'staff_id TEXT NOT NULL',
        'note TEXT',
        'occurred_at TEXT NOT NULL',
      ],
      63: ['payment_method TEXT', 'reference TEXT'],
    },
    {
      indexes: {
        17: ['idx_customer_ledger_customer ON customer_ledger_entry (tenant_id, customer_id)'],
        32: ['idx_ledger_entry_time ON customer_ledger_entry (tenant_id, occurred_at)'],
      },
    },
  ),

  // Customers whose profile was queued for the cloud at least once.
  table('customer_sync_mark', {
    26: ['customer_id TEXT PRIMARY KEY', 'profile_enqueued_at TEXT NOT NULL'],
  }),

  // Ledger entries already queued for the cloud; none is queued twice.
  table('ledger_sync_mark', {
    26: ['entry_id TEXT PRIMARY KEY', 'enqueued_at TEXT NOT NULL'],
  }),

  // Its single row says that customers and entries older than the markers have been queued.
  table('customer_sync_backfill', {
    26: ['id INTEGER PRIMARY KEY CHECK (id = 1)', 'done_at TEXT NOT NULL'],
  }),

  // Every decision about a contact phone. The latest one of a customer is in force.
  table(
    'customer_consent',
    {
      28: [
        'consent_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'customer_id TEXT NOT NULL REFERENCES customer(customer_id)',
        "purpose TEXT NOT NULL CHECK (purpose = 'contact_phone')",
        'granted INTEGER NOT NULL CHECK (granted IN (0, 1))',
        'method TEXT NOT NULL',
        'recorded_by_staff_id TEXT NOT NULL',
        'recorded_at TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        28: ['idx_customer_consent_customer ON customer_consent (tenant_id, customer_id, recorded_at)'],
      },
    },
  ),

  // How long data is kept, in a single row that exists from the start.
  table(
    'privacy_policy',
    {
      28: [
        'id INTEGER PRIMARY KEY CHECK (id = 1)',
        'evidence_retention_years INTEGER NOT NULL DEFAULT 10',
        'inactive_customer_years INTEGER NOT NULL DEFAULT 5',
        'auto_anonymize_inactive INTEGER NOT NULL DEFAULT 0 CHECK (auto_anonymize_inactive IN (0, 1))',
        'updated_at TEXT',
        'updated_by_staff_id TEXT',
      ],
    },
    {
      dataSteps: { 28: 'INSERT OR IGNORE INTO privacy_policy (id) VALUES (1)' },
    },
  ),

  // What the retention review found and a person has to decide. A subject has one flag per kind, and is not
  // flagged again once that was decided.
  table('retention_flag', {
    28: [
      'flag_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      "kind TEXT NOT NULL CHECK (kind IN ('inactive_customer', 'inactive_customer_with_balance', 'evidence_past_retention'))",
      'subject_id TEXT NOT NULL',
      'detail TEXT',
      'flagged_at TEXT NOT NULL',
      'resolved_at TEXT',
      'resolution TEXT',
      'UNIQUE (tenant_id, kind, subject_id)',
    ],
  }),

  // A price group as the cloud last sent it; the till only reads it.
  table(
    'customer_group',
    {
      70: [
        'group_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'name TEXT NOT NULL',
        'percent_off TEXT',
        'active INTEGER NOT NULL DEFAULT 1',
        'version INTEGER NOT NULL',
        'updated_by TEXT NOT NULL',
        'updated_at TEXT NOT NULL',
        'received_at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 70: ['idx_customer_group_tenant ON customer_group (tenant_id)'] },
    },
  ),

  // A group's own unit prices, tax included; replaced whole with each version of the group.
  table('customer_group_price', {
    70: [
      'group_id TEXT NOT NULL',
      'product_id TEXT NOT NULL',
      'unit_price TEXT NOT NULL',
      'PRIMARY KEY (group_id, product_id)',
    ],
  }),
];
