import { milliExpr } from '../schema/stock.ts';
import type { KeptTotals } from './kept-totals.ts';

/** Two statements, for one transaction: what is left of the lots as the journal gives it. */
export const RECOUNT_LOTS = `
  DELETE FROM stock_lot_on_hand;
  INSERT INTO stock_lot_on_hand (lot_id, product_id, on_hand_milli)
    SELECT lot_id, product_id, sum(${milliExpr('quantity_delta')})
    FROM stock_movement WHERE lot_id IS NOT NULL GROUP BY lot_id;
`;

/**
 * What is left of each lot, in whole thousandths: a sale must not add up again what was sold from lots that have been
 * empty for years.
 */
export const LOT_TOTALS: KeptTotals = {
  tables: ['stock_lot_on_hand'],
  triggers: ['trg_stock_movement_lot'],
  make: (kind) => `
    CREATE ${kind} TABLE stock_lot_on_hand (
      lot_id TEXT PRIMARY KEY, product_id TEXT NOT NULL, on_hand_milli INTEGER NOT NULL);
    CREATE INDEX idx_stock_lot_on_hand_goods ON stock_lot_on_hand (product_id)
      WHERE on_hand_milli > 0;
    ${RECOUNT_LOTS}
    CREATE ${kind} TRIGGER trg_stock_movement_lot AFTER INSERT ON stock_movement WHEN NEW.lot_id IS NOT NULL
      BEGIN
        INSERT INTO stock_lot_on_hand (lot_id, product_id, on_hand_milli)
          VALUES (NEW.lot_id, NEW.product_id, ${milliExpr('NEW.quantity_delta')})
          ON CONFLICT (lot_id) DO UPDATE SET on_hand_milli = on_hand_milli + excluded.on_hand_milli;
      END`,
};
