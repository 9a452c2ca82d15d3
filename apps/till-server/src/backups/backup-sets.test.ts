/*
 * Checks the writing and listing of backup sets against real files in a temporary folder. One shop
 * serves all tests, while the folder is new for each and the clock is fixed, so the name of a
 * written set is known beforehand.
 */
import { copyFileSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { listBackupSets, writeBackupSet } from './backup-sets.ts';

/**
 * The fixed time below without its punctuation and its 123 milliseconds.
 */
const NAME = 'kavru-backup-20260115T143000Z';

let shop: TestShop;
let config: DeviceConfig;
let dir: string;

beforeAll(() => {
  shop = openTestShop();
  // An open session, so that the test can see it being emptied in the copy.
  const session = { activeSessionId: 'open', activeSessionExpiresAt: '2999' };
  config = { ...session, tenantId: shop.tenantId, dbPath: shop.path } as unknown as DeviceConfig;
});
beforeEach(() => {
  dir = join(temporaryFolder(), 'backups');
  // Only Date is faked; the real timers keep running for the asynchronous copy.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-01-15T14:30:00.123Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

const write = () => writeBackupSet(config, dir);

it('holds all that another device needs to become this till, readable by the owner alone', async () => {
  const set = await write();
  expect(set).toMatchObject({ name: NAME, dbFile: join(dir, `${NAME}.db`) });
  const files = readdirSync(dir).sort();
  expect(files).toEqual(['db', 'db.key', 'device.json', 'manifest.json'].map((part) => `${NAME}.${part}`));
  for (const file of files) expect(statSync(join(dir, file)).mode & 0o777).toBe(0o600);
  expect(statSync(dir).mode & 0o777).toBe(0o700);
  // The two session fields are appended after the rest of the device's data, so they must close
  // the file, both null.
  expect(readFileSync(join(dir, `${NAME}.device.json`), 'utf8')).toMatch(
    /\n {2}"activeSessionId": null,\n {2}"activeSessionExpiresAt": null\n}$/,
  );

  // Only the path is given, so the copy has to open with the key that lies beside it.
  const copy = openDatabase(set.dbFile);
  expect(copy.all('SELECT staff_id FROM staff')).toHaveLength(2);
  copy.close();
});

it('leaves the first set alone when a second one is asked for within the same second', async () => {
  const { manifest } = await write();
  await expect(write()).rejects.toThrow('already exists');
  expect(listBackupSets(dir)).toMatchObject([{ name: NAME, manifest }]);
  expect(readdirSync(dir)).toHaveLength(4);
});

it.each(['manifest.json', 'device.json'])(
  'leaves nothing behind when its %s cannot be written',
  async (part) => {
    // A folder in the place of this file makes the write fail once the database has been copied.
    // In the device.json case the manifest is already written as well and must go too.
    const obstacle = `${NAME}.${part}.new`;
    mkdirSync(join(dir, obstacle), { recursive: true });
    await expect(write()).rejects.toThrow();
    expect(readdirSync(dir).filter((file) => file !== obstacle)).toEqual([]);
  },
);

it('lists whole sets only, the newest first', async () => {
  expect(listBackupSets(dir)).toEqual([]);
  const { dbFile, manifest } = await write();
  const add = (name: string, text: string) => {
    copyFileSync(dbFile, join(dir, `kavru-backup-${name}.db`));
    writeFileSync(join(dir, `kavru-backup-${name}.manifest.json`), text);
  };
  // The names sort differently from the times, so an order taken from the names would fail.
  add('a-newer', JSON.stringify({ ...manifest, createdAt: '2026-02-01T00:00:00.000Z' }));
  add('z-older', JSON.stringify({ ...manifest, createdAt: '2025-12-01T00:00:00.000Z' }));
  // Valid JSON without a time: the set is kept but comes last.
  add('z-untimed', '{}');
  add('damaged', '{');
  // Has a manifest but loses its database on the next line, so it must not be listed.
  add('no-copy', JSON.stringify(manifest));
  rmSync(join(dir, 'kavru-backup-no-copy.db'));
  const names = listBackupSets(dir).map((set) => set.name.slice('kavru-backup-'.length));
  expect(names).toEqual(['a-newer', '20260115T143000Z', 'z-older', 'z-untimed']);
});
