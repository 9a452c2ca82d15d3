import type { JsonRecord } from '@kavru/domain/json-values';
import { b64, unb64 } from '@kavru/domain/shop-network/base64url';
import { KEY_BYTES, PROTOCOL_VERSION } from '@kavru/domain/shop-network/channel-labels';
import { channel } from '../channel-ciphers.ts';
import { invalidValue } from '../listener/refusals.ts';

// What pairing, handshake, upgrade and move have in common: their fields, and the agreement on a secret.

export function assertVersion({ v }: JsonRecord): void {
  if (v !== PROTOCOL_VERSION) throw invalidValue();
}

/** A proof or a public key. */
export function bytesField(value: unknown): Uint8Array {
  const bytes = unb64(value, KEY_BYTES);
  if (!bytes) throw invalidValue();
  return bytes;
}

/** A public key as the text that the proofs name. */
export function keyField(value: unknown): string {
  return b64(bytesField(value));
}

export function screenIdField(value: unknown): string {
  if (typeof value !== 'string' || !/^[\w-]{1,64}$/.test(value)) throw invalidValue();
  return value;
}

/** Answers the tablet's fresh public key `eT` with one of the till, `eH`. `dh` is the secret of the two. */
export function agreeWith(eT: string): { dh: Uint8Array; eH: string } {
  const { privateKey, e } = channel.x25519Pair();
  const dh = channel.x25519(privateKey, unb64(eT));
  if (!dh) throw invalidValue();
  return { dh, eH: e };
}
