import { milliExpr } from '../schema/stock.ts';
import type { KeptTotals } from './kept-totals.ts';

/** Each number of decimals that a currency may have, with the thousandths in its smallest unit. */
const SCALES = `(SELECT 0 AS scale, 1000 AS unit UNION ALL SELECT 1, 100 UNION ALL SELECT 2, 10 UNION ALL SELECT 3, 1)`;

/** An amount in smallest units, rounded half up as all stored money is when it is read. */
const unitsOf = (amount: string) =>
  `(${milliExpr(amount)} + iif(${amount} LIKE '-%', -unit, unit) / 2) / unit`;

/**
 * What each money account holds. It is kept at every scale, so that it stays the sum of the movements as they are
 * listed when the shop changes its currency.
 */
export const ACCOUNT_BALANCES: KeptTotals = {
  tables: ['account_balance'],
  triggers: ['trg_account_movement_balance'],
  make: (kind) => `
    CREATE ${kind} TABLE account_balance (
      account_id TEXT NOT NULL, scale INTEGER NOT NULL, units INTEGER NOT NULL,
      PRIMARY KEY (account_id, scale)) WITHOUT ROWID;
    INSERT INTO account_balance (account_id, scale, units)
      SELECT account_id, scale, sum(${unitsOf('amount')}) FROM account_movement, ${SCALES} GROUP BY account_id, scale;
    CREATE ${kind} TRIGGER trg_account_movement_balance AFTER INSERT ON account_movement
      BEGIN
        INSERT INTO account_balance (account_id, scale, units)
          SELECT NEW.account_id, scale, ${unitsOf('NEW.amount')} FROM ${SCALES} WHERE true
          ON CONFLICT (account_id, scale) DO UPDATE SET units = units + excluded.units;
      END`,
};
