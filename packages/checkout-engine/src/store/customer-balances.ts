import type { KeptTotals } from './kept-totals.ts';
import { milliExpr } from './schema/stock.ts';

/** What a ledger entry adds to the customer's debt, in thousandths. `row` is "NEW." inside a trigger. */
const owedMilli = (row: 'NEW.' | '') => `(CASE WHEN ${row}kind IN ('credit_sale', 'adjustment_increase')
  THEN 1 ELSE -1 END) * ${milliExpr(`${row}amount`)}`;

/** What each customer owes: the sum of their ledger, whose entries are never changed. */
export const CUSTOMER_BALANCES: KeptTotals = {
  trigger: 'trg_customer_ledger_balance',
  make: (kind) => `
    CREATE ${kind} TABLE IF NOT EXISTS customer_balance (
      tenant_id TEXT NOT NULL, customer_id TEXT NOT NULL, owed_milli INTEGER NOT NULL,
      PRIMARY KEY (tenant_id, customer_id));
    DELETE FROM customer_balance;
    INSERT INTO customer_balance (tenant_id, customer_id, owed_milli)
      SELECT tenant_id, customer_id, sum(${owedMilli('')}) FROM customer_ledger_entry GROUP BY tenant_id, customer_id;
    CREATE ${kind} TRIGGER trg_customer_ledger_balance AFTER INSERT ON customer_ledger_entry
      BEGIN
        INSERT INTO customer_balance (tenant_id, customer_id, owed_milli)
          VALUES (NEW.tenant_id, NEW.customer_id, ${owedMilli('NEW.')})
          ON CONFLICT (tenant_id, customer_id) DO UPDATE SET owed_milli = owed_milli + excluded.owed_milli;
      END`,
};
