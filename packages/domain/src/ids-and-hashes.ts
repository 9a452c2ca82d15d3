import { createHash, randomUUID } from 'node:crypto';
import { canonicalJson } from './canonical-json.ts';

/** A new random identifier for a record or an event: a version-4 UUID in lower case. */
export function newId(): string {
  return randomUUID();
}

/** SHA-256 of a text's UTF-8 bytes, or of bytes as they are, in 64 lower-case hexadecimal characters. */
export function sha256Hex(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

/** Binds an approval, an event or a repeated request to its exact content, whatever the member order. */
export function payloadHash(payload: unknown): string {
  return sha256Hex(canonicalJson(payload));
}
