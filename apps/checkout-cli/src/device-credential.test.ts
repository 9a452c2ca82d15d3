/*
 * Checks that a device credential survives the trip through its sealed file, and that a changed
 * file, another key, another version or a lack of key makes loading throw. One credential is saved
 * once, and most cases work on copies of its key and file under a fresh database path. The fresh
 * path matters: loading looks in a per-path memory first, so reading the saved path again would
 * never touch the disk.
 */
import { randomBytes } from 'node:crypto';
import { copyFileSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { keyPathFor, writeKeyFile } from '@kavru/checkout-engine/store/encryption-key';
import { newId } from '@kavru/domain/ids-and-hashes';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { expect, it } from 'vitest';
import {
  credentialPathFor,
  DeviceCredentialUnavailableError,
  deviceAuthorization,
  loadDeviceCredential,
  saveDeviceCredential,
} from './device-credential.ts';

const folder = temporaryFolder();

/**
 * The é takes two bytes in UTF-8, so the round trip also shows that sealing and unsealing agree on
 * the encoding.
 */
const credential = { deviceId: 'till-1', secret: 'sésame' };

/** The path of a database that has a key. Each is new, since the process remembers what it has read. */
function keyedPath(): string {
  const path = join(folder, `${newId()}.db`);
  writeKeyFile(keyPathFor(path), randomBytes(32));
  return path;
}

const saved = keyedPath();
saveDeviceCredential(saved, credential);

/** As another process finds it. */
function copyOf(change: (file: Record<string, unknown>) => object = (file) => file): string {
  // The key goes along with the file, since the sealing key is derived from it; `change` edits the
  // parsed fields before they are written back.
  const path = join(folder, `${newId()}.db`);
  copyFileSync(keyPathFor(saved), keyPathFor(path));
  const file = JSON.parse(readFileSync(credentialPathFor(saved), 'utf8')) as Record<string, unknown>;
  writeFileSync(credentialPathFor(path), JSON.stringify(change(file)));
  return path;
}

/**
 * The result always differs from the input: 'till-1' becomes 'Aill-1', and a leading 'A' becomes
 * 'B'. In base64 the first character holds only data bits, so the decoded bytes change too.
 */
const flipped = (text: unknown) => String(text).replace(/^./, (first) => (first === 'A' ? 'B' : 'A'));

it('opens the cloud to the till that holds the database key, and to nobody else', () => {
  const path = copyOf();
  expect(loadDeviceCredential(path)).toEqual(credential);
  expect(deviceAuthorization(credential)).toBe('Bearer till-1.sésame');
  expect(readFileSync(credentialPathFor(saved), 'utf8')).not.toContain('sésame');
  expect(statSync(credentialPathFor(saved)).mode & 0o777).toBe(0o600);
  // With the file gone, only the credential remembered by the first load can answer.
  rmSync(credentialPathFor(path));
  expect(loadDeviceCredential(path)).toEqual(credential);
});

it('finds a credential that is saved after it was missed', () => {
  const path = keyedPath();
  // A miss returns null without being remembered.
  expect(loadDeviceCredential(path)).toBeNull();
  saveDeviceCredential(path, credential);
  expect(loadDeviceCredential(path)).toEqual(credential);
});

it.each(['ct', 'tag', 'deviceId', 'iv'])('refuses a file whose %s was changed', (field) => {
  // `deviceId` is stored in the clear but authenticated as additional data, so changing it fails
  // decryption as well.
  const path = copyOf((file) => ({ ...file, [field]: flipped(file[field]) }));
  expect(() => loadDeviceCredential(path)).toThrow(
    new DeviceCredentialUnavailableError(
      `sync credential at ${path}.credential could not be decrypted (wrong database key or tampered file)`,
    ),
  );
});

it('refuses the key of another database, a newer file, and a database without a key', () => {
  const foreign = copyOf();
  writeKeyFile(keyPathFor(foreign), randomBytes(32));
  expect(() => loadDeviceCredential(foreign)).toThrow('could not be decrypted');
  const newer = copyOf((file) => ({ ...file, v: 2 }));
  expect(() => loadDeviceCredential(newer)).toThrow('unsupported credential file version 2');
  const keyless = copyOf();
  // The credential file stays, so loading gets past the check for its existence and fails on the
  // key.
  rmSync(keyPathFor(keyless));
  const message = `no database key for ${keyless}: open the database before storing or reading its sync credential`;
  expect(() => loadDeviceCredential(keyless)).toThrow(new DeviceCredentialUnavailableError(message));
  expect(() => saveDeviceCredential(keyless, credential)).toThrow(message);
});
