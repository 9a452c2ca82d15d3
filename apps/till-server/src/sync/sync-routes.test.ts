import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { syncRoutes } from './sync-routes.ts';
import type { SyncStatus } from './sync-status.ts';

test('a till tells what still waits for the cloud, and why', async () => {
  const shop = openTestShop();
  const sync: SyncStatus = {
    lastAttemptAt: null,
    lastSuccessAt: null,
    connection: 'idle',
    rejectedReason: null,
    nudge: new EventTarget(),
  };
  const till = await openTill(shop, [syncRoutes], { sync });
  const state = async () => (await till.call(shop.cashier, 'GET /api/sync')).body;
  expect(await state()).toEqual({
    pending: 0,
    oldestPendingAt: null,
    connection: 'idle',
    rejectedReason: null,
    lastAttemptAt: null,
    lastSuccessAt: null,
    storageOk: true,
    catalogue: { appliedVersion: 0, lastPulledAt: null, lastRound: null },
  });

  const queue = (local_sequence: number, status: string) =>
    insertRow(shop.db, 'outbox', { local_sequence, created_at: `2026-01-0${local_sequence}`, status });
  queue(1, 'accepted');
  queue(3, 'pending');
  queue(2, 'pending');
  Object.assign(sync, { connection: 'rejected', rejectedReason: 'clock' });
  expect(await state()).toMatchObject({ pending: 2, oldestPendingAt: '2026-01-02', rejectedReason: 'clock' });
  sync.connection = 'offline';
  expect(await state()).toMatchObject({ connection: 'offline', rejectedReason: null });

  sync.staffRefusal = 'device_key_invalid';
  // The test's owner and cashier wait as well: the cloud has never heard of them.
  expect(await state()).toMatchObject({ staffRefusal: { code: 'device_key_invalid', waiting: 2 } });
});

test('anybody at the till can send what waits at once', async () => {
  const shop = openTestShop();
  const till = await openTill(shop, [syncRoutes]);
  expect((await till.call(shop.cashier, 'POST /api/sync/now')).body).toEqual({ ok: true });
  expect(till.nudges).toBe(1);
});
