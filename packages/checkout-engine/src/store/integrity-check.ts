import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';
import { unlockingOf } from './open-database.ts';

export interface IntegrityCheck {
  ok: boolean;
  /** "ok", or what is wrong. */
  detail: string;
}

/** A text, since a worker's own file would have to exist beside the bundled program too. */
const WORKER = `
  const { parentPort, workerData } = require('node:worker_threads');
  const Database = require(workerData.library);
  const database = new Database(workerData.dbPath, { readonly: true });
  database.exec(workerData.unlock);
  let lines;
  try {
    lines = database.pragma('integrity_check').map((row) => row.integrity_check);
  } catch (error) {
    lines = [error.message];
  }
  database.close();
  parentPort.postMessage(lines);
`;

/**
 * Whether the file of an open database is sound. That reads all of it, which takes seconds once a shop is a year old,
 * so a thread of its own does it while the till goes on selling.
 */
export async function integrityCheck(dbPath: string): Promise<IntegrityCheck> {
  const unlock = unlockingOf(dbPath);
  if (!unlock) throw new Error(`only an open database can be checked, not ${dbPath}`);
  const library = createRequire(import.meta.url).resolve('better-sqlite3-multiple-ciphers');
  const worker = new Worker(WORKER, { eval: true, workerData: { library, dbPath, unlock } });
  // A till that ends does not wait for it.
  worker.unref();
  const lines = await new Promise<string[]>((resolve, reject) => {
    worker.once('message', resolve).once('error', reject);
  });
  const detail = lines.join('; ');
  return { ok: detail === 'ok', detail };
}
