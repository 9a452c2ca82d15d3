import { milliToQuantity } from '../input-rules.ts';
import type { Db } from '../store/db.ts';

const ON_HAND = `SELECT on_hand_milli FROM stock_on_hand
  WHERE tenant_id = ? AND outlet_id = ? AND product_id = ?`;

/** Quantity in stock with three decimals; below zero when more was sold than booked in. */
export function getStockOnHand(db: Db, tenantId: string, outletId: string, productId: string): string {
  const row = db.get<{ on_hand_milli: number }>(ON_HAND, tenantId, outletId, productId);
  return milliToQuantity(row?.on_hand_milli ?? 0);
}
