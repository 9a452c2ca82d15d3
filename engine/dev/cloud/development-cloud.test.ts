/*
 * Runs the development cloud on loopback, with its memory in a temporary folder, and plays the
 * tills against it over HTTP. Each played till holds its own key and credential, signs its
 * requests and takes over a new secret when an answer brings one. Before each test a shop of three
 * tills in two outlets is built up through the same routes that real tills call. Only Date is
 * faked, so the clock stands still until a test moves it, while the network runs as usual.
 */
import { createPrivateKey, sign } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { deviceProofMessage, newCloudDeviceKey } from '@kavru/checkout-engine/devices/cloud-key';
import {
  base32Decode,
  generateTotpSecret,
  hotp,
  STEP_SECONDS,
} from '@kavru/checkout-engine/staff/one-time-codes';
import { newId } from '@kavru/domain/ids-and-hashes';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type DevelopmentCloud, startDevelopmentCloud } from './development-cloud.ts';

// What tills cannot be made to do at will: lie, repeat themselves, and ask at the same moment.

const totpSecret = generateTotpSecret();
/**
 * With outletIds null the account is bound to no outlet, so its secrets reach the souk too; a list
 * such as ['port'] withholds them elsewhere.
 */
const OWNER = { role: 'owner', active: true, outletIds: null, pinHash: 'hash-of-the-pin', totpSecret };

let folder: string;
let cloud: DevelopmentCloud;
let a: Device;
let b: Device;
let c: Device;

type Device = ReturnType<typeof newDevice>;

/**
 * Plays one till. Nothing reaches the cloud until activate or join is called, and their answers
 * bring the credential that authenticate accepts.
 */
function newDevice() {
  const { privateKey, publicKey: proofPublicKey } = newCloudDeviceKey();
  const ids = { deviceId: newId(), registerId: newId(), legalEntityId: 'entity', proofPublicKey };
  const key = createPrivateKey({ key: Buffer.from(privateKey, 'base64'), format: 'der', type: 'pkcs8' });
  let secret = '';
  const authorization = () => `Bearer ${ids.deviceId}.${secret}`;

  // The path includes the query, and text must be the very body that is sent, because the cloud
  // rebuilds the message from both. The time is read twice, but the clock stands still in between,
  // so the signed time and the stated one agree.
  function proofOf(method: string, path: string, text: string): string {
    const message = deviceProofMessage(ids.deviceId, method, path, text, Date.now());
    return `${Date.now()}.${sign(null, Buffer.from(message), key).toString('base64url')}`;
  }

  /** The answer's fields, and its status beside them. */
  async function ask(route: string, body?: object, headers: Record<string, string> = {}) {
    const [method = '', path = ''] = route.split(' ');
    const text = body ? JSON.stringify(body) : '';
    const proof = { 'x-kavru-device-proof': proofOf(method, path, text) };
    // The caller's headers come last and replace the defaults, which lets a test forge a proof or
    // try another credential.
    const response = await fetch(cloud.url + path, {
      method,
      headers: { authorization: authorization(), ...proof, ...headers },
      body: text || null,
    });
    const answer = JSON.parse(await response.text());
    secret = answer.deviceSecret ?? secret;
    return { http: response.status, ...answer };
  }

  return {
    ...ids,
    ask,
    authorization,
    proofOf,
    activate: (code: string) => ask('POST /v1/devices/activate', { ...ids, outletId: 'port', code }),
    join: (code: string) => ask('POST /v1/devices/join', { ...ids, code }),
    /** Gives the event's outcome. */
    async tell(eventType: string, payload: object, eventId = newId()): Promise<string> {
      // The event must name its sender, or takeEvent quarantines it. A fixed eventId makes a
      // second call a repeat of the first event.
      const events = [{ eventId, eventType, payload, deviceId: ids.deviceId }];
      return (await ask('POST /v1/sync/push', { events })).outcomes[0].status;
    },
  };
}

const later = (ms: number) => vi.setSystemTime(Date.now() + ms);
/**
 * The counter is the number of whole steps since the epoch, so the code changes only when the
 * clock enters another step.
 */
const codeNow = () => hotp(base32Decode(totpSecret), Math.floor(Date.now() / 1000 / STEP_SECONDS));
const propose = (staffId: string, staff: object, baseVersion = 0) => ({
  proposals: [{ staffId, baseVersion, staff }],
});

