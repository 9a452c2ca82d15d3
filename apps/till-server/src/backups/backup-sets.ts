import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { type BackupRecord, createBackup } from '@kavru/checkout-engine/store/backup';
import { keyPathFor } from '@kavru/checkout-engine/store/encryption-key';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import { isRecord } from '@kavru/domain/json-values';
import { HttpError } from '../http/http-error.ts';

// A set is the encrypted database, its key, and which till it was. The cloud's credential and the device's settings stay out.

const SET_PREFIX = 'kavru-backup-';
const MANIFEST_SUFFIX = '.manifest.json';

export interface BackupSet {
  name: string;
  /** Path of the copied database. */
  dbFile: string;
  manifest: BackupRecord;
}

/** Writes a whole set or nothing: what a failed one left behind would take the room that the next sale needs. */
export async function writeBackupSet(config: DeviceConfig, dir: string): Promise<BackupSet> {
  mkdirSync(dir, { recursive: true, mode: 0o700 });
  const name = `${SET_PREFIX}${compactTime(new Date())}`;
  const dbFile = join(dir, `${name}.db`);
  const manifestFile = join(dir, name + MANIFEST_SUFFIX);
  const deviceFile = join(dir, `${name}.device.json`);

  if (existsSync(dbFile)) throw new HttpError(409, 'backup_exists', 'a backup of this second already exists');
  // It cleans up after itself.
  const manifest = await createBackup(config.dbPath, dbFile);
  const copied = [dbFile, keyPathFor(dbFile)].filter((path) => existsSync(path));
  try {
    writePrivateFile(manifestFile, JSON.stringify(manifest, null, 2));
    writePrivateFile(deviceFile, JSON.stringify(withoutSession(config), null, 2));
    return { name, dbFile, manifest };
  } catch (error) {
    for (const path of [...copied, manifestFile, deviceFile]) rmSync(path, { force: true });
    throw error;
  }
}

/** 20260115T143000Z */
function compactTime(at: Date): string {
  return at.toISOString().replace(/[-:]|\.[0-9]+/g, '');
}

function withoutSession(config: DeviceConfig): DeviceConfig {
  const { activeSessionId: _session, activeSessionExpiresAt: _expiry, ...device } = config;
  return { ...device, activeSessionId: null, activeSessionExpiresAt: null };
}

/** Newest first. A set that is incomplete or cannot be read is left out. */
export function listBackupSets(dir: string): BackupSet[] {
  if (!existsSync(dir)) return [];
  return readdirSync(dir)
    .filter((file) => file.startsWith(SET_PREFIX) && file.endsWith(MANIFEST_SUFFIX))
    .flatMap((file) => readSet(dir, file.slice(0, -MANIFEST_SUFFIX.length)) ?? [])
    .sort((a, b) => newestFirst(a.manifest.createdAt, b.manifest.createdAt));
}

function newestFirst(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? 1 : -1;
}

function readSet(dir: string, name: string): BackupSet | null {
  const dbFile = join(dir, `${name}.db`);
  if (!existsSync(dbFile)) return null;
  try {
    const manifest: unknown = JSON.parse(readFileSync(join(dir, name + MANIFEST_SUFFIX), 'utf8'));
    if (!isRecord(manifest)) return null;
    // Without a time it comes last instead of upsetting the order of the others.
    const createdAt = typeof manifest.createdAt === 'string' ? manifest.createdAt : '';
    return { name, dbFile, manifest: { ...(manifest as unknown as BackupRecord), createdAt } };
  } catch {
    return null;
  }
}
