import {
  chmodSync,
  closeSync,
  fsyncSync,
  linkSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';

const OWNER_ONLY = 0o600;

/** How Windows refuses it while a virus scanner or a backup program has one of the two files open. */
const HELD_BY_ANOTHER = ['EPERM', 'EACCES', 'EBUSY'];
/** Together a moment that nobody at the counter notices. */
const PAUSES_MS = [5, 10, 20, 40, 80];

/**
 * Writes or replaces a file that only its owner may read. A power cut leaves the old content or the new one,
 * never a part, and what is written here is on the disk before anything that is written afterwards.
 */
export function writePrivateFile(path: string, text: string): void {
  const unfinished = `${path}.new`;
  try {
    writeFileSync(unfinished, text, { mode: OWNER_ONLY, flush: true });
    moveIntoPlace(unfinished, path);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  // A file left over from an interrupted write has kept the mode it had.
  makePrivate(path);
  syncFolder(dirname(path));
}

/** Gives a finished file its name, and with it the place of an older one. */
export function moveIntoPlace(finished: string, path: string): void {
  for (let refused = 0; ; refused += 1) {
    try {
      renameSync(finished, path);
      return;
    } catch (error) {
      const pauseMs = PAUSES_MS[refused];
      const passes = HELD_BY_ANOTHER.includes((error as NodeJS.ErrnoException).code ?? '');
      if (!passes || pauseMs === undefined) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pauseMs);
    }
  }
}

/** Some file systems know no modes: there a file is as private as its folder. */
export function makePrivate(path: string): void {
  try {
    // A needless change would count as one: it would make an old database look younger than its copy.
    if ((statSync(path).mode & 0o777) !== OWNER_ONLY) chmodSync(path, OWNER_ONLY);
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
