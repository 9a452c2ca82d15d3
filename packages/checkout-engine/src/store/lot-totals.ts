import type { Connection } from './db.ts';
import { ensureTotals } from './kept-totals.ts';
import { milliExpr } from './schema/stock.ts';

/*
 * What is left of each lot, in whole thousandths. It is the sum of the lot's movements, kept ready because a sale
 * must not add up again what was sold from lots that have been empty for years. Like the speed indexes it carries
 * no schema version: every file gets it when it is opened, and its trigger goes on counting whoever writes the
 * journal.
 */

/** Two statements, for one transaction: what is left of the lots as the journal gives it. */
export const RECOUNT_LOTS = `
  DELETE FROM stock_lot_on_hand;
  INSERT INTO stock_lot_on_hand (lot_id, product_id, on_hand_milli)
    SELECT lot_id, product_id, sum(${milliExpr('quantity_delta')})
    FROM stock_movement WHERE lot_id IS NOT NULL GROUP BY lot_id;
`;

const TRIGGER = 'trg_stock_movement_lot';

/** `kind` is TEMP for totals that live in memory, as long as the connection. */
function makeTotals(kind: 'TEMP' | ''): string {
  return `
    CREATE ${kind} TABLE IF NOT EXISTS stock_lot_on_hand (
      lot_id TEXT PRIMARY KEY, product_id TEXT NOT NULL, on_hand_milli INTEGER NOT NULL);
    CREATE INDEX IF NOT EXISTS idx_stock_lot_on_hand_goods ON stock_lot_on_hand (product_id)
      WHERE on_hand_milli > 0;
    ${RECOUNT_LOTS}
    CREATE ${kind} TRIGGER IF NOT EXISTS ${TRIGGER} AFTER INSERT ON stock_movement WHEN NEW.lot_id IS NOT NULL
      BEGIN
        INSERT INTO stock_lot_on_hand (lot_id, product_id, on_hand_milli)
          VALUES (NEW.lot_id, NEW.product_id, ${milliExpr('NEW.quantity_delta')})
          ON CONFLICT (lot_id) DO UPDATE SET on_hand_milli = on_hand_milli + excluded.on_hand_milli;
      END`;
}

export function ensureLotTotals(db: Connection): void {
  ensureTotals(db, { trigger: TRIGGER, make: makeTotals });
}
