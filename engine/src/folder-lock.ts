import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { connect } from '@kavru/checkout-engine/store/connection';
import type { Connection } from '@kavru/checkout-engine/store/db';

/** Long enough for a predecessor that is stopping. */
const WAIT_MS = 4000;

/** A connection that nobody refers to would be collected, and its lock with it. */
const held: Connection[] = [];

/**
 * Takes the data folder, made on a first start, for as long as this process lives; false when another engine keeps it.
 * The lock is the system's own, on a database that stays empty: it ends with the process, however that ends.
 */
export function lockDataFolder(dataDir: string): boolean {
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  const lock = connect(join(dataDir, 'engine.lock'));
  try {
    lock.exec(`PRAGMA busy_timeout = ${WAIT_MS}; PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE`);
  } catch (error) {
    lock.close();
    if (error instanceof Error && 'code' in error && error.code === 'SQLITE_BUSY') return false;
    throw error;
  }
  held.push(lock);
  return true;
}
