import { createHash } from 'node:crypto';
import {
  closeSync,
  existsSync,
  openSync,
  readdirSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import type { Db } from './db.ts';
import { findExistingKey, keyPathFor, writeKeyFile } from './encryption-key.ts';
import { makePrivate, syncFolder } from './private-file.ts';

/** Version of this record's own form. */
const BACKUP_RECORD_VERSION = 1;
const HASHED_AT_ONCE_BYTES = 1024 * 1024;
/** At the end of a copy's name as long as it is being written. */
const UNFINISHED = '.unfinished';
/** A copy that nobody has written to for so long was broken off. */
const BROKEN_OFF_AFTER_MS = 60_000;

export interface BackupRecord {
  createdAt: string;
  /** The path of the copy. */
  sourcePath: string;
  sizeBytes: number;
  sha256: string;
  schemaVersion: number;
}

/** Writes an encrypted copy of the open database, with its key beside it when the key can be found. */
export function createBackup(db: Db, sourceDbPath: string, destPath: string): BackupRecord {
  writeCopy(db, destPath);
  const keyPath = keyPathFor(destPath);
  try {
    const key = findExistingKey(sourceDbPath);
    if (key) writeKeyFile(keyPath, key);
    return {
      ...sizeAndDigest(destPath),
      createdAt: new Date().toISOString(),
      sourcePath: destPath,
      schemaVersion: BACKUP_RECORD_VERSION,
    };
  } catch (error) {
    rmSync(keyPath, { force: true });
    rmSync(destPath, { force: true });
    throw error;
  }
}

/**
 * Writes a compact encrypted copy to a new file, which appears under its name when it is complete. What a failed
 * copy has written is deleted: on a full disk it would take the room that the next sale needs.
 */
export function writeCopy(db: Db, destPath: string): void {
  if (existsSync(destPath)) throw new Error(`a copy of the database already exists at ${destPath}`);
  removeBrokenOffCopies(dirname(destPath));
  const unfinished = `${destPath}.${process.pid}${UNFINISHED}`;
  try {
    db.run('VACUUM INTO ?', unfinished);
    makePrivate(unfinished);
    renameSync(unfinished, destPath);
  } catch (error) {
    removeUnfinished(unfinished);
    throw error;
  }
  syncFolder(dirname(destPath));
}

/** A power cut ends a copy without a chance to clean up, so the next one does. */
function removeBrokenOffCopies(folder: string): void {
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

/** In pieces, since a shop's database may be larger than the memory that is free. */
function sizeAndDigest(path: string): { sizeBytes: number; sha256: string } {
  const hash = createHash('sha256');
  const piece = Buffer.alloc(HASHED_AT_ONCE_BYTES);
  const file = openSync(path, 'r');
  try {
    let sizeBytes = 0;
    for (;;) {
      const read = readSync(file, piece);
      if (read === 0) return { sizeBytes, sha256: hash.digest('hex') };
      hash.update(piece.subarray(0, read));
      sizeBytes += read;
    }
  } finally {
    closeSync(file);
  }
}
