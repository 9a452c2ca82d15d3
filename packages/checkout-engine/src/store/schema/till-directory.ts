import { table } from './table.ts';

export const tables = [
  // How far this till has read the feeds that all tills of the tenant share, and how many tills there are.
  table(
    'multi_till_state',
    {
      33: [
        'tenant_id TEXT PRIMARY KEY',
        'staff_version INTEGER NOT NULL DEFAULT 0',
        "directory_seq TEXT NOT NULL DEFAULT '0'",
        "claims_cursor TEXT NOT NULL DEFAULT '0'",
        'device_count INTEGER NOT NULL DEFAULT 1',
        'updated_at TEXT',
      ],
    },
    {
      // Both feeds are read again from their start, for what older software left out of them.
      dataSteps: {
        70: "UPDATE multi_till_state SET directory_seq = '0'",
        73: 'UPDATE multi_till_state SET staff_version = 0',
      },
    },
  ),

  // Returns that other tills made against sales this till knows; they count in every line's return
  // allowance.
  table(
    'remote_return_claim',
    {
      33: [
        'return_id TEXT NOT NULL',
        'original_line_id TEXT NOT NULL',
        'original_sale_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'line_total TEXT NOT NULL',
        'tax_amount TEXT NOT NULL',
        'received_at TEXT NOT NULL',
        'PRIMARY KEY (return_id, original_line_id)',
      ],
    },
    {
      indexes: { 33: ['idx_remote_return_claim_line ON remote_return_claim (original_line_id)'] },
    },
  ),

  // Quantities of this till's sales that other tills have reserved for a return; replaced whole with every
  // pull.
  table(
    'remote_return_hold',
    {
      33: [
        'tenant_id TEXT NOT NULL',
        'original_sale_id TEXT NOT NULL',
        'original_line_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
      ],
    },
    {
      indexes: { 33: ['idx_remote_return_hold_line ON remote_return_hold (original_line_id)'] },
    },
  ),

  // The cloud's permission to take back, on this till, goods sold on another one.
  table('cross_till_reservation', {
    33: [
      'reservation_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'return_id TEXT NOT NULL UNIQUE',
      'original_sale_id TEXT NOT NULL',
      'lines_json TEXT NOT NULL',
      'expires_at TEXT NOT NULL',
      'created_at TEXT NOT NULL',
    ],
  }),

  // This till's share of a customer's credit ceiling. Writers give both totals at the tenant's money scale:
  // the defaults suit two decimals only.
  table('credit_allowance', {
    33: [
      'tenant_id TEXT NOT NULL',
      'customer_id TEXT NOT NULL',
      "granted_total TEXT NOT NULL DEFAULT '0.00'",
      "consumed_total TEXT NOT NULL DEFAULT '0.00'",
      'updated_at TEXT NOT NULL',
      'PRIMARY KEY (tenant_id, customer_id)',
    ],
  }),

  // Credit sales charged to the share.
  table('credit_allowance_use', {
    33: [
      'sale_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'customer_id TEXT NOT NULL',
      'amount TEXT NOT NULL',
      'used_at TEXT NOT NULL',
    ],
  }),
];
