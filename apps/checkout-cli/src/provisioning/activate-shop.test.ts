/*
 * Runs activateDevice against a scripted cloud and a blank device folder, then reopens the
 * database at the same path to see what a till would find there. Before each test the cloud, the
 * database path and the code are renewed; the helpers read these shared variables when called, so
 * a test may replace the code halfway. Answers queued with cloud.next must be in place before the
 * activation starts, because its attempts use them up in order. The last group leaves
 * half-finished setups on disk and checks that the next activation moves them aside whole.
 */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { inspect } from 'node:util';
import { getTaxCategory } from '@kavru/checkout-engine/catalogue/tax-categories';
import { configPath, loadConfig } from '@kavru/checkout-engine/devices/config-file';
import { getDevice } from '@kavru/checkout-engine/devices/identity';
import { WrongPinError } from '@kavru/checkout-engine/staff/errors';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { blankDevice, reopenTill } from '@kavru/tests/support/cloud/blank-device';
import {
  type CloudAnswer,
  type ScriptedCloud,
  startScriptedCloud,
} from '@kavru/tests/support/cloud/scripted-cloud';
import { beforeEach, describe, expect, it } from 'vitest';
import { CloudClient } from '../cloud-client.ts';
import { loadDeviceCredential, saveDeviceCredential } from '../device-credential.ts';
import { activateDevice } from './activate-shop.ts';

const ACTIVATE = 'POST /v1/devices/activate';
const PIN = '80417';

let cloud: ScriptedCloud;
let path: string;
let code: string;

beforeEach(async () => {
  cloud = await startScriptedCloud();
  path = blankDevice();
  code = cloud.issueActivationCode();
});

/**
 * Calling this twice in one test with the same code presents the same device again after a
 * failure, since the minted ids are dropped only on success or when another code comes.
 */
const activate = (ownerPin = PIN) => activateDevice(new CloudClient(cloud.url), path, code, { ownerPin });

/** What the activation is refused with. Whoever logs it must not give anything away. */
async function refusal(ownerPin = PIN): Promise<unknown> {
  // Both handlers go to one then, so the failure raised by an unexpected success is not caught by
  // the second handler and mistaken for a refusal.
  const error = await activate(ownerPin).then(
    () => expect.fail('the activation succeeded'),
    (reason: unknown) => reason,
  );
  // The device id is minted inside activateDevice, so it has to be read back from the last
  // request. This helper is therefore of use only when a request reached the cloud.
  const deviceId = String(cloud.requestsTo(ACTIVATE).at(-1)?.body.deviceId);
  for (const secret of [code, ownerPin, cloud.secretOf(deviceId)]) {
    // Without a null depth, inspect would cut off deeply nested causes, and a secret in one of
    // them would go unnoticed.
    expect(inspect(error, { depth: null })).not.toContain(secret);
  }
  expect(loadConfig()).toBeNull();
  return error;
}

/**
 * The extra fields are spread last and replace whole keys: passing locale as undefined removes the
 * locale built from the country.
 */
const shopIn = (country: string, more: object = {}): CloudAnswer => ({
  body: {
    deviceSecret: 'secret of the device',
    tenantId: cloud.tenantId,
    locale: { country, currency: country === 'MA' ? 'MAD' : 'XOF', timeZone: 'Africa/Dakar' },
    ...more,
  },
});

