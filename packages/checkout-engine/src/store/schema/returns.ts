/*
 * Describes the tables for goods brought back, their refunds, exchanges and the manager approvals
 * around them. `return` is the hub: `return_line` and `return_reason` hang on it by `return_id`,
 * and `exchange` ties one return to one new sale. Foreign keys reach back to `sale` and
 * `sale_line`, so with foreign keys enforced the original sale has to be in this store before its
 * return can be written. The two approval tables refer to nothing by foreign key; `used_at` and
 * `used_for_id` are nullable, so an approval can be stored before the action that uses it exists.
 */
import { table } from './table.ts';

/**
 * The numbers are schema versions: `return` is created at 17, and columns added later are nullable
 * because older rows have no value for them. At 27 the data step runs after `currency` is added
 * and fills only NULLs, while `utc_offset_minutes` stays NULL in old rows. The credit-note index
 * skips returns without a number and lets two registers use the same one. The primary key of
 * `return_reason` allows one coded reason per return, and the UNIQUE ids in `exchange` keep a
 * return or new sale out of a second exchange. `original_line_id` is not unique: one sold line can
 * come back in parts.
 */
export const tables = [
  // A return refers to the sale it reverses and leaves that sale untouched.
  table(
    'return',
    {
      17: [
        'return_id TEXT PRIMARY KEY',
        'original_sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'device_epoch TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'posted_at TEXT NOT NULL',
        'reason TEXT NOT NULL',
        'refund_subtotal TEXT NOT NULL',
        'refund_tax_total TEXT NOT NULL',
        'refund_total TEXT NOT NULL',
        'UNIQUE (tenant_id, return_id)',
      ],
      20: ['credit_note_number TEXT', 'requested_by_staff_id TEXT'],
      27: ['currency TEXT', 'utc_offset_minutes INTEGER'],
      33: ['cross_till_reservation_id TEXT'],
      69: ['refund_to_points TEXT', 'points_refunded INTEGER'],
      77: [
        'refund_to_mobile_money TEXT',
        'mobile_money_refund_provider TEXT',
        'mobile_money_refund_reference TEXT',
      ],
    },
    {
      indexes: {
        20: [
          'UNIQUE idx_return_credit_note_number ON return (register_id, credit_note_number) WHERE credit_note_number IS NOT NULL',
        ],
        32: [
          'idx_return_tenant_day ON return (tenant_id, business_date)',
          'idx_return_original_sale ON return (original_sale_id)',
        ],
      },
      dataSteps: { 27: "UPDATE return SET currency = 'MAD' WHERE currency IS NULL" },
    },
  ),
  // The goods that came back.
  table(
    'return_line',
    {
      17: [
        'return_line_id TEXT PRIMARY KEY',
        'return_id TEXT NOT NULL REFERENCES return(return_id)',
        'original_line_id TEXT NOT NULL REFERENCES sale_line(line_id)',
        'product_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'unit_price TEXT NOT NULL',
        'line_subtotal TEXT NOT NULL',
        'tax_amount TEXT NOT NULL',
        'line_total TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        17: ['idx_return_line_original ON return_line (original_line_id)'],
        48: ['idx_return_line_return ON return_line (return_id)'],
      },
    },
  ),
  // The coded reason, where one was chosen.
  table('return_reason', {
    19: [
      'return_id TEXT PRIMARY KEY REFERENCES return(return_id)',
      'tenant_id TEXT NOT NULL',
      "reason_code TEXT NOT NULL CHECK (reason_code IN ('defective', 'wrong_item', 'customer_changed_mind', 'expired', 'other'))",
    ],
  }),
  // A return and a new sale that were posted together.
  table('exchange', {
    19: [
      'exchange_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'original_sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
      'return_id TEXT NOT NULL UNIQUE REFERENCES return(return_id)',
      'sale_id TEXT NOT NULL UNIQUE REFERENCES sale(sale_id)',
      'refund_total TEXT NOT NULL',
      'new_total TEXT NOT NULL',
      'net_due TEXT NOT NULL',
      'net_refund TEXT NOT NULL',
      'created_at TEXT NOT NULL',
    ],
  }),
  // A manager's consent to one return or exchange: used once, within minutes, for exactly the approved
  // request.
  table('return_approval', {
    20: [
      'approval_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'device_id TEXT NOT NULL',
      "kind TEXT NOT NULL CHECK (kind IN ('return', 'exchange'))",
      'payload_hash TEXT NOT NULL',
      'requested_by_staff_id TEXT NOT NULL',
      'approved_by_staff_id TEXT NOT NULL',
      'created_at TEXT NOT NULL',
      'expires_at TEXT NOT NULL',
      'used_at TEXT',
      'used_for_id TEXT',
    ],
  }),
  // The same consent for other actions.
  table('manager_approval', {
    74: [
      'approval_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'device_id TEXT NOT NULL',
      "kind TEXT NOT NULL CHECK (kind IN ('imei_override', 'loyalty_redeem'))",
      'payload_hash TEXT NOT NULL',
      'requested_by_staff_id TEXT NOT NULL',
      'approved_by_staff_id TEXT NOT NULL',
      'created_at TEXT NOT NULL',
      'expires_at TEXT NOT NULL',
      'used_at TEXT',
      'used_for_id TEXT',
    ],
  }),
];
