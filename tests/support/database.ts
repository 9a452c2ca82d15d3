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
import { temporaryFolder } from './temporary-folder.ts';

export interface TestDatabase {
  db: Connection;
  /** The file in a folder of its own, with its key beside it: `openDatabase(path)` opens it again. */
  path: string;
}

const STORE_SOURCES = fileURLToPath(new URL('../../packages/checkout-engine/src/store', import.meta.url));
const FILE_NAME = 'checkout.db';

const open: Connection[] = [];
let template: string | undefined;

afterAll(() => {
  for (const db of open) db.close();
});

/**
 * A new encrypted database with the whole schema and no rows of a shop. It is closed and deleted at the end of the
 * test file.
 */
export function openTestDatabase(): TestDatabase {
  template ??= migratedTemplate();
  const path = join(temporaryFolder(), FILE_NAME);
  copyFileSync(template, path);
  copyFileSync(keyPathFor(template), keyPathFor(path));
  const db = openDatabase(path);
  open.push(db);
  // Nothing here has to survive a power cut.
  db.exec('PRAGMA synchronous = OFF');
  return { db, path };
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
