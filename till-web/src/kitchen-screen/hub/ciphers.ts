import { channelOver } from '@kavru/domain/shop-network/channel-keys';
import { KEY_BYTES } from '@kavru/domain/shop-network/channel-labels';
import { CODE_KEY_COST, codeKeyInputs } from '@kavru/domain/shop-network/pairing-code';
import { chacha20poly1305 } from '@noble/ciphers/chacha.js';
import { equalBytes } from '@noble/ciphers/utils.js';
import { x25519 } from '@noble/curves/ed25519.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { hmac } from '@noble/hashes/hmac.js';
import { scryptAsync } from '@noble/hashes/scrypt.js';
import { sha256 } from '@noble/hashes/sha2.js';

const YIELD_EVERY_MS = 10;

/** A page that came over plain HTTP gets no ciphers from its browser, so it brings its own. */
export const channel = channelOver({
  sha256,
  hmac: (key, message) => hmac(sha256, key, message),
  hkdf: (inputKey, salt, info, length) => hkdf(sha256, inputKey, salt, info, length),
  equal: equalBytes,
  publicKeyOf: x25519.getPublicKey,
  agree: x25519.getSharedSecret,
  encrypt: (key, iv, aad, plain) => chacha20poly1305(key, iv, aad).encrypt(plain),
  decrypt: (key, iv, aad, sealed) => chacha20poly1305(key, iv, aad).decrypt(sealed),
});

/** Takes a while on a tablet, and lets the page go on drawing. */
export function kdsCodeKey(code: string, hub: string): Promise<Uint8Array> {
  return scryptAsync(...codeKeyInputs(code, hub), {
    ...CODE_KEY_COST,
    dkLen: KEY_BYTES,
    asyncTick: YIELD_EVERY_MS,
  });
}
