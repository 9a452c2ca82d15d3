import { existsSync, readdirSync, rmSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Db } from './db.ts';
import { makePrivate, moveIntoPlace, syncFolder } from './private-file.ts';

/** At the end of a copy's name as long as it is being written. */
const UNFINISHED = '.unfinished';
/** A copy that nobody has written to for so long was broken off. */
const BROKEN_OFF_AFTER_MS = 60_000;

export const COPY_INTO = 'VACUUM INTO ?';

/**
 * A compact encrypted copy is written to a new file, which appears under its name when it is complete. What a failed
 * copy has written is deleted: on a full disk it would take the room that the next sale needs.
 */
export function beginCopy(destPath: string) {
  if (existsSync(destPath)) throw new Error(`a copy of the database already exists at ${destPath}`);
  removeBrokenOffCopies(dirname(destPath));
  const unfinished = `${destPath}.${process.pid}${UNFINISHED}`;
  return {
    unfinished,
    finish(): void {
      makePrivate(unfinished);
      moveIntoPlace(unfinished, destPath);
      syncFolder(dirname(destPath));
    },
    giveUp: () => removeUnfinished(unfinished),
  };
}

/** At once, for a till that does not sell yet. */
export function writeCopy(db: Db, destPath: string): void {
  const copy = beginCopy(destPath);
  try {
    db.run(COPY_INTO, copy.unfinished);
    copy.finish();
  } catch (error) {
    copy.giveUp();
    throw error;
  }
}

/** A power cut ends a copy without a chance to clean up, so the next one does, or the next start. */
export function removeBrokenOffCopies(folder: string): void {
  try {
    const unfinished = readdirSync(folder).filter((name) => name.endsWith(UNFINISHED));
    for (const path of unfinished.map((name) => join(folder, name))) {
      if (Date.now() - statSync(path).mtimeMs > BROKEN_OFF_AFTER_MS) removeUnfinished(path);
    }
  } catch {
    // They only cost room. A folder that cannot be used fails the copy itself.
  }
}

function removeUnfinished(path: string): void {
  for (const part of ['', '-journal']) rmSync(path + part, { force: true });
}
