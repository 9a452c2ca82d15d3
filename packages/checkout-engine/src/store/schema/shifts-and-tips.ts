/*
 * Describes register shifts, the cash that moves in the drawer, the tip setting and the tips
 * themselves. Cash movements and tips both carry a `shift_id`, each with an index on it, so the
 * rows of one shift can be gathered when it is counted. The closing columns of `register_shift`
 * are nullable because an open shift has no values for them yet. Tips are protected by triggers as
 * well as constraints.
 */
import { remade, table } from './table.ts';

/**
 * Shared by versions 17 and 29 of `cash_movement`, which differ in the `kind` list between the two
 * halves and in `document_id` at the end. An edit here would also change version 17, which
 * existing tills have already run and will not run again.
 */
const CASH_MOVEMENT_START = [
  'movement_id TEXT PRIMARY KEY',
  'tenant_id TEXT NOT NULL',
  'register_id TEXT NOT NULL',
  'shift_id TEXT',
];
/**
 * Follows `kind` in both versions. `sale_id` is nullable because movements such as 'paid_in' or
 * 'cash_drop' need no sale.
 */
const CASH_MOVEMENT_REST = ['amount TEXT NOT NULL', 'sale_id TEXT', 'note TEXT', 'occurred_at TEXT NOT NULL'];

/**
 * `cash_movement` is remade at 29 to take the two supplier kinds and `document_id`; its rows and
 * indexes are kept. In `sale_tip`, `UNIQUE (sale_id, kind)` allows one tip and one reversal per
 * sale. The last CHECK compares two truth values: a 'tip' with no `reverses_tip_id` gives 1 = 1
 * and passes, a 'reversal' without one gives 0 = 1 and is refused. The triggers abort each UPDATE
 * and DELETE, so a correction can only be an insert.
 */
export const tables = [
  // A register has at most one open shift. Closing writes the blind count and what it gave.
  table(
    'register_shift',
    {
      17: [
        'shift_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'opened_by_staff_id TEXT NOT NULL',
        'opened_at TEXT NOT NULL',
        'opening_float TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('open', 'closed')) DEFAULT 'open'",
        'closed_by_staff_id TEXT',
        'closed_at TEXT',
        'counted_cash TEXT',
        'expected_cash TEXT',
        'variance TEXT',
      ],
      27: ['opened_utc_offset_minutes INTEGER', 'closed_utc_offset_minutes INTEGER'],
      55: ['cash_tips TEXT'],
    },
    { indexes: { 17: ['idx_register_shift_open ON register_shift (tenant_id, register_id, status)'] } },
  ),
  // Cash put into or taken out of the drawer. Amounts are positive, the kind tells the direction.
  table(
    'cash_movement',
    {
      17: [
        ...CASH_MOVEMENT_START,
        "kind TEXT NOT NULL CHECK (kind IN ('opening_float', 'cash_sale', 'cash_refund', 'paid_in', 'paid_out', 'cash_drop', 'customer_repayment'))",
        ...CASH_MOVEMENT_REST,
      ],
      29: remade([
        ...CASH_MOVEMENT_START,
        "kind TEXT NOT NULL CHECK (kind IN ('opening_float', 'cash_sale', 'cash_refund', 'paid_in', 'paid_out', 'cash_drop', 'customer_repayment', 'supplier_payment', 'supplier_refund'))",
        ...CASH_MOVEMENT_REST,
        'document_id TEXT',
      ]),
    },
    {
      indexes: {
        17: ['idx_cash_movement_shift ON cash_movement (shift_id)'],
        32: ['idx_cash_movement_time ON cash_movement (tenant_id, occurred_at)'],
      },
    },
  ),
  // Whether the shop takes tips. Without a row it does not.
  table('tip_setting', {
    55: [
      'tenant_id TEXT PRIMARY KEY',
      'enabled INTEGER NOT NULL DEFAULT 0 CHECK (enabled IN (0, 1))',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT',
    ],
  }),
  // Tips stand apart from the sale's total. A mistaken one is reversed by a second row.
  table(
    'sale_tip',
    {
      55: [
        'tip_id TEXT PRIMARY KEY',
        'sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
        "kind TEXT NOT NULL CHECK (kind IN ('tip', 'reversal'))",
        'reverses_tip_id TEXT REFERENCES sale_tip(tip_id)',
        'tenant_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'shift_id TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        "method TEXT NOT NULL CHECK (method IN ('cash', 'external_terminal'))",
        'amount TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'occurred_at TEXT NOT NULL',
        'UNIQUE (sale_id, kind)',
        "CHECK ((kind = 'tip') = (reverses_tip_id IS NULL))",
      ],
    },
    {
      indexes: {
        55: [
          'idx_sale_tip_shift ON sale_tip (shift_id)',
          'idx_sale_tip_day ON sale_tip (tenant_id, business_date)',
        ],
      },
      triggers: {
        55: [
          "trg_sale_tip_no_update BEFORE UPDATE ON sale_tip BEGIN SELECT RAISE(ABORT, 'sale_tip is append-only'); END",
          "trg_sale_tip_no_delete BEFORE DELETE ON sale_tip BEGIN SELECT RAISE(ABORT, 'sale_tip is append-only'); END",
        ],
      },
    },
  ),
];
