/*
 * Holds the outlet's spending and the money it keeps outside the drawer. An expense names its
 * category and its source: paid from an account it carries `account_id`, paid from the drawer it
 * carries `cash_movement_id`. Account movements can point back to an expense, a transfer or a cash
 * movement, but those ids carry no foreign key, so the code that writes them has to keep them
 * matching.
 */
import { table } from './table.ts';

/**
 * The two table-level CHECKs on `expense` leave exactly one of `account_id` and `cash_movement_id`
 * filled. With source 'drawer' and an `account_id` set, the first compares 0 with 1 and the row is
 * refused; with 'drawer' and no `cash_movement_id`, the second refuses it. Voiding must therefore
 * leave source and both ids consistent. Amounts are TEXT, so SQL compares them as text, and
 * '100.00' sorts before '20.00' unless converted. `expense_receipt` uses the expense's id as its
 * primary key, which limits an expense to one photo.
 */
export const tables = [
  // What the money was spent on. An archived category keeps its expenses.
  table(
    'expense_category',
    {
      67: [
        'category_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'name_fr TEXT NOT NULL',
        'name_ar TEXT',
        'active INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1))',
        'sort_order INTEGER NOT NULL',
        'created_at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 67: ['idx_expense_category_tenant ON expense_category (tenant_id, sort_order)'] },
    },
  ),

  // A place outside the drawer where the outlet keeps money.
  table(
    'money_account',
    {
      67: [
        'account_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        "kind TEXT NOT NULL CHECK (kind IN ('safe', 'bank', 'other'))",
        'name TEXT NOT NULL',
        'active INTEGER NOT NULL DEFAULT 1 CHECK (active IN (0, 1))',
        'created_at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 67: ['idx_money_account_tenant ON money_account (tenant_id)'] },
    },
  ),

  // Every change of an account. Amounts are signed, so the balance is their plain sum.
  table(
    'account_movement',
    {
      67: [
        'movement_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'account_id TEXT NOT NULL REFERENCES money_account(account_id)',
        "kind TEXT NOT NULL CHECK (kind IN ('opening', 'deposit', 'withdrawal', 'transfer_in', 'transfer_out', 'from_drawer', 'to_drawer', 'expense', 'expense_void'))",
        'amount TEXT NOT NULL',
        'note TEXT',
        'business_date TEXT NOT NULL',
        'occurred_at TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        'transfer_id TEXT',
        'expense_id TEXT',
        'cash_movement_id TEXT',
      ],
    },
    {
      indexes: { 67: ['idx_account_movement_account ON account_movement (account_id, occurred_at)'] },
    },
  ),

  // Money spent, from the drawer or from an account. Only voiding ever changes a row.
  table(
    'expense',
    {
      67: [
        'expense_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'register_id TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'category_id TEXT NOT NULL REFERENCES expense_category(category_id)',
        'amount TEXT NOT NULL',
        "source TEXT NOT NULL CHECK (source IN ('drawer', 'account'))",
        'account_id TEXT REFERENCES money_account(account_id)',
        'cash_movement_id TEXT',
        'payee TEXT',
        'reference TEXT',
        'note TEXT',
        'staff_id TEXT NOT NULL',
        'recorded_at TEXT NOT NULL',
        'voided_at TEXT',
        'voided_by_staff_id TEXT',
        'void_reason TEXT',
        "CHECK ((source = 'account') = (account_id IS NOT NULL))",
        "CHECK ((source = 'drawer') = (cash_movement_id IS NOT NULL))",
      ],
    },
    {
      indexes: { 67: ['idx_expense_date ON expense (tenant_id, business_date)'] },
    },
  ),

  // The photo of an expense's receipt.
  table('expense_receipt', {
    67: [
      'expense_id TEXT PRIMARY KEY REFERENCES expense(expense_id)',
      'content_type TEXT NOT NULL',
      'bytes BLOB NOT NULL',
    ],
  }),
];
