import { createRequire } from 'node:module';
import { Worker } from 'node:worker_threads';
import type { SqlValue } from './db.ts';
import { unlockingOf } from './open-database.ts';

/** What the statement gave, or how the database refused it. */
export type Outcome<Row> = { rows: Row[] } | { failure: { message: string; code: unknown } };

/** A text, since a worker's own file would have to exist beside the bundled program too. */
const WORKER = `
  const { parentPort, workerData: { library, dbPath, unlock, sql, params } } = require('node:worker_threads');
  const Database = require(library);
  const database = new Database(dbPath, { readonly: true });
  database.exec(unlock);
  let outcome = { rows: [] };
  try {
    const statement = database.prepare(sql);
    if (statement.reader) outcome.rows = statement.all(...params);
    else statement.run(...params);
  } catch ({ message, code }) {
    outcome = { failure: { message, code } };
  }
  database.close();
  parentPort.postMessage(outcome);
`;

/**
 * Runs one statement that reads all of an open database, which takes a minute once a shop is a year old. A thread of
 * its own does it while the till goes on selling, and sees the shop as it was when the statement began.
 */
export async function readAside<Row>(
  dbPath: string,
  sql: string,
  ...params: SqlValue[]
): Promise<Outcome<Row>> {
  const unlock = unlockingOf(dbPath);
  if (!unlock) throw new Error(`only an open database can be read aside, not ${dbPath}`);
  const library = createRequire(import.meta.url).resolve('better-sqlite3-multiple-ciphers');
  const worker = new Worker(WORKER, { eval: true, workerData: { library, dbPath, unlock, sql, params } });
  // A till that ends does not wait for it.
  worker.unref();
  return new Promise((resolve, reject) => {
    worker.once('message', resolve).once('error', reject);
  });
}
