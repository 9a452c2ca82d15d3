import type { Db } from '../db.ts';
import { milliExpr } from '../schema/stock.ts';
import type { KeptTotals } from './kept-totals.ts';

/** What a ledger entry adds to the customer's debt, in thousandths. `row` is "NEW." inside a trigger. */
const owedMilli = (row: 'NEW.' | '') => `(CASE WHEN ${row}kind IN ('credit_sale', 'adjustment_increase')
  THEN 1 ELSE -1 END) * ${milliExpr(`${row}amount`)}`;

const LEDGER_SUMS = `SELECT tenant_id, customer_id, sum(${owedMilli('')}) AS owed_milli
  FROM customer_ledger_entry GROUP BY tenant_id, customer_id`;

/** Two statements, for one transaction: the balances as the ledger gives them. */
export const RECOUNT_BALANCES = `
  DELETE FROM customer_balance;
  INSERT INTO customer_balance (tenant_id, customer_id, owed_milli) ${LEDGER_SUMS};
`;

const WRONG_BALANCES = `SELECT customer_id AS customerId FROM (
    ${LEDGER_SUMS} UNION ALL SELECT tenant_id, customer_id, -owed_milli FROM customer_balance)
  WHERE tenant_id = ? GROUP BY customer_id HAVING sum(owed_milli) <> 0 ORDER BY customer_id`;

/** The customers whose kept balance is not the sum of their ledger. Reads the whole ledger. */
export function customersWithWrongBalance(db: Db, tenantId: string): string[] {
  return db.all<{ customerId: string }>(WRONG_BALANCES, tenantId).map((row) => row.customerId);
}

/** What each customer owes: the sum of their ledger, whose entries are never changed. */
export const CUSTOMER_BALANCES: KeptTotals = {
  tables: ['customer_balance'],
  triggers: ['trg_customer_ledger_balance'],
  make: (kind) => `
    CREATE ${kind} TABLE customer_balance (
      tenant_id TEXT NOT NULL, customer_id TEXT NOT NULL, owed_milli INTEGER NOT NULL,
      PRIMARY KEY (tenant_id, customer_id));
    ${RECOUNT_BALANCES}
    CREATE ${kind} TRIGGER trg_customer_ledger_balance AFTER INSERT ON customer_ledger_entry
      BEGIN
        INSERT INTO customer_balance (tenant_id, customer_id, owed_milli)
          VALUES (NEW.tenant_id, NEW.customer_id, ${owedMilli('NEW.')})
          ON CONFLICT (tenant_id, customer_id) DO UPDATE SET owed_milli = owed_milli + excluded.owed_milli;
      END`,
};
