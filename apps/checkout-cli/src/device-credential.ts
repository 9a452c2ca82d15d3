import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { findExistingKey } from '@kavru/checkout-engine/store/encryption-key';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';

/** With what this till shows itself to the cloud. */
export interface DeviceCredential {
  readonly deviceId: string;
  readonly secret: string;
}

/** The secret, sealed with a key that only the holder of the database's key can make. Bytes are in base64. */
interface CredentialFile {
  v: number;
  deviceId: string;
  iv: string;
  tag: string;
  ct: string;
}

export class DeviceCredentialUnavailableError extends Error {}

const FILE_VERSION = 1;
const CIPHER = 'aes-256-gcm';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;
/** Sets this key apart from every other one that is ever made from the database's key. */
const KEY_PURPOSE = 'kavru-device-credential/v1';

/** By database path, for the whole process. */
const loaded = new Map<string, DeviceCredential>();

export function credentialPathFor(dbPath: string): string {
  return `${dbPath}.credential`;
}

/** The value of the `authorization` header. */
export function deviceAuthorization({ deviceId, secret }: DeviceCredential): string {
  return `Bearer ${deviceId}.${secret}`;
}

function sealingKey(dbPath: string): Buffer {
  const databaseKey = findExistingKey(dbPath);
  if (!databaseKey) {
    throw new DeviceCredentialUnavailableError(
      `no database key for ${dbPath}: open the database before storing or reading its sync credential`,
    );
  }
  return Buffer.from(hkdfSync('sha256', databaseKey, '', KEY_PURPOSE, KEY_BYTES));
}

/** Replaces an earlier credential. */
export function saveDeviceCredential(dbPath: string, { deviceId, secret }: DeviceCredential): void {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(CIPHER, sealingKey(dbPath), iv, { authTagLength: TAG_BYTES });
  cipher.setAAD(Buffer.from(deviceId));
  const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
  const file: CredentialFile = {
    v: FILE_VERSION,
    deviceId,
    iv: iv.toString('base64'),
    tag: cipher.getAuthTag().toString('base64'),
    ct: sealed.toString('base64'),
  };
  writePrivateFile(credentialPathFor(dbPath), JSON.stringify(file));
  loaded.set(dbPath, { deviceId, secret });
}

/** Null on a till that has none. */
export function loadDeviceCredential(dbPath: string): DeviceCredential | null {
  const known = loaded.get(dbPath);
  if (known) return known;
  const path = credentialPathFor(dbPath);
  if (!existsSync(path)) return null;

  const file = JSON.parse(readFileSync(path, 'utf8')) as CredentialFile;
  if (file.v !== FILE_VERSION) {
    throw new DeviceCredentialUnavailableError(`unsupported credential file version ${file.v}`);
  }
  const credential = { deviceId: file.deviceId, secret: unseal(file, sealingKey(dbPath), path) };
  loaded.set(dbPath, credential);
  return credential;
}

function unseal(file: CredentialFile, key: Buffer, path: string): string {
  try {
    const decipher = createDecipheriv(CIPHER, key, Buffer.from(file.iv, 'base64'), {
      authTagLength: TAG_BYTES,
    });
    decipher.setAAD(Buffer.from(file.deviceId));
    decipher.setAuthTag(Buffer.from(file.tag, 'base64'));
    return decipher.update(file.ct, 'base64', 'utf8') + decipher.final('utf8');
  } catch {
    throw new DeviceCredentialUnavailableError(
      `sync credential at ${path} could not be decrypted (wrong database key or tampered file)`,
    );
  }
}