/**
 * Till a asks with the owner's authenticator code. The clock first moves a whole step on, since
 * the cloud takes such a code once and two invitations in one step would send the same. Fields in
 * `more` replace the usual ones.
 */
function invite(more: object = {}) {
  later(STEP_SECONDS * 1000);
  const request = { outletId: 'port', staffId: 'owner', totpCode: codeNow(), bootstrap: { locale: {} } };
  return a.ask('POST /v1/devices/join-codes', { ...request, ...more });
}

// Till a stands at the port, b and c in the souk.
let souk: string;
// The order matters: a must be in before it can ask, and the owner must be synced before the first
// invitation, which is otherwise refused with owner_not_synced. b joins before c, and the
// registers are listed in that order.
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  folder = temporaryFolder();
  cloud = await startDevelopmentCloud(folder, 0);
  [a, b, c] = [newDevice(), newDevice(), newDevice()];
  await a.activate(cloud.activationCode);
  await a.ask('POST /v1/staff/changes', propose('owner', OWNER));
  souk = (await a.ask('POST /v1/outlets', { name: 'Souk' })).outletId;
  for (const till of [b, c]) await till.join((await invite({ outletId: souk })).code);
});
afterEach(async () => {
  vi.useRealTimers();
  await cloud.close();
});

describe('who is let in', () => {
  it('a code serves one device, and a join code for a quarter of an hour', async () => {
    const stranger = newDevice();
    expect(await stranger.ask('GET /v1/outlets')).toMatchObject({ http: 401 });
    expect(await stranger.activate('guess')).toMatchObject({ http: 404 });
    expect(await stranger.activate(cloud.activationCode)).toMatchObject({ error: 'activation_code_used' });
    expect(await a.activate(cloud.activationCode)).toMatchObject({ http: 200 });
    expect(await stranger.join('guess')).toMatchObject({ error: 'join_code_invalid' });

    const [fresh, old] = [await invite(), await invite()];
    // Turning away a device that is already in does not use up the code: a new till joins with it
    // next, even in lower case, as the fourth after a, b and c.
    expect(await b.join(fresh.code)).toMatchObject({ error: 'device_exists' });
    expect(await newDevice().join(fresh.code.toLowerCase())).toMatchObject({
      outletId: 'port',
      deviceCount: 4,
    });
    expect(await stranger.join(fresh.code)).toMatchObject({ error: 'join_code_used' });
    // The clock has stood still since `old` was made, so it is now exactly 15 minutes old: the
    // limit itself is already too late.
    later(15 * 60_000);
    expect(await stranger.join(old.code)).toMatchObject({ error: 'join_code_expired' });
  });

  it("a code needs the owner's fresh authenticator code, and the till's own signature", async () => {
    // The cashier shares the owner's authenticator secret, so the code is right and only the role
    // is left as a reason to refuse.
    await a.ask('POST /v1/staff/changes', propose('cashier', { ...OWNER, role: 'cashier' }));
    expect(await invite({ staffId: 'cashier' })).toMatchObject({ error: 'owner_factor_required' });
    expect(await invite({ staffId: 'nobody' })).toMatchObject({ error: 'owner_not_synced' });
    expect(await invite({ totpCode: 'wrong' })).toMatchObject({ error: 'invalid_mfa_code' });

    // The failed attempt above moved the clock and spent no code, so this one is fresh. A forged
    // proof is refused before the code is spent; signed, the request passes once, and after that
    // the code is spent for the other route too.
    const request = { staffId: 'owner', totpCode: codeNow() };
    const forged = { 'x-kavru-device-proof': `${Date.now()}.${'A'.repeat(86)}` };
    for (const route of ['POST /v1/owner/link-codes', 'POST /v1/staff/changes']) {
      expect(await a.ask(route, request, forged)).toMatchObject({ error: 'device_proof_invalid' });
    }
    expect(await a.ask('POST /v1/owner/link-codes', request)).toMatchObject({ http: 200 });
    expect(await a.ask('POST /v1/owner/recovery-codes', request)).toMatchObject({
      error: 'invalid_mfa_code',
    });
  });

  it('a till that renews its credential loses the old one, and keeps its place among the tills', async () => {
    const more = [newDevice(), newDevice(), newDevice(), newDevice()];
    for (const till of more) await till.join((await invite({ outletId: souk })).code);
    const client = new CloudClient(cloud.url);
    await expect(client.rotateCredential(b.authorization())).rejects.toThrow('device_proof_invalid');
    // The proof covers an empty body. The client takes the answer, not `ask`, so b goes on sending
    // its old secret until the header is replaced by hand.
    const proof = b.proofOf('POST', '/v1/devices/rotate-credential', '');
    const secret = await client.rotateCredential(b.authorization(), proof);

    expect(await b.ask('GET /v1/outlets')).toMatchObject({ http: 401 });
    const authorization = `Bearer ${b.deviceId}.${secret}`;
    const { outlets } = await b.ask('GET /v1/outlets', undefined, { authorization });
    // admitDevice keeps the place of a known device, so b still leads the six registers of the
    // souk.
    expect(outlets[1].registers).toMatchObject([b, c, ...more].map(({ deviceId }) => ({ deviceId })));
  });

  it('secrets reach only the outlets where they open a till, and lie in no file in the clear', async () => {
    await a.ask('POST /v1/staff/changes', propose('local', { ...OWNER, outletIds: ['port'] }));
    expect((await b.ask('GET /v1/staff/changes?since=0')).records).toMatchObject([
      { staffId: 'owner', totpSecret },
      { staffId: 'local', pinHash: null, totpSecret: null, secretsWithheld: true },
    ]);
    // The cloud is still open, so a write-ahead log beside the database is searched as well.
    for (const file of readdirSync(folder))
      expect(readFileSync(join(folder, file)).includes(totpSecret)).toBe(false);
  });
});

