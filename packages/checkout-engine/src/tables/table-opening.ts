import { isRecord } from '@kavru/domain/json-values';
import { type CoversPrompt, isCovers } from '@kavru/domain/table-service';
import type { Db } from '../store/db.ts';
import { RestaurantCoversInvalidError } from './errors.ts';
import { activeTable } from './floor-plan.ts';
import { assertRestaurantEnabled } from './restaurant-settings.ts';

/** What makes a new order the check of a table. */
export interface OpeningRequest {
  tableId: string;
  covers?: number | null | undefined;
}

export interface TableOpening {
  tableId: string;
  tableLabel: string;
  covers: number | null;
}

/** A table may carry several open checks, so its others are not looked at. */
export function resolveOpening(db: Db, tenantId: string, raw: unknown): TableOpening {
  const { coversPrompt } = assertRestaurantEnabled(db, tenantId);
  if (!isRecord(raw)) throw new RangeError('restaurant must be { tableId, covers }');
  const { tableId, label } = activeTable(db, tenantId, raw.tableId);
  return { tableId, tableLabel: label, covers: coversBy(coversPrompt, raw.covers) };
}

/** Covers that the shop does not ask for are ignored, whatever they are. */
export function coversBy(prompt: CoversPrompt, given: unknown): number | null {
  if (prompt === 'off') return null;
  if (given === undefined || given === null) {
    if (prompt === 'required') throw new RestaurantCoversInvalidError('required');
    return null;
  }
  if (!isCovers(given)) throw new RestaurantCoversInvalidError('range');
  return given;
}

interface Seating {
  orderId: string;
  tableId: string;
  covers: number | null;
  serverStaffId: string;
  seatedAt: string;
  /** The check from which this one was split. */
  splitOf?: string;
}

const SEAT_CHECK = `UPDATE cafe_order SET table_id = ?, covers = ?, server_staff_id = ?, seated_at = ?, split_of = ?
  WHERE order_id = ?`;

/** Puts an order that was just inserted at its table. */
export function seatCheckInTx(db: Db, seating: Seating): void {
  const { tableId, covers, serverStaffId, seatedAt, splitOf = null, orderId } = seating;
  db.run(SEAT_CHECK, tableId, covers, serverStaffId, seatedAt, splitOf, orderId);
}
