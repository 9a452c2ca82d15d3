import {
  chmodSync,
  closeSync,
  fsyncSync,
  linkSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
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
  // A file left over from an interrupted write has kept the mode it had.
  makePrivate(path);
  syncFolder(dirname(path));
}

/** Some file systems know no modes: there a file is as private as its folder. */
export function makePrivate(path: string): void {
  try {
    chmodSync(path, OWNER_ONLY);
  } catch {
    // Nothing better can be done.
  }
}

/**
 * Writes a private file that must never take another's place. The answer is false when there is one already, even
 * if another process has made it this very moment.
 */
export function createPrivateFile(path: string, text: string): boolean {
  const unfinished = `${path}.${process.pid}.new`;
  try {
    writeFileSync(unfinished, text, { mode: OWNER_ONLY, flush: true });
    linkSync(unfinished, path);
    syncFolder(dirname(path));
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    // Memory cards and some phones allow no second name for a file, which is what makes this safe.
    writePrivateFile(path, text);
  } finally {
    rmSync(unfinished, { force: true });
  }
  return true;
}

/** Brings the names in a folder to the disk, as `flush` does with what a file holds. */
export function syncFolder(path: string): void {
  try {
    const folder = openSync(path, 'r');
    try {
      fsyncSync(folder);
    } finally {
      closeSync(folder);
    }
  } catch {
    // Some systems cannot do this with a folder.
  }
}
