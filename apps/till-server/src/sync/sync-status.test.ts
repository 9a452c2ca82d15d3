import type { CatalogueSyncResult } from '@kavru/checkout-cli/catalogue-sync';
import { CloudCallError } from '@kavru/checkout-cli/cloud-errors';
import type { MultiTillResult } from '@kavru/checkout-cli/multi-till/pass';
import type { PushSummary } from '@kavru/checkout-cli/outbox-push';
import { loadConfig, saveConfig } from '@kavru/checkout-engine/devices/config-file';
import { blankDevice } from '@kavru/tests/support/cloud/blank-device';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { newSyncStatus, noteCatalogue, notePush, noteStaff, type SyncStatus } from './sync-status.ts';

const YESTERDAY = '2026-01-14T20:00:00.000Z';
const config = openTestShop().config;

const push = (summary: Partial<PushSummary>): PushSummary => ({
  pushed: 0,
  accepted: 0,
  alreadyAccepted: 0,
  quarantined: 0,
  retryable: 0,
  cafeDeferred: 0,
  delivered: true,
  ...summary,
});

const nothing = push({});
const refused = push({
  pushed: 2,
  retryable: 2,
  transport: 'answered',
  retryableReason: 'device_auth_required',
});
const throttled = push({ pushed: 2, retryable: 2, transport: 'throttled' });
const lost = push({ pushed: 2, retryable: 2, transport: 'unreachable' });
const half = push({ pushed: 2, retryable: 1, quarantined: 1, transport: 'answered' });

it.each<[string, PushSummary[], SyncStatus['connection'], string | null]>([
  ['a till that has nothing to say yet', [nothing], 'idle', null],
  ['a cloud that refuses everything', [refused], 'rejected', 'device_auth_required'],
  ['a cloud that asks for patience', [refused, throttled, nothing], 'throttled', 'device_auth_required'],
  ['no internet', [lost], 'offline', null],
  ['a cloud that takes something', [refused, half], 'online', 'device_auth_required'],
])('tells %s from the others', (_name, pushes, connection, rejectedReason) => {
  blankDevice();
  saveConfig({ ...config, registerId: 'changed meanwhile' });
  const sync = newSyncStatus(YESTERDAY);
  for (const summary of pushes) notePush(sync, summary, config);

  expect(sync).toMatchObject({ connection, rejectedReason, lastAttemptAt: expect.any(String) });
  const taken = connection === 'online';
  expect(sync.lastSuccessAt).toBe(taken ? sync.lastAttemptAt : YESTERDAY);
  expect(loadConfig()).toEqual({
    ...config,
    registerId: 'changed meanwhile',
    lastSyncAt: taken ? sync.lastAttemptAt : null,
  });
});

it('says that the cloud refuses the changes of staff, until it is known to take them', () => {
  const sync = newSyncStatus(null);
  const pass = (result: Partial<MultiTillResult>) => {
    noteStaff(sync, { deviceCount: 2, ...result } as MultiTillResult);
    return sync.staffRefusal;
  };
  const clock = new CloudCallError(403, 'device_proof_invalid');
  expect([pass({ staffRefusal: clock }), pass({ deviceCount: null }), pass({})]).toEqual([
    'device_key_invalid',
    'device_key_invalid',
    undefined,
  ]);
});

it('remembers when the cloud last changed a product', () => {
  const exchange = { ok: true, applied: 0, conflicts: 1 } as CatalogueSyncResult;
  const sync = newSyncStatus(null);
  noteCatalogue(sync, exchange);
  expect(sync.catalogue).toMatchObject({ ok: true, error: null, conflicts: 1, lastChangeAt: null });
  noteCatalogue(sync, { ...exchange, applied: 3 });
  const changedAt = sync.catalogue?.at;
  noteCatalogue(sync, { ...exchange, ok: false, error: 'unreachable' });
  expect(sync.catalogue).toMatchObject({ ok: false, error: 'unreachable', lastChangeAt: changedAt });
});
