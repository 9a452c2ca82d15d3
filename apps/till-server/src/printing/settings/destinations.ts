import { RECEIPT_PRINTER } from '../queue/print-job.ts';
import type { PrinterAddress } from '../queue/print-queue.ts';
import { PRINT_TIMEOUT_MS } from '../queue/printer-transport.ts';
import { loadKitchenSettings, stationSettings } from './kitchen-settings.ts';
import { loadPrinterSettings } from './printer-settings.ts';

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
