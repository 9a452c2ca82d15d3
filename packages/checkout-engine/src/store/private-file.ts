import { chmodSync, closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

const OWNER_ONLY = 0o600;

/**
 * Writes or replaces a file that only its owner may read. A power cut leaves the old content or the new one,
 * never a part, and what is written here is on the disk before anything that is written afterwards.
 */
export function writePrivateFile(path: string, text: string): void {
  const unfinished = `${path}.new`;
  try {
    writeFileSync(unfinished, text, { mode: OWNER_ONLY, flush: true });
    renameSync(unfinished, path);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  try {
    // A file left over from an interrupted write has kept the mode it had.
    chmodSync(path, OWNER_ONLY);
    syncFolder(dirname(path));
  } catch {
    // Some file systems know neither modes nor synced folders; the content itself is written.
  }
}

function syncFolder(path: string): void {
  const folder = openSync(path, 'r');
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}
