import { type CoversPrompt, isCovers } from '@kavru/domain/cafe/table-service';
import { isRecord } from '@kavru/domain/json-values';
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
