/*
 * Holds the channel built on Node's ciphers to a fixed vector, then checks that damaged, misplaced
 * or malformed input is refused, along with the text and address helpers of the network.
 */
import { kdsCodeKey } from '@kavru/checkout-engine/kitchen/screens/pairing-codes';
import { isPrivateIPv4, lanLocalName } from '@kavru/domain/shop-network/addresses';
import { b64, decodeBase64Url, unb64 } from '@kavru/domain/shop-network/base64url';
import { label, nonce, STEP } from '@kavru/domain/shop-network/channel-labels';
import { expect, test } from 'vitest';
import { filled, HUB, VECTOR, vectorBy } from '../../../../tests/support/shop-network/channel-vector.ts';
import { channel } from './channel-ciphers.ts';

test('the till makes every key, proof and sealed message to the byte', () => {
  expect(vectorBy(channel, kdsCodeKey('abcd-2345', HUB))).toEqual(VECTOR);
});

test('a sealed message opens only whole and in its own place', () => {
  const session = { sid: 'a', c2s: filled(1), s2c: filled(1) };
  const envelope = channel.requestEnvelope(session, 5);
  const sealed = envelope.seal('thé');
  expect(envelope.open(sealed)).toBe('thé');
  // In turn: shorter than the 16-byte tag, first byte gone, wrong counter, wrong session, wrong
  // direction. Both directions share the same key bytes here, so the last case cannot fail through
  // the key.
  expect([
    envelope.open(sealed.subarray(0, 15)),
    envelope.open(sealed.subarray(1)),
    channel.requestEnvelope(session, 6).open(sealed),
    channel.requestEnvelope({ ...session, sid: 'b' }, 5).open(sealed),
    channel.answerEnvelope(session, 5).open(sealed),
  ]).toEqual(Array(5).fill(null));
});

test('weak keys, empty proofs, counters out of range and ambiguous labels are refused', () => {
  for (const key of [filled(0), filled(9, 33), null]) expect(channel.x25519(filled(1), key)).toBeNull();
  // `timingSafeEqual` accepts two empty inputs and throws on unequal lengths; `macEqual` must
  // answer false to both.
  expect(channel.macEqual(filled(0, 0), filled(0, 0)) || channel.macEqual(filled(1), filled(1, 31))).toBe(
    false,
  );
  // Four bytes for the first number, eight for the counter, highest byte first.
  expect(Buffer.from(nonce(1, 2 ** 48 - 1)).toString('hex')).toBe('000000010000ffffffffffff');
  for (const counter of [2 ** 48, 1.5, -1]) expect(() => nonce(0, counter)).toThrow('counter');
  expect(() => label(STEP.MoveProof, 'a|b')).toThrow('transcript part');
});

test('bytes have one text only, and only a sealed message may be long', () => {
  // `AB` leaves bits over that are not zero, so it would be a second spelling of the byte that
  // `AA` stands for.
  for (const text of ['AA==', 'A+', 'A/', 'AAAAA', 'AB', 'AA A', 12]) expect(unb64(text)).toBeNull();
  expect(unb64('', 32)).toBeNull();
  const long = filled(0xfb, 20_000);
  expect([unb64(b64(long)), decodeBase64Url(b64(long))]).toEqual([null, long]);
});

test('names and addresses of the shop network', () => {
  expect(lanLocalName(HUB)).toBe('kavru-b62a8e6f8d35');
  // Two lie just outside the private ranges, one has an impossible 256, and loopback does not
  // count.
  const addresses = ['172.31.255.255', '172.32.0.1', '192.169.0.1', '10.0.0.256', '127.0.0.1'];
  expect(addresses.filter((address) => isPrivateIPv4(address))).toEqual(['172.31.255.255']);
});
