import type { Server } from 'node:http';
import type { Till } from './http/route-context.ts';
import { autoSendWindowMs } from './kitchen/kitchen-till.ts';
import { kitchenQueueHooks } from './kitchen/queue-hooks.ts';
import { PrintQueue } from './printing/queue/print-queue.ts';
import { resolveDestination } from './printing/settings/destinations.ts';
import { startRetentionJob } from './privacy/retention-job.ts';

/** What works beside the requests for as long as the till is open. */
export interface BackgroundService {
  /** How the error log calls a failure of its start or its end. */
  name: string;
  start(): unknown;
  stop(): unknown;
}

/** In the order in which they start; they stop side by side. An area that brings a service adds it here. */
export function backgroundServices({
  engine,
  config,
  printQueue,
  kitchen,
  notices,
  shopNetwork,
  hubLink,
}: Till): BackgroundService[] {
  let stopRetentionJob = (): void => {};
  return [
    { name: 'print queue', start: () => printQueue.start(), stop: () => printQueue.stop() },
    { name: 'kitchen reconciliation', start: () => kitchen.reconcile({ slips: true }), stop: () => {} },
    { name: 'shop network', start: () => shopNetwork.apply(), stop: () => shopNetwork.stop() },
    { name: 'hub link', start: () => hubLink.start(), stop: () => hubLink.stop() },
    { name: 'notify dispatcher', start: () => notices?.start(), stop: () => notices?.stop() },
    {
      name: 'retention job',
      start: () => {
        stopRetentionJob = startRetentionJob(engine, config);
      },
      stop: () => stopRetentionJob(),
    },
  ];
}

/**
 * Starts the services when the server listens, and stops them when it has closed. One that fails is recorded and
 * holds up neither the others nor the till. Resolves when all have stopped.
 */
export function runWhileOpen(
  server: Server,
  services: readonly BackgroundService[],
  recordError: (where: string, error: unknown) => void,
): Promise<void> {
  const run = async (name: string, step: () => unknown): Promise<void> => {
    try {
      await step();
    } catch (error) {
      recordError(name, error);
    }
  };
  server.once('listening', () => {
    for (const { name, start } of services) void run(name, start);
  });
  return new Promise((resolve) => {
    server.once('close', async () => {
      await Promise.all(services.map(({ name, stop }) => run(name, stop)));
      resolve();
    });
  });
}

/** The one print queue of a till, over the printers that the device's settings name. */
export function createPrintQueue({ engine, config }: Pick<Till, 'engine' | 'config'>): PrintQueue {
  const { tenantId, dbPath } = config;
  return new PrintQueue(engine.db, {
    tenantId,
    resolveDestination: (destination) => resolveDestination(dbPath, destination),
    kitchenStaleMs: () => autoSendWindowMs({ engine, config }),
    ...kitchenQueueHooks(engine),
  });
}
