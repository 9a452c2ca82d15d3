import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  createPrivateKey,
  createPublicKey,
  diffieHellman,
  hkdfSync,
  type KeyObject,
  randomBytes,
  timingSafeEqual,
} from 'node:crypto';
import { channelOver } from '@kavru/domain/shop-network/channel-keys';
import { KEY_BYTES, TAG_BYTES } from '@kavru/domain/shop-network/channel-labels';

/** Stands in for a key or ticket that is not there, so that a refusal takes as long as an acceptance. */
export const DUMMY_KEY: Uint8Array = randomBytes(KEY_BYTES);

// Node takes X25519 keys only in their DER wrapping.
const PKCS8_PREFIX = Buffer.from('302e020100300506032b656e04220420', 'hex');
const SPKI_PREFIX = Buffer.from('302a300506032b656e032100', 'hex');

function privateKeyFrom(raw: Uint8Array): KeyObject {
  return createPrivateKey({ key: Buffer.concat([PKCS8_PREFIX, raw]), format: 'der', type: 'pkcs8' });
}

function publicKeyFrom(raw: Uint8Array): KeyObject {
  return createPublicKey({ key: Buffer.concat([SPKI_PREFIX, raw]), format: 'der', type: 'spki' });
}

/** The keys, proofs and sealed messages of the shop's network, on Node's ciphers. */
export const channel = channelOver({
  sha256: (message) => createHash('sha256').update(message).digest(),
  hmac: (key, message) => createHmac('sha256', key).update(message).digest(),
  hkdf: (inputKey, salt, info, length) => new Uint8Array(hkdfSync('sha256', inputKey, salt, info, length)),
  equal: timingSafeEqual,
  publicKeyOf: (privateKey) =>
    createPublicKey(privateKeyFrom(privateKey))
      .export({ format: 'der', type: 'spki' })
      .subarray(SPKI_PREFIX.length),
  agree: (own, peer) => diffieHellman({ privateKey: privateKeyFrom(own), publicKey: publicKeyFrom(peer) }),
  encrypt(key, iv, aad, plain) {
    const cipher = createCipheriv('chacha20-poly1305', key, iv, { authTagLength: TAG_BYTES });
    cipher.setAAD(aad, { plaintextLength: plain.length });
    return Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]);
  },
  decrypt(key, iv, aad, sealed) {
    const body = sealed.subarray(0, -TAG_BYTES);
    const decipher = createDecipheriv('chacha20-poly1305', key, iv, { authTagLength: TAG_BYTES });
    decipher.setAAD(aad, { plaintextLength: body.length }).setAuthTag(sealed.subarray(-TAG_BYTES));
    return Buffer.concat([decipher.update(body), decipher.final()]);
  },
});
