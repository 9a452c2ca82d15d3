import { createHash, randomBytes } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { keyPathFor, writeKeyFile } from '@kavru/checkout-engine/store/encryption-key';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { afterAll } from 'vitest';

export interface TestDatabase {
  db: Connection;
  /** The file in a folder of its own, with its key beside it: `openDatabase(path)` opens it again. */
  path: string;
  close(): void;
}

const STORE_SOURCES = fileURLToPath(new URL('../../packages/checkout-engine/src/store', import.meta.url));
const FILE_NAME = 'checkout.db';

const open = new Set<TestDatabase>();
let template: string | undefined;

afterAll(() => {
  for (const database of open) database.close();
});

/**
 * A new encrypted database with the whole schema and no rows of a shop. What a test leaves open is closed
 * and deleted at the end of its file.
 */
export function openTestDatabase(): TestDatabase {
  template ??= migratedTemplate();
  const folder = mkdtempSync(join(tmpdir(), 'kavru-test-'));
  const path = join(folder, FILE_NAME);
  copyFileSync(template, path);
  copyFileSync(keyPathFor(template), keyPathFor(path));
  const db = openDatabase(path);
  // Nothing here has to survive a power cut.
  db.exec('PRAGMA synchronous = OFF');
  const database = {
    db,
    path,
    close() {
      if (!open.delete(database)) return;
      db.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
  open.add(database);
  return database;
}

/**
 * Migrating takes much longer than copying, so one file is kept for as long as the store's sources stay the same.
 * Test processes that make it at the same time do not meet: it appears under its name when it is complete.
 */
function migratedTemplate(): string {
  const folder = join(tmpdir(), `kavru-test-template-${digestOfStoreSources()}`);
  const path = join(folder, FILE_NAME);
  if (existsSync(path)) return path;

  const unfinished = mkdtempSync(`${folder}-`);
  const unfinishedPath = join(unfinished, FILE_NAME);
  // A key file keeps the tests away from the secret store of whoever runs them.
  writeKeyFile(keyPathFor(unfinishedPath), randomBytes(32));
  openDatabase(unfinishedPath).close();
  try {
    renameSync(unfinished, folder);
  } catch (error) {
    rmSync(unfinished, { recursive: true, force: true });
    if (!existsSync(path)) throw error;
  }
  return path;
}

function digestOfStoreSources(): string {
  const hash = createHash('sha256');
  const sources = readdirSync(STORE_SOURCES, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .sort();
  for (const name of sources) hash.update(name).update(readFileSync(join(STORE_SOURCES, name)));
  return hash.digest('hex').slice(0, 16);
}