describe('two tills change one thing', () => {
  it('the first change of an account holds, and may be sent twice', async () => {
    const { version } = await b.ask('GET /v1/staff/changes?since=0');
    const rename = (displayName: string) => propose('owner', { ...OWNER, displayName }, version);
    const first = await a.ask('POST /v1/staff/changes', rename('Amal'));
    // A till that missed the answer sends its change again. Its base is stale by now, but the
    // content is what the cloud already holds, so there is no conflict. The same base with other
    // content loses, and is told the current record.
    expect(await a.ask('POST /v1/staff/changes', rename('Amal'))).toEqual(first);
    const second = await b.ask('POST /v1/staff/changes', rename('Badr'));
    expect(second).toMatchObject({ applied: [], conflicts: [{ displayName: 'Amal' }] });
  });

  it('so does that of a product, and a long catalogue comes in pages', async () => {
    const change = async (till: Device, productId: string, product: object) =>
      (await till.ask('POST /v1/catalogue/changes', { proposals: [{ productId, baseVersion: 0, product }] }))
        .results;
    // 250 products are more than the 200 records of one page, so the feed needs two: 200, then 50.
    const proposals = Array.from({ length: 250 }, (_, n) => ({ productId: `p${n}`, product: { sku: 'A' } }));
    await a.ask('POST /v1/catalogue/changes', { proposals });
    expect(await change(a, 'p0', { sku: 'A' })).toMatchObject([{ status: 'unchanged' }]);
    expect(await change(b, 'p0', { sku: 'B' })).toMatchObject([
      { status: 'conflict', current: { sku: 'A' } },
    ]);
    // This product waits for its picture and stays out of the feed, which is why the pages below
    // add up to 250 and not 251.
    expect(await change(b, 'new', { imageHash: 'not sent' })).toMatchObject([{ status: 'pending' }]);

    const first = await c.ask('GET /v1/catalogue/changes?since=0');
    const rest = await c.ask(`GET /v1/catalogue/changes?since=${first.version}`);
    expect([first.more, rest.more, first.products.length + rest.products.length]).toEqual([true, false, 250]);
  });

  it('a till that gains a tax category is offered its products again, which is no change of theirs', async () => {
    const push = async (till: Device, names: string[], proposals: object[] = []) => {
      const taxCategories = names.map((name) => ({ name }));
      return (await till.ask('POST /v1/catalogue/changes', { proposals, taxCategories })).results;
    };
    const pull = (since: number) => b.ask(`GET /v1/catalogue/changes?since=${since}`);
    const product = { taxCategoryName: 'TVA 7' };
    const [{ version }] = await push(a, ['TVA 7'], [{ productId: 'salt', product }]);
    // b declares no categories, so its first pull passes over the salt, though the version it gets
    // back already lies beyond it. Without a second offer b would miss the product for good.
    await push(b, []);
    const skipped = await pull(0);

    // The name matches without regard to case and brings the salt back into b's feed under its old
    // version. Declaring the same list again offers nothing.
    await push(b, ['tva 7']);
    const again = await pull(skipped.version);
    expect(again.products).toMatchObject([{ productId: 'salt', version }]);
    await push(b, ['tva 7']);
    expect((await pull(again.version)).products).toEqual([]);
    // The edit names the version from before the second offer. It would meet a conflict if that
    // offer had counted as a change.
    const edit = { productId: 'salt', baseVersion: version, product: { sku: 'SEL' } };
    expect(await push(a, ['TVA 7'], [edit])).toMatchObject([{ status: 'applied' }]);
    expect((await pull(again.version)).products[0].version).toBeGreaterThan(version);
  });

  it('a customer who was forgotten stays so', async () => {
    // By its date alone this snapshot could win over an anonymization dated today. The isAnonymous
    // mark makes the cloud leave the record as it is when b brings the name back under a new
    // eventId.
    const customer = { customerId: 'awa', displayName: 'Awa', phone: '0612', snapshotAt: '2999' };
    await a.tell('customer.upserted', { customer });
    await a.tell('customer.anonymized', {
      customerAnonymization: { customerId: 'awa', pseudonym: 'Client 1' },
    });
    await b.tell('customer.upserted', { customer });
    const { customers } = await c.ask('GET /v1/customers/directory?since=0');
    expect(customers).toMatchObject([{ displayName: 'Client 1', phone: null, active: false }]);
  });
});

