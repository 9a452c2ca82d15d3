/*
 * Checks CloudClient over HTTP against a scripted cloud that records what reaches it. A failed
 * push resolves to null and leaves its reason in fields of the client, which the next push
 * updates; the other calls throw an error with status and code. Because of those fields, each test
 * starts with a new client and a new cloud. Answers given to next serve one request each, in
 * order, before the cloud returns to its usual behaviour.
 */
import { type ScriptedCloud, startScriptedCloud } from '@kavru/tests/support/cloud/scripted-cloud';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { CLIENT_APP_VERSION, CloudClient } from './cloud-client.ts';
import { CatalogueHttpError, CloudCallError, EnrollmentError } from './cloud-errors.ts';

const PUSH = 'POST /v1/sync/push';
const DEVICE = 'till-1';

let cloud: ScriptedCloud;
let client: CloudClient;
let authorization: string;

beforeEach(async () => {
  cloud = await startScriptedCloud();
  client = new CloudClient(cloud.url);
  // Joins the device's name and its secret with a dot, the form in which the cloud expects a
  // till's credential.
  authorization = `Bearer ${DEVICE}.${cloud.secretOf(DEVICE)}`;
});

describe('a push', () => {
  const event = { eventId: 'e1' };

  it('brings back the verdict on every event, and what the cloud can read', async () => {
    const report = { pending: 3, cafeSince: '2026-01-02', cafeBacklog: 0 };
    expect(await client.pushEvents([event], authorization, report)).toEqual([
      { eventId: 'e1', status: 'accepted' },
    ]);
    expect(client.eventSchemaMax).toBe(3);
    const [request] = cloud.requests;
    // The report travels in headers alone; the body holds nothing but the events.
    expect(request?.body).toEqual({ events: [event] });
    expect(request?.headers).toMatchObject({
      authorization,
      'content-type': 'application/json',
      'x-kavru-app-version': CLIENT_APP_VERSION,
      'x-kavru-pending': '3',
      'x-kavru-cafe-since': '2026-01-02',
      'x-kavru-cafe-backlog': '0',
    });

    for (const eventSchemaMax of [undefined, 2.5]) {
      // Set back to 3 in each turn, so that the 1 below can only come from the answer. A missing
      // or fractional number counts as schema 1, and missing outcomes give an empty list, not
      // null.
      client.eventSchemaMax = 3;
      cloud.next(PUSH, { body: { eventSchemaMax } });
      expect(await client.pushEvents([event], authorization)).toEqual([]);
      expect(client.eventSchemaMax).toBe(1);
    }
  });

  // Seconds become milliseconds, so 1.5 gives 1500, and 7200 is cut to one hour. Zero, negative,
  // empty and date values give no wait, and neither does a header on status 500.
  it.each([
    [429, '120', 120_000],
    [503, '1.5', 1500],
    [429, '7200', 3_600_000],
    [429, '0', null],
    [429, '-5', null],
    [429, '', null],
    [429, 'Wed, 21 Oct 2026 07:28:00 GMT', null],
    [500, '120', null],
  ])('answered %i with retry-after "%s" waits %s ms', async (status, retryAfter, expected) => {
    cloud.next(PUSH, { status, headers: { 'retry-after': retryAfter } });
    expect(await client.pushEvents([event], authorization)).toBeNull();
    expect(client.lastRetryAfterMs).toBe(expected);
    // Being told to wait is no refusal of the credential.
    expect(client.lastRejection).toBeNull();
  });

  it('keeps the refusal of the credential until the next push', async () => {
    expect(await client.pushEvents([event])).toBeNull();
    expect(client.lastRejection).toEqual({ status: 401, error: 'device_auth_required' });
    // The body is not JSON and names no error, so the code is made from the status: http_403.
    cloud.next(PUSH, { status: 403, body: '<html>' });
    expect(await client.pushEvents([event], authorization)).toBeNull();
    expect(client.lastRejection).toEqual({ status: 403, error: 'http_403' });
    await client.pushEvents([event], authorization);
    // A push that gets through clears the refusal, so an old one is not reported again.
    expect(client.lastRejection).toBeNull();
  });

  it('is null and no error when the answer is lost, late or unreadable', async () => {
    client.eventSchemaMax = 2;
    cloud.next(PUSH, { lost: 'answer' }, { body: 'no JSON' });
    for (let turn = 0; turn < 2; turn += 1) {
      expect(await client.pushEvents([event], authorization)).toBeNull();
    }
    // Neither failure says anything about what the cloud reads or how much it can take, so the
    // schema stays at 2 and the share at 1.
    expect([client.eventSchemaMax, client.pushShare]).toEqual([2, 1]);
    // The cloud had taken it in the first time.
    expect(await client.pushEvents([event], authorization)).toEqual([
      { eventId: 'e1', status: 'already_accepted' },
    ]);
    // The event was sent again but is held once: the cloud knows it by its eventId, which is why a
    // push with a lost answer can be repeated.
    expect(cloud.events).toEqual([event]);
    await cloud.turnOff();
    expect(await client.pushEvents([event], authorization)).toBeNull();
  });

  it('is given up after a while, and the next one is smaller', async () => {
    // Gives up after 50 ms, well before the first answer, which comes after 1000 ms.
    const impatient = new CloudClient(cloud.url, 50);
    cloud.next(PUSH, { delayMs: 1000 }, { lost: 'rest' });
    // The share halves with each push that is given up, from 1 to 1/2 and then 1/4. An answer
    // whose rest never comes counts like a late one.
    for (const pushShare of [1 / 2, 1 / 4]) {
      expect(await impatient.pushEvents([event], authorization)).toBeNull();
      expect(impatient.pushShare).toBe(pushShare);
    }
  });
});

