/*
 * Declares the tables for customer points and for automatic price rules, each as lists of SQL
 * column and constraint strings passed to `table`. The tenant's program row holds the terms for
 * earning and redeeming, and the ledger collects the resulting entries per customer, tied to a
 * sale or a return where there is one. Beside the ledger, the allowance keeps granted and consumed
 * points per customer, and its use table notes which sale consumed how many. Promotions stand
 * apart from points and share no key with them except the tenant.
 */
import { table } from './table.ts';

/**
 * Ledger points are checked to be above zero, so an entry's kind, not its sign, must tell whether
 * it adds or takes away: 50 points redeemed are stored as 50 with kind 'redeem', and a plain
 * SUM(points) would count them as a gain. The sale is the primary key of `loyalty_allowance_use`,
 * so one sale can be charged to the share only once. Columns listed under a later number are
 * nullable or carry a default, because SQLite cannot add a NOT NULL column without one; a
 * promotion that predates `origin` therefore counts as 'local'. A CHECK passes on NULL, so
 * `basket_kind` may stay empty.
 */
export const tables = [
  // How customers earn and spend points, one row per tenant.
  table('loyalty_program', {
    31: [
      'tenant_id TEXT PRIMARY KEY',
      'enabled INTEGER NOT NULL DEFAULT 0 CHECK (enabled IN (0, 1))',
      "points_per_mad TEXT NOT NULL DEFAULT '1'",
      'updated_at TEXT',
      'updated_by_staff_id TEXT',
    ],
    69: [
      'redeem_enabled INTEGER NOT NULL DEFAULT 0',
      "redeem_points_per_mad TEXT NOT NULL DEFAULT '10'",
      'redeem_min_points INTEGER NOT NULL DEFAULT 0',
      'redeem_max_per_sale TEXT',
    ],
    74: ['redeem_approval_above TEXT'],
  }),

  // Every change of a customer's points. The balance is the sum of these entries.
  table(
    'loyalty_ledger',
    {
      31: [
        'entry_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'customer_id TEXT NOT NULL REFERENCES customer(customer_id)',
        "kind TEXT NOT NULL CHECK (kind IN ('earn', 'reversal'))",
        'points INTEGER NOT NULL CHECK (points > 0)',
        'sale_id TEXT',
        'return_id TEXT',
        'staff_id TEXT',
        'occurred_at TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        31: [
          'idx_loyalty_ledger_customer ON loyalty_ledger (tenant_id, customer_id)',
          'idx_loyalty_ledger_sale ON loyalty_ledger (sale_id)',
        ],
        69: ['idx_loyalty_ledger_return ON loyalty_ledger (return_id) WHERE return_id IS NOT NULL'],
      },
      newValues: { 69: { kind: ['redeem', 'redeem_refund'] } },
    },
  ),

  // This till's share of a customer's points, so that two tills never spend the same ones offline.
  table('loyalty_allowance', {
    69: [
      'tenant_id TEXT NOT NULL',
      'customer_id TEXT NOT NULL',
      'granted_points INTEGER NOT NULL DEFAULT 0',
      'consumed_points INTEGER NOT NULL DEFAULT 0',
      'cloud_balance INTEGER',
      'cloud_balance_at TEXT',
      'updated_at TEXT NOT NULL',
      'PRIMARY KEY (tenant_id, customer_id)',
    ],
  }),

  // Sales whose points were charged to the share.
  table('loyalty_allowance_use', {
    69: [
      'sale_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'customer_id TEXT NOT NULL',
      'points INTEGER NOT NULL',
      'used_at TEXT NOT NULL',
    ],
  }),

  // An automatic price rule, made on this till or managed in the cloud.
  table(
    'promotion',
    {
      31: [
        'promotion_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'name TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('percent_off', 'amount_off', 'fixed_price', 'multi_buy', 'buy_get', 'basket_threshold'))",
        "target_kind TEXT NOT NULL CHECK (target_kind IN ('product', 'category', 'all'))",
        'target_id TEXT',
        'value TEXT NOT NULL',
        'buy_qty INTEGER',
        'get_qty INTEGER',
        'threshold TEXT',
        "basket_kind TEXT CHECK (basket_kind IN ('percent', 'amount'))",
        'starts_at TEXT',
        'ends_at TEXT',
        'priority INTEGER NOT NULL DEFAULT 0',
        'active INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1))',
        'created_at TEXT NOT NULL',
        'updated_at TEXT NOT NULL',
        'created_by_staff_id TEXT',
      ],
      38: ['outlet_ids TEXT'],
      39: [
        "origin TEXT NOT NULL DEFAULT 'local' CHECK (origin IN ('local', 'central'))",
        'central_version INTEGER',
        "central_status TEXT CHECK (central_status IN ('active', 'archived', 'withdrawn'))",
        'central_updated_by TEXT',
      ],
    },
    {
      indexes: { 31: ['idx_promotion_tenant ON promotion (tenant_id, active)'] },
    },
  ),
];
