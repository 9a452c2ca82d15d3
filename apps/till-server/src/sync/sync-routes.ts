import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** In the order of the index: the smallest of all times would have to be searched for, and screens ask every 10 s. */
const OLDEST_PENDING =
  "SELECT created_at AS createdAt FROM outbox WHERE status = 'pending' ORDER BY local_sequence LIMIT 1";

/** How far the cloud has heard of what happened here. Nothing on this page waits for the cloud. */
export const syncRoutes = (till: Till) => [
  route('GET /api/sync', 'auth', () => syncView(till)),

  route('POST /api/sync/now', 'auth', () => till.nudge()),
];

function syncView({ engine, sync, storageHealth }: Till) {
  const { connection, rejectedReason, lastAttemptAt, lastSuccessAt, catalogue } = sync;
  return {
    pending: engine.countPendingOutbox(),
    oldestPendingAt: engine.db.get<{ createdAt: string }>(OLDEST_PENDING)?.createdAt ?? null,
    connection,
    // The record keeps the reason of an earlier refusal.
    rejectedReason: connection === 'rejected' ? rejectedReason : null,
    lastAttemptAt,
    lastSuccessAt,
    storageOk: storageHealth(),
    catalogue: { ...engine.getCatalogueSyncState(), lastRound: catalogue ?? null },
  };
}
