import type { Server } from 'node:http';
import type { Till } from './http/route-context.ts';
import { RECEIPT_PRINTER } from './printing/queue/print-job.ts';
import { type PrinterAddress, PrintQueue } from './printing/queue/print-queue.ts';
import { PRINT_TIMEOUT_MS } from './printing/queue/printer-transport.ts';
import { loadKitchenSettings, stationSettings } from './printing/settings/kitchen-settings.ts';
import { loadPrinterSettings } from './printing/settings/printer-settings.ts';
import { startRetentionJob } from './privacy/retention-job.ts';

const MINUTE_MS = 60_000;

/** What works beside the requests for as long as the till is open. */
export interface BackgroundService {
  /** How the error log calls a failure of its start or its end. */
  name: string;
  start(): unknown;
  stop(): unknown;
}

/** In the order in which they start, and stop. An area that brings a service adds it here. */
export function backgroundServices({ engine, config, printQueue }: Till): BackgroundService[] {
  let stopRetentionJob = (): void => {};
  return [
    { name: 'print queue', start: () => printQueue.start(), stop: () => printQueue.stop() },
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
    kitchenStaleMs: () => loadKitchenSettings(dbPath).autoSendWindowMin * MINUTE_MS,
  });
}

/** Where a destination prints by the settings of this moment; null without a printer. */
export function resolveDestination(dbPath: string, destination: string): PrinterAddress | null {
  const { host, port } = printerOf(dbPath, destination);
  return host ? { host, port, timeoutMs: PRINT_TIMEOUT_MS } : null;
}

function printerOf(dbPath: string, destination: string): { host: string | null; port: number } {
  if (destination === RECEIPT_PRINTER) return loadPrinterSettings(dbPath);
  const station = stationSettings(loadKitchenSettings(dbPath), destination);
  return station?.enabled ? station : { host: null, port: 0 };
}
