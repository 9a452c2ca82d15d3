import { createHash, randomUUID } from 'node:crypto';
import { canonicalJson } from './canonical-json.ts';

/** A new random identifier for a record or an event: a version-4 UUID in lower case. */
export function newId(): string {
  return randomUUID();
}

/**
 * The identifier of a row in a journal that only grows. It looks like any other, but begins with the time: random ones
 * would scatter each sale over all pages of every index, and slow the till with its age. Never for a secret, nor where
 * the beginning is shown or searched, as a sale's is: a whole hour of them begins alike.
 */
export function newJournalId(): string {
  const time = Date.now().toString(16).padStart(12, '0');
  return `${time.slice(0, 8)}-${time.slice(8)}${randomUUID().slice(13)}`;
}

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

/** The form of all identifiers that the cloud or a browser may make for the till. Either case counts. */
export function isUuid(value: unknown): value is string {
  return typeof value === 'string' && UUID.test(value);
}

/** SHA-256 of a text's UTF-8 bytes, or of bytes as they are, in 64 lower-case hexadecimal characters. */
export function sha256Hex(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

/** Binds an approval, an event or a repeated request to its exact content, whatever the member order. */
export function payloadHash(payload: unknown): string {
  return sha256Hex(canonicalJson(payload));
}