describe('a shop that signed up', () => {
  it('opens on its first till although two answers are lost on the way', async () => {
    // Attempt 1 loses its answer and is followed by a pause of 1000 ms, attempt 2 gets 503 and a
    // pause of 2000 ms, and attempt 3 meets the cloud's ordinary answer. The pauses add up to 3000
    // ms; the bound of 2900 leaves room for timer inaccuracy.
    cloud.next(ACTIVATE, { lost: 'answer' }, { status: 503 });
    const start = performance.now();
    const { tenantName, ...config } = await activate();
    expect(performance.now() - start).toBeGreaterThan(2900);

    // Comparing the raw text proves that ids and key were not minted anew between attempts, and
    // that there were exactly three requests.
    const [first, ...repeated] = cloud.requestsTo(ACTIVATE).map((request) => request.text);
    expect(repeated).toEqual([first, first]);
    expect(tenantName).toBe('Boutique de démonstration');
    // The shop's name is returned beside the config but must not end up in the config file.
    expect(readFileSync(configPath(), 'utf8')).toBe(JSON.stringify(config, null, 2));
    const { deviceId, tenantId, staffId, taxCategoryId } = config;
    expect(config).toMatchObject({ tenantId: cloud.tenantId, dbPath: path, lastSyncAt: null });
    expect(loadDeviceCredential(path)).toEqual({ deviceId, secret: cloud.secretOf(deviceId) });

    const till = reopenTill(path);
    expect(getDevice(till.db, deviceId, tenantId)).toMatchObject({ registerId: config.registerId });
    const { proofPublicKey: publicKey } = cloud.requests[0]!.body;
    expect(till.cloudDeviceKey(deviceId)).toEqual({ publicKey, registered: true });
    expect(till.listStaff(tenantId)).toMatchObject([{ staffId, role: 'owner', displayName: 'Propriétaire' }]);
    expect(till.startSession({ tenantId, deviceId, staffId, pin: PIN }).staffId).toBe(staffId);
    expect(till.listTaxCategories(tenantId)).toMatchObject([{ taxCategoryId, ratePercent: '20' }]);
    const shelf = till.listProducts(tenantId).map((product) => [product.sku, product.unitPrice]);
    expect(shelf).toEqual([
      ['EAU-1.5L', '6.00'],
      ['PAIN', '1.50'],
      ['TOMATE-KG', '24.00'],
    ]);
  });

  it('opens with the code that its owner types again when no answer came at all', async () => {
    // Three lost answers use up every attempt. The second call then succeeds on the same code
    // because the ids and key of the first are still remembered.
    cloud.next(ACTIVATE, { lost: 'answer' }, { lost: 'answer' }, { lost: 'answer' });
    expect(await refusal()).toMatchObject({ code: 'unreachable' });
    expect(await activate()).toMatchObject({ tenantId: cloud.tenantId });
  });

  // The first name in each row is the tax that must carry the config's taxCategoryId; the list
  // itself is expected in sorted order.
  it.each([
    ['SN', ['TVA 18 %', 'TVA 0 %']],
    ['CI', ['TVA 18 %', 'TVA 0 %', 'TVA 9 %']],
  ])('in %s starts with the taxes of its country', async (country, names) => {
    cloud.next(ACTIVATE, shopIn(country, { ownerName: ' Awa Diop ' }));
    const { tenantId, taxCategoryId } = await activate();
    const till = reopenTill(path);
    const taxes = till.listTaxCategories(tenantId);
    expect(taxes.map((tax) => tax.name)).toEqual([...names].sort());
    expect(getTaxCategory(till.db, taxCategoryId, tenantId).name).toBe(names[0]);
    expect(till.listProducts(tenantId)).toEqual([]);
    expect(till.getLocaleSettings(tenantId)).toMatchObject({ country, currency: 'XOF' });
    expect(till.listStaff(tenantId)[0]?.displayName).toBe('Awa Diop');
  });

  it('has an owner and something to sell when the cloud knows neither name nor country', async () => {
    // The blank name trims to nothing and falls back to the default owner name. Without a locale
    // the sample catalogue is created, hence the three products, whereas a shop in SN or CI starts
    // with none.
    cloud.next(ACTIVATE, shopIn('MA', { ownerName: '  ', locale: undefined }));
    const { tenantId, tenantName } = await activate('1234');
    const till = reopenTill(path);
    expect(tenantName).toBeUndefined();
    expect(till.listStaff(tenantId)[0]?.displayName).toBe('Propriétaire');
    expect(till.listProducts(tenantId)).toHaveLength(3);
  });
});