describe('a device call', () => {
  it('names a version that fits into its header', async () => {
    expect(CLIENT_APP_VERSION).toBe('checkout-cli/1.0.0');
    vi.stubEnv('KAVRU_APP_VERSION', 'v'.repeat(100));
    // The version is worked out when the module loads, so the new variable shows only in a fresh
    // import.
    vi.resetModules();
    const { CLIENT_APP_VERSION: given } = await import('./cloud-client.ts');
    // Comes before the check, so that a failing check does not leave the variable set for later
    // tests.
    vi.unstubAllEnvs();
    // A hundred characters are cut to 64.
    expect(given).toBe('v'.repeat(64));
  });

  it('signs the bytes that it sends and the path with its query', async () => {
    const signer = vi.fn((method: string, path: string, rawBody: string) => `${method} ${path} ${rawBody}`);
    const path = '/v1/staff/changes?since=4';
    const body = { proposals: [], note: 'été' };
    // Sends back the text as it arrived, so the signer's input can be compared with what was
    // really transmitted. The accented note would reveal a difference in encoding.
    cloud.answer('POST /v1/staff/changes', ({ text }) => ({ body: { text } }));
    const answer = await client.deviceCall(
      'POST',
      path,
      authorization,
      body,
      { pending: 0, tills: 2 },
      signer,
    );
    expect(signer).toHaveBeenCalledWith('POST', path, answer.text);
    expect(cloud.requests[0]?.headers).toMatchObject({ 'x-kavru-pending': '0', 'x-kavru-tills': '2' });

    signer.mockReturnValue('proof');
    await client.deviceCall('GET', path, authorization, undefined, {}, signer);
    // A call without a body signs the empty string in its place, and the query remains part of the
    // signed path.
    expect(signer).toHaveBeenLastCalledWith('GET', path, '');
    const { headers } = cloud.requests[1]!;
    expect(headers['x-kavru-device-proof']).toBe('proof');
    expect(headers).not.toHaveProperty('content-type');
    // The empty report adds no header, so a missing number is not sent as a zero.
    expect(headers).not.toHaveProperty('x-kavru-tills');
  });

  it('tells a refusal from a cloud that is out of reach', async () => {
    const body = { error: 'outlet_unknown', detail: 'no such outlet', outletId: 'o' };
    cloud.next('GET /v1/outlets', { status: 404, body });
    // A function, so that the same call can be made again once the cloud is turned off.
    const call = () => client.deviceCall('GET', '/v1/outlets', authorization);
    const refused = await call().catch((error: unknown) => error);
    expect(refused).toBeInstanceOf(CloudCallError);
    // Callers decide by status and code: syncCafeMenu takes 404 for a cloud without that service
    // and records the code of other failures.
    expect(refused).toMatchObject({
      status: 404,
      code: 'outlet_unknown',
      body,
      message: 'cloud call failed: 404 outlet_unknown (no such outlet)',
    });
    await cloud.turnOff();
    // Status 0 is no HTTP status, so it cannot be confused with a refusal. The body is then an
    // empty record.
    await expect(call()).rejects.toMatchObject({ status: 0, code: 'unreachable', body: {} });
  });
});

