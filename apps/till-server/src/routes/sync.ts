import type { RouteModule } from '../http/route-context.ts';

const OLDEST_PENDING = "SELECT MIN(created_at) AS oldest FROM outbox WHERE status = 'pending'";

/** How far the cloud has heard of what happened here. Nothing on this page waits for the cloud. */
export const syncRoutes: RouteModule = (route, { engine, sync, storageHealth, nudge }) => {
  route('GET', '/api/sync', 'auth', () => {
    const { connection, rejectedReason, lastAttemptAt, lastSuccessAt, catalogue } = sync;
    return {
      pending: engine.countPendingOutbox(),
      oldestPendingAt: engine.db.get<{ oldest: string | null }>(OLDEST_PENDING)!.oldest,
      connection,
      // The record keeps the reason of an earlier refusal.
      rejectedReason: connection === 'rejected' ? rejectedReason : null,
      lastAttemptAt,
      lastSuccessAt,
      storageOk: storageHealth(),
      catalogue: { ...engine.getCatalogueSyncState(), lastRound: catalogue ?? null },
    };
  });

  route('POST', '/api/sync/now', 'auth', () => {
    nudge();
  });
};
