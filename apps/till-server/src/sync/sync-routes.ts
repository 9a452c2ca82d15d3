import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** How far the cloud has heard of what happened here. Nothing on this page waits for the cloud. */
export const syncRoutes = (till: Till) => [
  route('GET /api/sync', 'auth', () => syncView(till)),

  route('POST /api/sync/now', 'auth', () => till.nudge()),
];

function syncView({ engine, config, sync, storageHealth }: Till) {
  const { connection, rejectedReason, staffRefusal, lastAttemptAt, lastSuccessAt, catalogue } = sync;
  return {
    pending: engine.countPendingOutbox(),
    oldestPendingAt: engine.oldestPendingAt(),
    connection,
    // The record keeps the reason of an earlier refusal.
    rejectedReason: connection === 'rejected' ? rejectedReason : null,
    // Whoever was let go here can still sign in at the other tills.
    ...(staffRefusal && {
      staffRefusal: {
        code: staffRefusal,
        waiting: engine.pendingStaffProposals(config.tenantId).length,
      },
    }),
    lastAttemptAt,
    lastSuccessAt,
    storageOk: storageHealth(),
    catalogue: { ...engine.getCatalogueSyncState(), lastRound: catalogue ?? null },
  };
}
