/*
 * Joins a device to an existing shop through joinTenant and checks the result in the reopened
 * database, the config, the credential and the settings file. A test first describes the shop with
 * shopHas, which sets the cloud's standing answer to a join, and then calls joinShop; answers
 * queued with cloud.next serve for single failures. The cloud and the path are renewed before each
 * test, while the join code, the outlet id and the hashed PIN are shared by all.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { inspect } from 'node:util';
import { loadConfig } from '@kavru/checkout-engine/devices/config-file';
import { hashPin } from '@kavru/checkout-engine/staff/pins';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { JsonRecord } from '@kavru/domain/json-values';
import { blankDevice, reopenTill } from '@kavru/tests/support/cloud/blank-device';
import { type ScriptedCloud, startScriptedCloud } from '@kavru/tests/support/cloud/scripted-cloud';
import { beforeEach, expect, it } from 'vitest';
import { CloudClient } from '../cloud-client.ts';
import { loadDeviceCredential } from '../device-credential.ts';
import { joinTenant } from './join-shop.ts';

const JOIN = 'POST /v1/devices/join';
const CODE = 'JOIN-4711';
const OUTLET = newId();

let cloud: ScriptedCloud;
let path: string;

beforeEach(async () => {
  cloud = await startScriptedCloud();
  path = blankDevice();
});

const joinShop = () => joinTenant(new CloudClient(cloud.url), path, CODE);

/**
 * Each staff record carries this same hash, so anyone created by person can sign in with 2468.
 */
const pin = hashPin('2468');
const person = (role: string, more: object = {}) => ({
  staffId: newId(),
  displayName: role,
  role,
  active: true,
  outletIds: null,
  totpSecret: null,
  version: 1,
  ...pin,
  ...more,
});

const settingsPath = () => join(dirname(path), 'settings.json');

/** Who joins from now on finds a shop that has this beside what every shop has. */
function shopHas({ bootstrap = {}, ...more }: JsonRecord & { bootstrap?: object } = {}): void {
  // Overrides replace whole keys and are not merged: a test that passes staff has to give both its
  // records and its version, and passing undefined takes the staff out of the answer.
  const shop = {
    tenantId: cloud.tenantId,
    legalEntityId: 'entity',
    outletId: OUTLET,
    tenantName: 'Chez Awa',
    outletName: 'Médina',
    deviceCount: 2,
    staff: { records: [], version: 5 },
    bootstrap,
    ...more,
  };
  // The answer is computed per request, because the device picks its own id and the secret has to
  // belong to that id.
  cloud.answer(JOIN, ({ body: { deviceId } }) => ({
    body: { ...shop, deviceSecret: cloud.secretOf(String(deviceId)) },
  }));
}

it('sells under the rules, taxes and names of the shop it joined', async () => {
  // The order matters: a former owner comes first and a cashier second, so the config names the
  // right person only if inactive staff are skipped and an owner is preferred to whoever is listed
  // earlier.
  const former = person('owner', { active: false });
  const owner = person('owner');
  const cashier = person('cashier');
  const header = { address: '12, rue Blanchot', ids: { ninea: '1234567' } };
  shopHas({
    outletKind: 'warehouse',
    staff: { records: [former, cashier, owner], version: 9, roles: [] },
    bootstrap: {
      tenantLocale: { timeZone: 'Africa/Dakar', currency: 'XOF', country: 'SN' },
      outletTimeZone: { timeZone: 'Europe/Paris', version: 1 },
      taxCategories: [
        { taxCategoryId: 'vat18', name: 'TVA 18 %', ratePercent: '18', inclusive: true },
        { name: 'Exonéré', ratePercent: '0', inclusive: false, effectiveFrom: '2025-07-01' },
      ],
      receiptHeader: header,
    },
  });
  const { tenantName, outletName, ...config } = await joinShop();

  expect([tenantName, outletName]).toEqual(['Chez Awa', 'Médina']);
  expect(loadConfig()).toEqual(config);
  const { tenantId, deviceId, registerId, deviceEpoch } = config;
  expect(config).toMatchObject({ tenantId: cloud.tenantId, outletId: OUTLET, legalEntityId: 'entity' });
  // The tax category of the config is the first one the cloud listed, although the till lists it
  // second.
  expect(config).toMatchObject({ staffId: owner.staffId, taxCategoryId: 'vat18' });
  const till = reopenTill(path);
  const { publicKey } = till.cloudDeviceKey(deviceId);
  // Comparing the whole list shows that one request was enough, and that the public key sent is
  // the one stored in the till.
  expect(cloud.requestsTo(JOIN).map((request) => request.body)).toEqual([
    { code: CODE, deviceId, registerId, deviceEpoch, proofPublicKey: publicKey },
  ]);
  expect(loadDeviceCredential(path)).toEqual({ deviceId, secret: cloud.secretOf(deviceId) });
  // The outlet's own time zone wins over the shop's, which is kept beside it as tenantTimeZone.
  const locale = { country: 'SN', currency: 'XOF', timeZone: 'Europe/Paris', tenantTimeZone: 'Africa/Dakar' };
  expect(till.getLocaleSettings(tenantId)).toMatchObject(locale);
  expect(till.getOutletKind(tenantId)).toBe('warehouse');
  // The category that came without a start date is expected to get 2026-01-01, while the other
  // keeps the date it was sent with.
  expect(till.listTaxCategories(tenantId)).toMatchObject([
    { name: 'Exonéré', inclusive: false, effectiveFrom: '2025-07-01' },
    { taxCategoryId: 'vat18', inclusive: true, effectiveFrom: '2026-01-01' },
  ]);
  // The staff version is that of the list, 9, not the version 1 that each record carries.
  expect(till.multiTillState(tenantId)).toMatchObject({ deviceCount: 2, staffVersion: 9 });
  const { staffId } = cashier;
  expect(till.startSession({ tenantId, deviceId, staffId, pin: '2468' }).staffId).toBe(staffId);
  expect(JSON.parse(readFileSync(settingsPath(), 'utf8'))).toEqual({ printer: { header } });
  expect(till.getCatalogueSyncState().lastPulledAt).not.toBeNull();
});