describe('nothing is spent, refunded or received twice', () => {
  const sale = (till: Device, more: object) => ({
    sale: { saleId: newId(), deviceId: till.deviceId, scope: {}, lines: [], tenders: [], ...more },
  });

  it('credit', async () => {
    await a.tell('customer.upserted', {
      customer: { customerId: 'awa', creditCeiling: '100', active: true },
    });
    const ask = (till: Device, minimum: string, unsyncedReceivable = '0') =>
      till.ask('POST /v1/credit/allowance', { customerId: 'awa', minimum, unsyncedReceivable });
    // A minimum of zero takes nothing; c only learns what is left.
    const left = async () => (await ask(c, '0')).available;
    const lent = (till: Device, receivableAmount: string, more = {}) =>
      sale(till, { customerId: 'awa', receivableAmount, ...more });

    // Of the ceiling of 100, a is granted 30 and reports 20 lent but not yet sent, so 50 is left.
    // b asks for 50.01 and is granted nothing, not the 50 that remain.
    expect(await ask(a, '30.00', '20.00')).toMatchObject({ grantedTotal: '30.00', available: '50.00' });
    expect(await ask(b, '50.01')).toMatchObject({ error: 'credit_ceiling_exhausted', grantedTotal: '0.00' });
    const alone = lent(a, '20.00');
    expect(await a.tell('sale.posted', alone, 'event')).toBe('accepted');
    expect(await a.tell('sale.posted', alone, 'event')).toBe('already_accepted');
    // This sale draws on a's grant. 30 is now owed and 20 of the grant is still open, so 100 - 30
    // - 20 leaves 50.
    await a.tell('sale.posted', lent(a, '10.00', { creditAllowance: true }));
    expect(await left()).toBe('50.00');

    // a used 10 of its 30 and gives up the other 20, which makes 70; the repayment of 5.50 makes
    // 75.50.
    await a.ask('POST /v1/credit/allowance/release', { customerId: 'awa', localConsumedTotal: '10.00' });
    await b.tell('customer.ledger_entry', {
      entry: { customerId: 'awa', kind: 'repayment', amount: '5.50' },
    });
    // A sale without a list of tenders is not readable. Its savepoint is rolled back, so the 1.00
    // does not stay behind as debt.
    expect(await b.tell('sale.posted', lent(b, '1.00', { tenders: null }))).toBe('quarantined');
    expect(await left()).toBe('75.50');
  });

  it('goods that come back', async () => {
    const lines = [{ lineId: 'tea', quantity: '2.000' }];
    await a.tell('sale.posted', sale(a, { saleId: 'sold', receiptNumber: 'T-000007', lines }));
    const goods = (quantity: string) => ({
      originalLineId: 'tea',
      quantity,
      lineTotal: '5.00',
      taxAmount: '0',
    });
    const reserve = async (till: Device, quantity: string, returnId = newId()) =>
      (
        await till.ask('POST /v1/returns/reserve', {
          returnId,
          originalSaleId: 'sold',
          lines: [goods(quantity)],
        })
      ).error;

    expect(await reserve(b, '2')).toBeUndefined();
    expect(await reserve(c, '1')).toBe('return_exceeds_remaining');
    expect((await a.ask('GET /v1/returns/claims?since=0')).reservations).toMatchObject([{ quantity: '2' }]);
    // By now b's reservation has lapsed, and the whole 2.000 is free again.
    later(10 * 60_000);
    expect(await reserve(c, '1', 'back')).toBeUndefined();
    // One line may come back in parts. They add up to one claim, 0.500 + 0.500 = 1.000 and 5.00 +
    // 5.00 = 10.00, which takes the place of the reservation with the same returnId. 1.000
    // remains, so 1.001 is too much.
    const parts = [goods('0.500'), goods('0.500')];
    await c.tell('sale.returned', { return: { returnId: 'back', originalSaleId: 'sold', lines: parts } });
    expect(await a.ask('GET /v1/returns/claims?since=0')).toMatchObject({
      claims: [{ quantity: '1.000', lineTotal: '10.00' }],
      reservations: [],
    });
    expect(await reserve(b, '1.001')).toBe('return_exceeds_remaining');
    expect((await b.ask('GET /v1/sales/lookup?q=0007')).sales).toMatchObject([
      { lines: [{ returnedQuantity: '1.000' }] },
    ]);

    // a says that three events are yet to be sent, and authenticate keeps that number until a
    // reports another. What a did with its own sale may be among them, so b has to wait.
    await a.ask('GET /v1/outlets', undefined, { 'x-kavru-pending': '3' });
    expect([await reserve(b, '1'), await reserve(a, '1')]).toEqual(['origin_till_not_synced', 'same_till']);
  });

  it.each([
    [
      'a phone',
      { lines: [{ lineId: 'item', quantity: '1.000', serials: [{ serial: '35' }] }] },
      'cross_till_return_not_allowed',
    ],
    [
      'goods paid with points',
      { tenders: [{ method: 'loyalty', amount: '5.00' }] },
      'cross_till_return_not_allowed',
    ],
    ['a dish', { cafeOrderId: 'o', lines: [{ lineId: 'item', quantity: '1.000' }] }, undefined],
  ])('%s that only the seller can take back is not kept from it', async (_goods, more, refusal) => {
    // A hold would keep the goods from the till that sold them. The dish is therefore answered
    // without an error, yet leaves no reservation, just like the two refused cases.
    await a.tell('sale.posted', sale(a, { saleId: 'own', ...more }));
    const lines = [{ originalLineId: 'item', quantity: '1' }];
    const request = { returnId: 'away', originalSaleId: 'own', lines };
    expect((await b.ask('POST /v1/returns/reserve', request)).error).toBe(refusal);
    expect((await a.ask('GET /v1/returns/claims?since=0')).reservations).toEqual([]);
  });

  it('a request, and the transfer that answers a part of it', async () => {
    const rice = (quantity: string) => [{ productId: 'rice', quantity }];
    await a.tell('transfer.requested', {
      request: { requestId: 'r', sourceOutletId: souk, lines: rice('10') },
    });
    const claim = async (till: Device, what: string) => (await till.ask(`POST /v1/${what}/claim`, {})).error;
    expect(await claim(b, 'transfer-requests/r')).toBeUndefined();
    // c does not hold the claim, so its release changes nothing and b remains the holder.
    await c.ask('POST /v1/transfer-requests/r/release-claim', {});
    expect(await claim(c, 'transfer-requests/r')).toBe('transfer_request_already_claimed');
    // Six of the ten are sent. The request stays pending for the other four, and its claim is
    // lifted. The transfer goes to the port, so c does not find it in the souk's list.
    await b.tell('transfer.sent', {
      transfer: { transferId: 't', toOutletId: 'port', requestId: 'r', lines: rice('6') },
    });
    expect(await c.ask('GET /v1/transfers/sync')).toMatchObject({
      transfers: [],
      requests: [{ status: 'pending', claimedByDeviceId: null, lines: [{ quantityFulfilled: '6.000' }] }],
    });

    await a.tell('transfer.sent', { transfer: { transferId: 'back', toOutletId: souk, lines: rice('1') } });
    // The claims run one after the other, in the order written. b's counts for the whole souk, so
    // c comes too late.
    expect([
      await claim(a, 'transfers/back'),
      await claim(b, 'transfers/back'),
      await claim(c, 'transfers/back'),
    ]).toEqual(['transfer_wrong_destination', undefined, 'transfer_already_received']);
  });
});
