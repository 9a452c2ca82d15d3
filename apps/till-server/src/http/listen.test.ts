/*
 * Checks that `listenNear` settles for a free port when the wanted one is refused with EACCES.
 */
import { createServer } from 'node:http';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listenNear } from './listen.ts';

test('a port that the system keeps for itself leads to another one', async () => {
  const server = createServer();
  onTestFinished(() => void server.close());
  // Windows refuses the ports of its own list in this way.
  vi.spyOn(server, 'listen').mockImplementationOnce(() => {
    const refusal = Object.assign(new Error('permission denied'), { code: 'EACCES' });
    // `once` is waiting for 'listening' and rejects on this event. The retry then meets the real
    // `listen`, as the mock serves one call.
    process.nextTick(() => server.emit('error', refusal));
    return server;
  });
  expect(await listenNear(server, 4317)).not.toBe(4317);
});
