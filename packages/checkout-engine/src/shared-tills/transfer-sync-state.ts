import { jsonOrNull } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';

/** How far this till has read the feed of transfers between the tenant's outlets. */
export interface TransferSyncState {
  /** Both cursors have up to 18 digits, so they are texts. */
  cursor: string;
  requestCursor: string;
  /** The tenant's outlets and their tills as the cloud last sent them, to prepare a transfer offline. */
  destinations: unknown;
  updatedAt: string | null;
}

const STATE = `SELECT cursor, request_cursor AS requestCursor, destinations_json AS destinationsJson,
    updated_at AS updatedAt
  FROM transfer_sync_state WHERE tenant_id = ?`;

export function transferSyncState(db: Db, tenantId: string): TransferSyncState {
  const row = db.get<Omit<TransferSyncState, 'destinations'> & { destinationsJson: string | null }>(
    STATE,
    tenantId,
  );
  if (!row) return { cursor: '0', requestCursor: '0', destinations: null, updatedAt: null };
  const { destinationsJson, ...state } = row;
  return { ...state, destinations: jsonOrNull(destinationsJson) };
}
