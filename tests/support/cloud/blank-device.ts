import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { dbPath } from '@kavru/checkout-engine/devices/config-file';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { onTestFinished, vi } from 'vitest';
import { temporaryFolder } from '../temporary-folder.ts';

/** A device that is no till yet, for the rest of the test. Gives the path where its database belongs. */
export function blankDevice(): string {
  const folder = temporaryFolder();
  vi.stubEnv('KAVRU_CHECKOUT_DIR', folder);
  // New databases keep their key in a file then, and not in the secret store of whoever runs the test.
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  onTestFinished(() => {
    vi.unstubAllEnvs();
  });
  return dbPath();
}

/** The till's data as the next start finds it, until the end of the test. */
export function reopenTill(path: string): CheckoutEngine {
  const db = openDatabase(path);
  onTestFinished(() => db.close());
  return new CheckoutEngine(db);
}