it('keeps the names of the shop before the device is a till, which may lose power at any moment', async () => {
  shopHas();
  const kept: unknown[] = [];
  // Reading the config inside the callback records the state at that very moment; null proves that
  // the names were handed over before the device counted as a till.
  const keepNames = (names: object) => void kept.push({ ...names, till: loadConfig() });
  await joinTenant(new CloudClient(cloud.url), path, CODE, { keepNames });
  expect(kept).toEqual([{ tenantName: 'Chez Awa', outletName: 'Médina', till: null }]);
});

it('understands an older cloud, and opens without a catalogue when that cloud is gone again', async () => {
  // Only the catalogue request fails. The join itself must still resolve, since a till can open
  // without products.
  cloud.next('POST /v1/catalogue/changes', { lost: 'request' });
  // A settings file that already exists must survive unchanged, even though this shop sends a
  // receipt header.
  writeFileSync(settingsPath(), '{}');
  const first = person('cashier');
  // In this older form the country stands outside the locale and the outlet's time zone has no
  // version. The country is still picked up, but the unversioned zone is not applied, so Dakar
  // stays; the kind kiosk ends up as store.
  shopHas({
    country: 'SN',
    outletKind: 'kiosk',
    staff: { records: [first], version: 1 },
    bootstrap: {
      locale: { timeZone: 'Africa/Dakar', currency: 'XOF' },
      outletTimeZone: { timeZone: 'Europe/Paris' },
      receiptHeader: { phone: '33 800 00 00' },
    },
  });
  const { tenantId, staffId, taxCategoryId } = await joinShop();
  expect([staffId, taxCategoryId]).toEqual([first.staffId, '']);
  const till = reopenTill(path);
  expect(till.getLocaleSettings(tenantId)).toMatchObject({ country: 'SN', timeZone: 'Africa/Dakar' });
  expect(till.getOutletKind(tenantId)).toBe('store');
  expect(readFileSync(settingsPath(), 'utf8')).toBe('{}');
});

it('asks only once, and writes nothing for a code that is refused or a cloud that is away', async () => {
  // Two joins use up one answer each. Exactly two requests in the end mean that even an
  // unreachable cloud is not asked again, unlike in an activation.
  cloud.next(JOIN, { status: 410, body: { error: 'join_code_expired' } }, { lost: 'answer' });
  for (const refused of [{ code: 'join_code_expired' }, { status: 0, code: 'unreachable' }]) {
    const error: unknown = await joinShop().catch((reason: unknown) => reason);
    expect(error).toMatchObject(refused);
    expect(inspect(error)).not.toContain(CODE);
  }
  expect(cloud.requests).toHaveLength(2);
  expect(readdirSync(dirname(path))).toEqual([]);
});

it('joins with a new code after a first attempt broke off half-way', async () => {
  // Without staff the cloud's answer is accepted but cannot be set up completely, so the join
  // fails with a database already on disk.
  shopHas({ staff: undefined });
  const error: unknown = await joinShop().catch((reason: unknown) => reason);
  expect(error).toBeInstanceOf(Error);
  const { deviceId: lost } = cloud.requests[0]!.body;
  expect(inspect(error)).not.toContain(cloud.secretOf(String(lost)));
  expect(loadConfig()).toBeNull();
  // No log beside the database shows that it was closed despite the failure.
  expect(existsSync(`${path}-wal`)).toBe(false);

  shopHas();
  const { tenantId, deviceId, staffId } = await joinShop();
  expect(staffId).toBe('');
  const devices = 'SELECT device_id FROM device_identity WHERE tenant_id = ?';
  // The new database knows only the second device. The first one is still found in the folder set
  // aside, so the two attempts were never mixed.
  expect(reopenTill(path).db.all(devices, tenantId)).toEqual([{ device_id: deviceId }]);
  const leftover = join(dirname(path), 'unfinished-setup-1', 'checkout.db');
  expect(reopenTill(leftover).db.all(devices, tenantId)).toHaveLength(1);
});