describe('an activation that is refused leaves nothing behind', () => {
  // These are one digit too few, one too many, a letter, and a trailing newline that a loosely
  // anchored pattern could let through. The PIN is checked before anything is sent, so the refusal
  // helper cannot be used here.
  it.each(['123', '123456789', '12a4', '1234\n'])('for the PIN %j, without asking the cloud', async (pin) => {
    await expect(activate(pin)).rejects.toThrow('Le code PIN doit comporter 4 à 8 chiffres.');
    expect(cloud.requests).toEqual([]);
    expect(readdirSync(dirname(path))).toEqual([]);
  });

  it('for a wrong code, at once', async () => {
    // A 404 is below 500 and so is not worth repeating: one request, no pause.
    code = 'NOT-A-CODE';
    expect(await refusal()).toMatchObject({ status: 404, code: 'activation_code_unknown' });
    expect(cloud.requests).toHaveLength(1);
    expect(readdirSync(dirname(path))).toEqual([]);
  });

  it('without the internet, after three attempts', async () => {
    cloud.next(ACTIVATE, { lost: 'request' }, { status: 502 });
    // The cloud goes away once the first request has arrived, so the later attempts find no
    // server. That is why three attempts leave only one recorded request.
    const gone = cloud.waitForRequests(ACTIVATE, 1).then(() => cloud.turnOff());
    expect(await refusal()).toMatchObject({
      status: 0,
      code: 'unreachable',
      message: 'the cloud is unreachable: activating a till needs the internet',
    });
    await gone;
    expect(cloud.requests).toHaveLength(1);
    expect(readdirSync(dirname(path))).toEqual([]);
  });
});

describe('an activation that broke off after the cloud had accepted it', () => {
  // Has to match the folder naming in device-folder.ts, which counts from 1.
  const aside = (n: number) => join(dirname(path), `unfinished-setup-${n}`, 'checkout.db');

  async function expectOneOwner(): Promise<void> {
    // A new code makes the device mint new ids, so the old owner and device could only show up if
    // the old database were reused. The different PIN tells the two owners apart.
    code = cloud.issueActivationCode();
    const { tenantId, deviceId, staffId } = await activate('5555');
    const till = reopenTill(path);
    expect(till.listStaff(tenantId).map((person) => person.staffId)).toEqual([staffId]);
    const signIn = (pin: string) => () => till.startSession({ tenantId, deviceId, staffId, pin });
    expect(signIn(PIN)).toThrow(WrongPinError);
    expect(signIn('5555')).not.toThrow();
    expect(loadDeviceCredential(path)?.deviceId).toBe(deviceId);
  }

  it('does not stand in the way of the next one, and nothing of it is deleted', async () => {
    // Both answers are accepted, but the setup fails on the country after the owner was written.
    // Each attempt moves only its predecessor's database: after two failures there is one folder,
    // and the second appears with the next activation.
    cloud.next(ACTIVATE, shopIn('XX'), shopIn('YY'));
    await refusal();
    await refusal();
    // Only a database that was closed has no log beside it.
    expect(readdirSync(dirname(path)).sort()).toEqual([
      'checkout.db',
      'checkout.db.credential',
      'checkout.db.key',
      'unfinished-setup-1',
    ]);
    await expectOneOwner();

    for (const leftover of [aside(1), aside(2)]) {
      expect(reopenTill(leftover).listStaff(cloud.tenantId)).toHaveLength(1);
      expect(loadDeviceCredential(leftover)?.secret).toBe('secret of the device');
    }
  });

  it.each([
    ['the till lost its power', []],
    ['the leftovers were being moved', ['.key', '.credential', '-wal']],
  ])('is kept whole when %s', async (_when, moved) => {
    const before = join(dirname(path), 'before the crash');
    mkdirSync(before);
    // The files are copied while this database is still open, because closing it would fold the
    // log into the main file and the inserted row would no longer depend on the -wal file.
    const lost = openDatabase(join(before, 'checkout.db'));
    saveDeviceCredential(join(before, 'checkout.db'), { deviceId: 'd', secret: 's' });
    lost.run("INSERT INTO device_sequence (device_id) VALUES ('only in the log')");
    for (const part of ['', '-wal', '.key', '.credential'])
      cpSync(join(before, `checkout.db${part}`), path + part);
    lost.close();
    if (moved.length > 0) mkdirSync(dirname(aside(1)));
    // Follows the order of the real move, where the database goes last. As it is still in its
    // place, the next activation must resume into folder 1 instead of starting folder 2.
    for (const part of moved) renameSync(path + part, aside(1) + part);

    await expectOneOwner();
    const kept = reopenTill(aside(1));
    // The row can be read only if database, key and log ended up together under matching names.
    expect(kept.db.all('SELECT device_id FROM device_sequence')).toEqual([{ device_id: 'only in the log' }]);
    expect(loadDeviceCredential(aside(1))).toEqual({ deviceId: 'd', secret: 's' });
    expect(existsSync(aside(2))).toBe(false);
  });
});
