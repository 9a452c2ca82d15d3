import { existsSync, mkdirSync, renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { CloudDeviceKey } from '@kavru/checkout-engine/devices/cloud-key';
import { configPath, type DeviceConfig, saveConfig } from '@kavru/checkout-engine/devices/config-file';
import { findExistingKey, keyPathFor, writeKeyFile } from '@kavru/checkout-engine/store/encryption-key';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { credentialPathFor, saveDeviceCredential } from '../device-credential.ts';

/** Where a till stands: its shop, outlet and register, and itself. */
export interface TillIds {
  tenantId: string;
  legalEntityId: string;
  outletId: string;
  registerId: string;
  deviceId: string;
  deviceEpoch: string;
}

/** What the cloud calls the shop, and one of several outlets. */
export interface ShopNames {
  tenantName?: string | undefined;
  outletName?: string | null | undefined;
}

/** What the cloud and the device agreed on when it was taken in. */
export interface TillSecrets {
  deviceSecret: string;
  proofKey: CloudDeviceKey;
}

/**
 * Opens the database of a device that the cloud has just taken in, makes it this till's, and hands it over to be
 * filled. The till itself opens the database again, so it is closed here whatever happens.
 */
export async function inNewDatabase<Result>(
  dbPath: string,
  ids: TillIds,
  secrets: TillSecrets,
  fill: (engine: CheckoutEngine) => Result | Promise<Result>,
): Promise<Result> {
  setUnfinishedSetupAside(dbPath);
  const db = openDatabase(dbPath);
  try {
    saveDeviceCredential(dbPath, { deviceId: ids.deviceId, secret: secrets.deviceSecret });
    const engine = new CheckoutEngine(db);
    engine.enrollDevice({ ...ids, enrolledAt: new Date().toISOString(), revokedAt: null });
    engine.saveCloudDeviceKey(ids.deviceId, secrets.proofKey, { registered: true });
    return await fill(engine);
  } finally {
    db.close();
  }
}

/** The last step: from now on the device is a till, and starts as one. */
export function finishShop(
  dbPath: string,
  ids: TillIds & Pick<DeviceConfig, 'staffId' | 'taxCategoryId'>,
): DeviceConfig {
  const config: DeviceConfig = {
    tenantId: ids.tenantId,
    legalEntityId: ids.legalEntityId,
    outletId: ids.outletId,
    registerId: ids.registerId,
    deviceId: ids.deviceId,
    deviceEpoch: ids.deviceEpoch,
    staffId: ids.staffId,
    taxCategoryId: ids.taxCategoryId,
    dbPath,
    lastSyncAt: null,
    activeSessionId: null,
    activeSessionExpiresAt: null,
  };
  saveConfig(config);
  return config;
}

const MAX_FOLDERS = 1000;

/**
 * A setup that broke off has left a database with another device and owner in it. It is moved into a folder of
 * its own, with everything that is needed to read it, and nothing is deleted.
 */
function setUnfinishedSetupAside(dbPath: string): void {
  if (existsSync(configPath()) || !existsSync(dbPath)) return;
  const moved = join(folderForLeftovers(dbPath), basename(dbPath));
  mkdirSync(dirname(moved), { recursive: true, mode: 0o700 });

  moveIfThere(keyPathFor(dbPath), keyPathFor(moved));
  if (!existsSync(keyPathFor(moved))) {
    // The system's key store knows the key only under the old path.
    const key = findExistingKey(dbPath);
    if (key) writeKeyFile(keyPathFor(moved), key);
  }
  moveIfThere(credentialPathFor(dbPath), credentialPathFor(moved));
  for (const log of ['-wal', '-shm', '-journal']) moveIfThere(dbPath + log, moved + log);
  // The database goes last: as long as it is in its place, the next attempt completes an interrupted move.
  renameSync(dbPath, moved);
}

/** The first one without a database, which may hold the other files of an interrupted move. */
function folderForLeftovers(dbPath: string): string {
  for (let n = 1; n <= MAX_FOLDERS; n += 1) {
    const folder = join(dirname(dbPath), `unfinished-setup-${n}`);
    if (!existsSync(join(folder, basename(dbPath)))) return folder;
  }
  throw new Error(`${MAX_FOLDERS} unfinished setups lie beside ${dbPath}`);
}

function moveIfThere(from: string, to: string): void {
  if (existsSync(from)) renameSync(from, to);
}
