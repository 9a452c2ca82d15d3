import { Fixed } from '@kavru/decimal/fixed';
import { COST_SCALE } from '@kavru/domain/scales';
import { quantityOf } from '../amounts.ts';
import type { Db } from '../store/db.ts';
import { getStockOnHand } from './on-hand.ts';

// What one unit of a product cost on average, without tax: one figure per product for the whole tenant.

const AVERAGE = 'SELECT average_cost FROM product_valuation WHERE tenant_id = ? AND product_id = ?';

/** Null until goods were received at a known cost. */
export function averageCost(db: Db, tenantId: string, productId: string): string | null {
  return db.get<{ average_cost: string }>(AVERAGE, tenantId, productId)?.average_cost ?? null;
}

/** Weighs what came in against what was there. With nothing left in stock the old average is worth nothing. */
export function nextAverageCost(
  onHand: string,
  currentAverage: string | null,
  receivedQty: string,
  unitCost: string,
): string {
  const held = quantityOf(onHand);
  const cost = Fixed.fromString(unitCost, COST_SCALE);
  if (currentAverage === null || held.units <= 0n) return cost.toString();
  const received = quantityOf(receivedQty);
  const value = held.mulExact(Fixed.fromString(currentAverage, COST_SCALE)).add(received.mulExact(cost));
  return value.div(held.add(received), COST_SCALE).toString();
}

const SET_AVERAGE = `INSERT INTO product_valuation (tenant_id, product_id, average_cost, updated_at)
  VALUES (?, ?, ?, ?)
  ON CONFLICT (tenant_id, product_id) DO UPDATE
  SET average_cost = excluded.average_cost, updated_at = excluded.updated_at`;

/**
 * Moves the average for goods that come in at a known cost, inside their transaction and before their stock
 * movement is written: the stock on hand must still be the old one. Gives the new average.
 */
export function applyReceiptToAverage(
  db: Db,
  received: {
    tenantId: string;
    outletId: string;
    productId: string;
    quantity: string;
    unitCost: string;
    at: string;
  },
): string {
  const { tenantId, outletId, productId } = received;
  const average = nextAverageCost(
    getStockOnHand(db, tenantId, outletId, productId),
    averageCost(db, tenantId, productId),
    received.quantity,
    received.unitCost,
  );
  db.run(SET_AVERAGE, tenantId, productId, average, received.at);
  return average;
}
