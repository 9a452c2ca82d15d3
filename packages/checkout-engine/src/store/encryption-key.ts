import { createHash, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { messageOf } from '@kavru/domain/error-text';
import type { Entry } from '@napi-rs/keyring';
import { createPrivateFile, writePrivateFile } from './private-file.ts';

const KEY_BYTES = 32;
const KEYSTORE_SERVICE = 'kavru-checkout';
const OS_KEYSTORE = 'the OS keystore';

/** The till's data cannot be opened for want of its key. Nothing was changed. */
export class EncryptionKeyUnavailableError extends Error {
  constructor(message: string, options?: ErrorOptions) {
    super(message, options);
    this.name = 'EncryptionKeyUnavailableError';
  }
}

export function keyPathFor(dbPath: string): string {
  return `${dbPath}.key`;
}

/** The database's key. It is made on first use, and never beside data that only a lost key could read. */
export function loadOrCreateEncryptionKey(dbPath: string): Buffer {
  // Asked before the key is looked for: another process may be making first the key and then the data.
  const hasData = databaseHasData(dbPath);
  const keyPath = keyPathFor(dbPath);
  if (existsSync(keyPath)) return readKeyFile(keyPath);

  const keystore = keystoreEntry(dbPath);
  const stored = keystore && readKeystore(keystore, keyPath);
  if (typeof stored === 'string') return parseKey(stored, OS_KEYSTORE);

  if (hasData) {
    throw new EncryptionKeyUnavailableError(
      `database ${dbPath} already contains data but its encryption key was not found in the OS keystore or at ` +
        `${keyPath}; refusing to create a new key (it could never decrypt the existing data)`,
    );
  }
  const key = randomBytes(KEY_BYTES);
  if (keystore && savedInKeystore(keystore, key)) return key;
  // The key of a process that was faster is the one that its data needs.
  return createPrivateFile(keyPath, key.toString('hex')) ? key : readKeyFile(keyPath);
}

/** The database's key for a copy of it. A key store that is missing or gives no sound answer counts as none. */
export function findExistingKey(dbPath: string): Buffer | undefined {
  const keyPath = keyPathFor(dbPath);
  if (existsSync(keyPath)) return readKeyFile(keyPath);
  try {
    const stored = keystoreEntry(dbPath)?.getPassword();
    return typeof stored === 'string' ? parseKey(stored, OS_KEYSTORE) : undefined;
  } catch {
    return undefined;
  }
}

/** Puts a key beside the copy of a database. */
export function writeKeyFile(keyPath: string, key: Buffer): void {
  writePrivateFile(keyPath, key.toString('hex'));
}

function readKeyFile(keyPath: string): Buffer {
  return parseKey(readFileSync(keyPath, 'utf8'), keyPath);
}

function parseKey(text: string, place: string): Buffer {
  const hex = text.trim();
  if (!/^[0-9a-f]{64}$/i.test(hex)) {
    throw new EncryptionKeyUnavailableError(
      `the encryption key in ${place} is malformed (expected 64 hex characters)`,
    );
  }
  return Buffer.from(hex, 'hex');
}

/** The database's place in the system's secret store, or nothing where the device has no such store. */
function keystoreEntry(dbPath: string): Entry | undefined {
  try {
    const keyring: typeof import('@napi-rs/keyring') = createRequire(import.meta.url)('@napi-rs/keyring');
    const account = createHash('sha256').update(dbPath, 'utf8').digest('hex');
    // Without the pin, Linux may fall back to a store that is emptied at every restart.
    return new keyring.Entry(KEYSTORE_SERVICE, account, { linux: { store: 'secret-service' } });
  } catch {
    return undefined;
  }
}

function readKeystore(keystore: Entry, keyPath: string): string | null {
  try {
    return keystore.getPassword();
  } catch (error) {
    throw new EncryptionKeyUnavailableError(
      'local encryption key store is unavailable (locked/inaccessible session?) and no fallback key file exists ' +
        `at ${keyPath}: ${messageOf(error)}`,
      { cause: error },
    );
  }
}

function savedInKeystore(keystore: Entry, key: Buffer): boolean {
  try {
    keystore.setPassword(key.toString('hex'));
    return true;
  } catch {
    return false;
  }
}

/** Opening a database leaves an empty file behind, so size zero is no data. */
function databaseHasData(dbPath: string): boolean {
  return [dbPath, `${dbPath}-wal`].some((path) => (statSync(path, { throwIfNoEntry: false })?.size ?? 0) > 0);
}
