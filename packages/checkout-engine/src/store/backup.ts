import { createHash } from 'node:crypto';
import { createReadStream, rmSync } from 'node:fs';
import { beginCopy, COPY_INTO } from './database-copy.ts';
import { findExistingKey, keyPathFor, writeKeyFile } from './encryption-key.ts';
import { readAside } from './second-connection.ts';

/** Version of this record's own form. */
const BACKUP_RECORD_VERSION = 1;
const HASHED_AT_ONCE_BYTES = 1024 * 1024;

export interface BackupRecord {
  createdAt: string;
  /** The path of the copy. */
  sourcePath: string;
  sizeBytes: number;
  sha256: string;
  schemaVersion: number;
}

/**
 * Writes an encrypted copy of the open database, with its key beside it when the key can be found. What is sold
 * meanwhile is not in it.
 */
export async function createBackup(sourceDbPath: string, destPath: string): Promise<BackupRecord> {
  const createdAt = new Date().toISOString();
  const copy = beginCopy(destPath);
  try {
    const copied = await readAside(sourceDbPath, COPY_INTO, copy.unfinished);
    if ('failure' in copied) throw Object.assign(new Error(), copied.failure);
    copy.finish();
  } catch (error) {
    copy.giveUp();
    throw error;
  }
  const keyPath = keyPathFor(destPath);
  try {
    const key = findExistingKey(sourceDbPath);
    if (key) writeKeyFile(keyPath, key);
    return {
      ...(await sizeAndDigest(destPath)),
      createdAt,
      sourcePath: destPath,
      schemaVersion: BACKUP_RECORD_VERSION,
    };
  } catch (error) {
    rmSync(keyPath, { force: true });
    rmSync(destPath, { force: true });
    throw error;
  }
}

/** In pieces, since a shop's database may be larger than the memory that is free. */
export async function sizeAndDigest(path: string): Promise<{ sizeBytes: number; sha256: string }> {
  const hash = createHash('sha256');
  let sizeBytes = 0;
  for await (const piece of createReadStream(path, { highWaterMark: HASHED_AT_ONCE_BYTES })) {
    hash.update(piece);
    sizeBytes += piece.length;
  }
  return { sizeBytes, sha256: hash.digest('hex') };
}
