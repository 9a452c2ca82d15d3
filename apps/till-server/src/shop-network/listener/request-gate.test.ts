import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { expect, test } from 'vitest';

const FORM = { 'content-type': 'text/plain' };
const ELSEWHERE = { origin: 'http://192.168.1.7:4318' };
const CHUNKED = { 'transfer-encoding': 'chunked' };
const padded = (bytes: number): string => '{}'.padEnd(bytes);

test('the gate refuses in its order, with a code and nothing more', async () => {
  const { peer, till } = await openShopNetwork();
  const cases: [
    route: string,
    body: string,
    headers: Record<string, string>,
    status: number,
    error: string,
  ][] = [
    ['PUT /kds/api/hello', '', { host: 'evil.example' }, 421, 'host_not_allowed'],
    ['OPTIONS /kds/api/pair2', '', {}, 405, 'method_not_allowed'],
    ['POST /kds/api/hello', '', FORM, 404, 'not_found'],
    ['GET /kds/api/customer', '', {}, 404, 'not_found'],
    ['POST /kds/api/till/pair', '', FORM, 403, 'tls_required'],
    ['POST /kds/api/pair', '', { ...FORM, ...ELSEWHERE }, 415, 'unsupported_media_type'],
    ['POST /kds/api/pair', '', ELSEWHERE, 403, 'bad_origin'],
    [
      'POST /kds/api/pair',
      '{',
      { 'content-type': 'Application/JSON; charset=utf-8' },
      426,
      'upgrade_required',
    ],
    ['POST /kds/api/seen', padded(8193), {}, 413, 'payload_too_large'],
    ['POST /kds/api/seen', padded(8193), CHUNKED, 413, 'payload_too_large'],
    ['POST /kds/api/seen', padded(8192), {}, 401, 'screen_unauthorized'],
    ['POST /kds/api/s', padded(16_385), {}, 413, 'payload_too_large'],
    ['POST /kds/api/s', padded(16_384), {}, 401, 'session_unknown'],
    ['POST /kds/api/till/sync', '{', {}, 401, 'screen_unauthorized'],
    ['POST /kds/api/hs', '{"v":2', {}, 400, 'invalid_json'],
    ['POST /kds/api/hs', '  ', {}, 400, 'invalid_value'],
    ['POST /kds/api/pair2', 'null', {}, 400, 'invalid_value'],
    ['POST /kds/api/move', '[2]', {}, 400, 'invalid_value'],
    ['GET /kds/api/feed', '', { authorization: 'Bearer kds1.a.b' }, 401, 'screen_unauthorized'],
  ];
  for (const [route, body, headers, status, error] of cases) {
    const answer = await peer(21)(route, body, headers);
    expect([route, answer.status, answer.body]).toEqual([route, status, { error }]);
  }
  expect(till.errors).toEqual([]);
});

test('a page from another address of the shop can read the three routes that it needs, refusals too', async () => {
  const ask = (await openShopNetwork()).peer(21);
  const allowed = async (route: string) => {
    const { status, headers } = await ask(route, '', ELSEWHERE);
    return [status, headers['access-control-allow-origin']];
  };
  expect(await allowed('OPTIONS /kds/api/s')).toEqual([204, ELSEWHERE.origin]);
  expect(await allowed('GET /kds/api/hello')).toEqual([200, ELSEWHERE.origin]);
  expect(await allowed('POST /kds/api/s')).toEqual([401, ELSEWHERE.origin]);
  expect(await allowed('GET /kds/api/me')).toEqual([401, undefined]);
});

test('of the application folder, only the page and what the build lists is served', async () => {
  const folder = temporaryFolder();
  const manifest = {
    page: { file: 'assets/app.js', css: ['assets/gone.css'], assets: ['assets/../secret.txt'] },
  };
  const files = {
    'index.html': '<p>cuisine',
    'secret.txt': 'secret',
    'assets/app.js': 'start()',
    'assets/app.js.map': 'secret',
    '.vite/manifest.json': JSON.stringify(manifest),
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
  const { peer, shopNetwork } = await openShopNetwork({ kdsStaticDir: folder });
  const ask = peer(21);

  expect(shopNetwork.status().error).toBeNull();
  expect(await ask('GET /')).toMatchObject({ status: 302, headers: { location: '/kds/' } });
  expect(await ask('GET /kds/?a')).toMatchObject({
    body: '<p>cuisine',
    headers: { 'cache-control': 'no-cache', 'content-security-policy': expect.stringContaining("'self'") },
  });
  expect(await ask('HEAD /kds/assets/app.js')).toMatchObject({
    body: '',
    headers: { 'content-length': '7', 'content-type': 'text/javascript; charset=utf-8' },
  });
  const hidden = ['', '/secret.txt', '/.vite/manifest.json', '/assets/app.js.map', '/assets/../secret.txt'];
  for (const route of [
    ...hidden.map((path) => `GET /kds${path}`),
    'GET /kds/assets/gone.css',
    'POST /kds/',
  ]) {
    expect(await ask(route), route).toMatchObject({ status: 404, body: 'Not found' });
  }

  // The page and its scripts stay those of one build until the till starts again after an update.
  rmSync(folder, { recursive: true });
  expect(await ask('GET /kds/assets/app.js')).toMatchObject({ status: 200, body: 'start()' });
});
