/*
 * Runs three small services through `runWhileOpen` on a real server, whose first port is taken,
 * and compares one shared list of steps. Each start and stop writes into that list, as does the
 * error callback, so it proves order as well as number.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { expect, it } from 'vitest';
import { type BackgroundService, runWhileOpen } from './background-services.ts';

it('starts its background work once, also after a taken port, and ends all of it when one part fails', async () => {
  const steps: string[] = [];
  const service = (name: string): BackgroundService => ({
    name,
    start: () => steps.push(`start ${name}`),
    stop: async () => {
      // The delay shows that `stopped` waits for slow stops. It also puts the kitchen's immediate
      // rejection ahead of both "stopped" steps.
      await new Promise((resolve) => setTimeout(resolve, 10));
      steps.push(`stopped ${name}`);
    },
  });
  const failing: BackgroundService = {
    name: 'kitchen',
    start: () => {
      throw new Error('no kitchen');
    },
    stop: () => Promise.reject(new Error('still no kitchen')),
  };
  const taken = createServer().listen(0, '127.0.0.1');
  await once(taken, 'listening');

  const server = createServer();
  const stopped = runWhileOpen(server, [service('printing'), failing, service('notices')], (where, error) =>
    steps.push(`${where}: ${(error as Error).message}`),
  );
  // The port is in use, so this ends in `error` without `listening`, and must start nothing.
  server.listen(taken.address() as { port: number });
  await once(server, 'error');
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  server.close();
  await stopped;
  taken.close();

  expect(steps).toEqual([
    'start printing',
    'kitchen: no kitchen',
    'start notices',
    'kitchen: still no kitchen',
    'stopped printing',
    'stopped notices',
  ]);
});
