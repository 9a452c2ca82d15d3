import { once } from 'node:events';
import { rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { connect } from 'node:net';
import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { activateDevice } from '@kavru/checkout-cli/provisioning/activate-shop';
import { blankDevice, reopenTill } from '@kavru/tests/support/cloud/blank-device';
import { type ScriptedCloud, startScriptedCloud } from '@kavru/tests/support/cloud/scripted-cloud';
import { beforeEach, expect, it, vi } from 'vitest';
import { recentErrors } from './diagnostics/error-log.ts';
import { listen } from './http/listen.ts';
import { startTill, TillNotProvisionedError } from './start-till.ts';

const PUSH = 'POST /v1/sync/push';

let cloud: ScriptedCloud;
let path: string;

beforeEach(async () => {
  cloud = await startScriptedCloud();
  path = blankDevice();
});

const activate = () =>
  activateDevice(new CloudClient(cloud.url), path, cloud.issueActivationCode(), { ownerPin: '4711' });

const start = (port: number, portFallback = true) =>
  startTill({
    port,
    portFallback,
    cloudUrl: cloud.url,
    storeName: 'Épicerie du Port',
    staticDir: '',
    kdsStaticDir: '/nowhere',
  });

it('does not start on a device that belongs to no shop', async () => {
  await expect(start(0)).rejects.toThrow(new TillNotProvisionedError('device not provisioned'));
});

it.each([
  ['vanished', (database: string) => rmSync(database)],
  ['is empty', (database: string) => writeFileSync(database, '')],
])('does not pass for a till without a past when its database %s', async (_how, lose) => {
  await activate();
  lose(path);
  await expect(start(0)).rejects.toThrow(`database ${path} not found`);
});

it('opens beside another program on its port, unless it must not, and without its screens', async () => {
  await activate();
  const other = createServer();
  const port = await listen(other, 0);
  await expect(start(port, false)).rejects.toThrow('EADDRINUSE');

  const till = await start(port);
  other.close();
  expect(till.port).not.toBe(port);
  const page = await fetch(`${till.url}/package.json`);
  expect([page.status, await page.json()]).toEqual([404, { error: 'not_found' }]);
  await till.stop();
});

it('writes down what the cloud has taken before it stops', async () => {
  const { tenantId, deviceId } = await activate();
  const engine = reopenTill(path);
  const event = { tenantId, deviceId, aggregateId: 'a', eventType: 'test.happened', payload: {} };
  engine.enqueueOutboxEvent({ ...event, occurredAt: '2026-01-15T11:00:00.000Z' });
  cloud.next(PUSH, { delayMs: 300 });

  const till = await start(0);
  await cloud.waitForRequests(PUSH, 1);
  await till.stop();
  expect(engine.countPendingOutbox()).toBe(0);
  await expect(fetch(till.url)).rejects.toThrow('fetch failed');
});

it('answers the request under way and stops, although that screen keeps asking', async () => {
  await activate();
  const till = await start(0);
  const screen = connect(till.port, '127.0.0.1').on('error', () => {});
  const head =
    'POST /api/logout HTTP/1.1\r\nhost: localhost\r\ncontent-type: application/json\r\ncontent-length: 2';
  screen.write(`${head}\r\nexpect: 100-continue\r\n\r\n`);
  await once(screen, 'data');

  const stopped = till.stop();
  await vi.waitFor(() => expect(fetch(till.url)).rejects.toThrow('fetch failed'), 10_000);
  screen.write('{}');
  expect(String(await once(screen, 'data'))).toContain('200 OK');
  const asking = setInterval(() => screen.write(`${head}\r\n\r\n{}`), 200);
  await stopped.finally(() => clearInterval(asking));
});

it('keeps a failure of the sync in the log that support reads', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await activate();
  reopenTill(path).db.run('ALTER TABLE outbox RENAME COLUMN payload_json TO lost');
  await (await start(0)).stop();
  expect(recentErrors().map(({ where }) => where)).toContain('sync push');
});
