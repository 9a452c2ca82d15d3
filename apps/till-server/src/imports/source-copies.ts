import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';

const FILE_NAME_MAX_BYTES = 255;

/** Keeps what the merchant handed in beside the database, for whoever later asks where a balance came from. */
export function keepSource(dbPath: string, sourceName: string, csvText: string): string {
  const folder = join(dirname(dbPath), 'migrations');
  const name = `${sha256Hex(csvText)}-${sourceName.replace(/[^A-Za-z0-9_.-]/gu, '_')}`;
  const path = join(folder, name.slice(0, FILE_NAME_MAX_BYTES));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path, csvText, { mode: 0o600, flush: true });
  return path;
}
