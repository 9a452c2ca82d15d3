import { generateKeyPairSync } from 'node:crypto';
import { Worker } from 'node:worker_threads';
import {
  buildSelfSignedCertificate,
  lanCertificatePem,
  newLanIdentity,
} from '@kavru/checkout-engine/kitchen/screens/till-certificate';
import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSharedPort } from './shared-port.ts';

const THREADS = 4;
const ATTACK_MS = 3000;
/** A till that can be held up answers most quotes after a second or later; any other after some milliseconds. */
const LONG_WAIT_MS = 250;

/** What anybody on the shop's Wi-Fi can do without a pairing code, in a thread of its own. */
const STRANGER = `
  const { createCipheriv, createHmac } = require('node:crypto');
  const net = require('node:net');
  const tls = require('node:tls');
  const { attack, ...options } = require('node:worker_threads').workerData;

  const HEAD = 'POST /kds/api/s HTTP/1.1\\r\\nhost: 127.0.0.1\\r\\ncontent-type: application/json\\r\\n';
  const CRUMBS = '1\\r\\n \\r\\n'.repeat(10_000);

  function flood(socket, next) {
    if (!socket.destroyed) socket.write(next(), () => setImmediate(flood, socket, next));
  }

  function derived(secret, label, size) {
    const info = [Buffer.of(0, size, 6 + label.length), Buffer.from('tls13 ' + label), Buffer.of(0, 1)];
    return createHmac('sha256', secret).update(Buffer.concat(info)).digest().subarray(0, size);
  }

  /** Records that each announce another key (KeyUpdate), and ask for one too. So many were sent under the first. */
  function keyUpdates(secret, length = 10_000, sent = 0) {
    const head = Buffer.of(23, 3, 3, 0, 22);
    return () => {
      const records = Array.from({ length }, () => {
        const [key, iv] = [derived(secret, 'key', 16), derived(secret, 'iv', 12)];
        iv[11] ^= sent;
        sent = 0;
        const cipher = createCipheriv('aes-128-gcm', key, iv).setAAD(head);
        secret = derived(secret, 'traffic upd', 32);
        return Buffer.concat([head, cipher.update(Buffer.of(24, 0, 0, 1, 1, 22)), cipher.final(), cipher.getAuthTag()]);
      });
      return Buffer.concat(records);
    };
  }

  const attacks = {
    'a long chain of certificates': () => tls.connect(options),
    'a body in crumbs': () => {
      const socket = net.connect(options);
      socket.write(HEAD + 'transfer-encoding: chunked\\r\\n\\r\\n');
      flood(socket, () => CRUMBS);
      return socket;
    },
    'new keys without end': () =>
      // What ends its half of the handshake has to go first.
      withSecret((socket, secret) => setTimeout(flood, 10, socket, keyUpdates(secret))),
    'new keys after a half-close': () =>
      withSecret((socket, secret, secured) => {
        const records = keyUpdates(secret, 50, 1)();
        secured.once('secureConnect', () => secured.write('GET / HTTP/1.1\\r\\n\\r\\n'));
        secured.on('data', () => {}).once('end', () => socket.write(records));
      }),
  };

  function withSecret(use) {
    const socket = net.connect(options);
    const secured = tls.connect({ socket, rejectUnauthorized: false, ciphers: 'TLS_AES_128_GCM_SHA256' });
    secured.on('error', () => {}).on('keylog', (line) => {
      const [label, , secret] = String(line).trim().split(' ');
      if (label === 'CLIENT_TRAFFIC_SECRET_0') use(socket, Buffer.from(secret, 'hex'), secured);
    });
    return socket;
  }
  const begin = () => attacks[attack]().on('error', () => {}).on('data', () => {}).once('close', begin);
  for (let connections = 0; connections < 8; connections++) begin();
`;

/** A hundred of which each names the next as its issuer, and takes milliseconds to check. */
function longChain(): { key: string; cert: string } {
  const { privateKeyPem: key, certDer } = newLanIdentity();
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'sect571r1' });
  const slow = buildSelfSignedCertificate(privateKey, publicKey, Date.now());
  const chain = Array.from({ length: 100 }, (_, place) => {
    const certificate = Buffer.from(place === 0 ? certDer : slow);
    for (const name of [`kavru-${2001 + place}`, `kavru-${2000 + place}`])
      certificate.write(name, certificate.indexOf('kavru-till'));
    return lanCertificatePem(certificate);
  });
  return { key, cert: chain.join('') };
}

function letIn(attack: string, port: number, shown = {}): void {
  const workerData = { attack, host: '127.0.0.1', port, rejectUnauthorized: false, ...shown };
  const stranger = new Worker(STRANGER, { eval: true, workerData });
  onTestFinished(() => void stranger.terminate());
}

test.each(['a long chain of certificates', 'a body in crumbs', 'new keys without end'])(
  'nobody at the counter waits for a stranger who sends %s',
  async (attack) => {
    const { till, shop, port } = await openShopNetwork();
    for (let thread = 0; thread < THREADS; thread++) letIn(attack, port, longChain());

    let stoodStillMs = 0;
    const started = performance.now();
    for (let asked = started; asked - started < ATTACK_MS; asked = performance.now()) {
      const lines = [{ productId: 'water', quantity: 1 }];
      expect((await till.call(shop.cashier, 'POST /api/quote', { lines })).status).toBe(200);
      const waitedMs = performance.now() - asked;
      if (waitedMs > LONG_WAIT_MS) stoodStillMs += waitedMs;
    }
    expect(stoodStillMs).toBeLessThan(ATTACK_MS / 3);
  },
);

test('a stranger who still asks for new keys when the till has hung up does not end it', async () => {
  const [crashed, hungUp] = [vi.fn(), vi.fn()];
  process.on('uncaughtExceptionMonitor', crashed);
  onTestFinished(() => void process.off('uncaughtExceptionMonitor', crashed));

  const { privateKeyPem: key, certDer } = newLanIdentity();
  const shared = createSharedPort({
    tls: { key, cert: lanCertificatePem(certDer) },
    mayConnect: () => true,
    isOwnDevice: () => false,
    onError: crashed,
    handle: ({ socket }) =>
      void setTimeout(() => {
        socket.once('close', hungUp).end();
        // The till is busy until the stranger has replied.
        for (const end = performance.now() + 50; performance.now() < end; );
      }, 20),
  });
  onTestFinished(() => shared.close());
  letIn('new keys after a half-close', await shared.listen(0, '127.0.0.1'));
  await vi.waitFor(() => expect(hungUp.mock.calls.length).toBeGreaterThan(20), 20_000);
  expect(crashed).not.toHaveBeenCalled();
});