describe('the catalogue', () => {
  it('travels with the till credential, and says why it does not', async () => {
    // Nothing is newer than version 7, so the answer repeats it and the caller's place does not
    // move.
    expect(await client.pullCatalogue(7, authorization)).toEqual({ products: [], version: 7, more: false });
    await client.pushCatalogue({ proposals: [] }, authorization);
    expect(cloud.requests[1]?.headers).not.toHaveProperty('x-kavru-app-version');
    const upload = client.uploadProductImage(Buffer.from('photo'), authorization);
    await expect(upload).rejects.toThrow(new CatalogueHttpError(503, 'images_not_configured'));
    // The picture goes as base64 inside JSON, and the request reached the cloud although it was
    // refused.
    expect(cloud.requests[2]?.body).toEqual({ data: 'cGhvdG8=' });
    await cloud.turnOff();
    await expect(client.pullCatalogue(7, authorization)).rejects.toMatchObject({
      status: 0,
      code: 'unreachable',
    });
  });

  it('fetches a photo from where it lies, without showing the credential there', async () => {
    // A second server plays the storage, so its own record shows which headers arrive after the
    // redirect.
    const storage = await startScriptedCloud();
    const bytes = new Uint8Array([0xff, 0xd8, 0, 1]);
    const route = 'GET /v1/catalogue/images/:hash';
    storage.next('GET /photo', { body: bytes });
    cloud.answer(route, ({ url }) =>
      url.endsWith('a%2Fb')
        ? { status: 302, headers: { location: `${storage.url}/photo` } }
        : { status: 404 },
    );
    expect(await client.downloadProductImage('a/b', authorization)).toEqual(bytes);
    expect(storage.requests[0]?.headers).not.toHaveProperty('authorization');
    // A 404 is an ordinary null, which lets fetchMissingImages go on to the next picture. The
    // refusal below throws, since its code tells the caller to stop asking.
    expect(await client.downloadProductImage('gone', authorization)).toBeNull();
    cloud.answer(route, () => ({ status: 503, body: { error: 'images_not_configured' } }));
    const refused = client.downloadProductImage('a', authorization);
    await expect(refused).rejects.toThrow(new CatalogueHttpError(503, 'images_not_configured'));
    await cloud.turnOff();
    const lost = client.downloadProductImage('a', authorization);
    await expect(lost).rejects.toThrow(new CatalogueHttpError(0, 'unreachable'));
  });
});

describe('a new device', () => {
  // Serves both activateDevice and joinTenant.
  const request = {
    code: 'c',
    deviceId: 'd',
    registerId: 'r',
    deviceEpoch: 'e',
    proofPublicKey: 'k',
    legalEntityId: 'l',
    outletId: 'o',
  };

  it('is not taken in without its secret and its tenant', async () => {
    // Status 200 is not enough: the tenant is missing, so the call fails with the code http_200.
    cloud.next('POST /v1/devices/activate', { body: { deviceSecret: 's' } });
    await expect(client.activateDevice(request)).rejects.toThrow(
      new EnrollmentError(200, 'http_200', 'activation failed: 200 http_200'),
    );
    const locale = { country: 'SN', currency: 'XOF' };
    cloud.next('POST /v1/devices/activate', { body: { deviceSecret: 's', tenantId: 't', locale } });
    // The locale has just a country and a currency, and is dropped whole instead of being passed
    // on in part. An owner's name that is not sent becomes null.
    expect(await client.activateDevice(request)).toMatchObject({ ownerName: null, locale: null });
    cloud.next('POST /v1/devices/join', { status: 410, body: { error: 'code_expired', detail: 'too late' } });
    await expect(client.joinTenant(request)).rejects.toMatchObject({
      status: 410,
      code: 'code_expired',
      message: 'joining failed: 410 code_expired (too late)',
    });
  });

  it('enrols with the operator token and replaces its secret', async () => {
    cloud.next('POST /v1/devices/enroll', { status: 403, body: { error: 'enrollment_disabled' } });
    // No token is given here, and the message adds which variable to set to the cloud's code.
    await expect(client.enrollDevice({ deviceId: 'd' })).rejects.toThrow(
      'device enrollment failed: 403 enrollment_disabled — set KAVRU_ENROLLMENT_TOKEN to the token issued by the ' +
        'Kavru operator',
    );
    cloud.next('POST /v1/devices/enroll', { body: { deviceSecret: 's', reenrolled: 1 } });
    // The answer says 1 and not true, so reenrolled comes out as false.
    expect(await client.enrollDevice({ deviceId: 'd' }, 'token')).toEqual({
      deviceSecret: 's',
      reenrolled: false,
    });
    expect(cloud.requests[1]?.headers.authorization).toBe('Bearer token');

    // Two answers in a row: the first rotation succeeds, the second is refused without a body.
    cloud.next('POST /v1/devices/rotate-credential', { body: { deviceSecret: 'new' } }, { status: 401 });
    expect(await client.rotateCredential(authorization, 'proof')).toBe('new');
    expect(cloud.requests[2]).toMatchObject({ text: '', headers: { 'x-kavru-device-proof': 'proof' } });
    // The text is compared as a part of the message, so whatever follows the status is left open.
    await expect(client.rotateCredential(authorization)).rejects.toThrow('credential rotation failed: 401 ');
  });
});
