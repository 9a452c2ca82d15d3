import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { createServer } from 'node:tls';
import { lanCertificatePem, newLanIdentity } from '@kavru/checkout-engine/kitchen/screens/till-certificate';
import { expect, onTestFinished, test } from 'vitest';
import { type PinnedRequest, tlsRequest } from './pinned-request.ts';

const HUB = newLanIdentity(Date.now());
const OWN = newLanIdentity(Date.now());
const OK = 'HTTP/1.1 200 OK\r\n';

const CERTIFICATE = lanCertificatePem(HUB.certDer);

/** A hub that answers these bytes, and leaves the connection open. */
async function askHub(
  answer: string,
  more: Partial<PinnedRequest> = {},
  heard: string[] = [],
  cert = CERTIFICATE,
) {
  const server = createServer({ key: HUB.privateKeyPem, cert }, (socket) => {
    socket.on('error', () => {});
    socket.once('data', (request) => {
      heard.push(String(request));
      socket.write(answer);
    });
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  const { port } = server.address() as AddressInfo;
  const to = { host: '127.0.0.1', port, identity: OWN, pin: HUB.fingerprint, timeoutMs: 1500, maxBytes: 8 };
  return tlsRequest({ ...to, method: 'GET', path: '/', token: 'secret', ...more });
}

test('another till than the pinned one never hears the token', async () => {
  const heard: string[] = [];
  await expect(askHub(OK, { pin: OWN.fingerprint }, heard)).rejects.toMatchObject({
    message: 'hub_mismatch',
    seen: HUB.fingerprint,
  });
  expect(heard).toEqual([]);
});

test('without a pin, the answer tells whose it is', async () => {
  expect(await askHub(`${OK}x-kavru-mac: m\r\ncontent-length: 8\r\n\r\nnot json`, { pin: null })).toEqual({
    status: 200,
    json: null,
    text: 'not json',
    mac: 'm',
    peerFp: HUB.fingerprint,
  });
});

test.each([
  ['announces too much', `${OK}content-length: 9\r\n\r\n`, 'answer_too_large'],
  ['sends too much', `${OK}\r\n123456789`, 'answer_too_large'],
  ['stalls in its body', `${OK}content-length: 8\r\n\r\n1234`, 'timeout'],
])('a hub that %s', async (_case, answer, failure) => {
  await expect(askHub(answer)).rejects.toThrow(failure);
});

test('a hub that shows more certificates than its own is not listened to', async () => {
  await expect(askHub(OK, {}, [], CERTIFICATE.repeat(20))).rejects.toThrow('TLS handshake too long');
});
