import {
  createCipheriv,
  createDecipheriv,
  createHmac,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  scryptSync,
} from 'node:crypto';

// The channel's arithmetic once more, straight on Node's primitives. A device that shared the till's code would share
// its mistakes, and could not forge.

export type Bytes = Uint8Array | string;

export const text = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64url');
export const bytesOf = (text: string): Buffer => Buffer.from(text, 'base64url');

export const step = (word: string, ...parts: (string | number)[]): string =>
  `kavru-kds/2 ${[word, ...parts].join('|')}`;

export const proof = (key: Bytes, message: string): string =>
  createHmac('sha256', key).update(message).digest('base64url');

export const derive = (secret: Bytes, salt: Bytes, info: string, length = 32): Buffer =>
  Buffer.from(hkdfSync('sha256', secret, salt, info, length));

export const codeKeyOf = (hubId: string, code: string): Buffer => scryptSync(code, step('pair', hubId), 32);

/** A fresh key pair: `e` is sent, and `agree` takes the `e` of the answer. */
export function ephemeral(): { e: string; agree(theirs: string): Buffer } {
  const { publicKey, privateKey } = generateKeyPairSync('x25519');
  const peerKey = (x: string) => createPublicKey({ format: 'jwk', key: { kty: 'OKP', crv: 'X25519', x } });
  return {
    e: text(publicKey.export({ format: 'der', type: 'spki' }).subarray(-32)),
    agree: (theirs) => diffieHellman({ privateKey, publicKey: peerKey(theirs) }),
  };
}

function nonce(direction: number, counter: number): Buffer {
  return Buffer.from(direction.toString(16).padStart(8, '0') + counter.toString(16).padStart(16, '0'), 'hex');
}

export function sealRequest(key: Uint8Array, counter: number, context: string, plain: string): string {
  const cipher = createCipheriv('chacha20-poly1305', key, nonce(0, counter), { authTagLength: 16 });
  cipher.setAAD(Buffer.from(context), { plaintextLength: Buffer.byteLength(plain) });
  return text(Buffer.concat([cipher.update(plain), cipher.final(), cipher.getAuthTag()]));
}

/** Throws for an answer that the till did not seal just so. */
export function openAnswer(key: Uint8Array, counter: number, context: string, c: string) {
  const [cipherText, tag] = [bytesOf(c).subarray(0, -16), bytesOf(c).subarray(-16)];
  const cipher = createDecipheriv('chacha20-poly1305', key, nonce(1, counter), { authTagLength: 16 });
  cipher.setAAD(Buffer.from(context), { plaintextLength: cipherText.length }).setAuthTag(tag);
  return JSON.parse(Buffer.concat([cipher.update(cipherText), cipher.final()]).toString());
}
