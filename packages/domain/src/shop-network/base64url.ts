const FIELD_MAX = 4096;
/** A sealed answer may hold a product's picture, or all cards of a day on which a kitchen marked none of them ready. */
const MESSAGE_MAX = 16_000_000;
/** So many bytes go into one call as its arguments. */
const CHUNK_BYTES = 8192;

/** Base64url without padding: the form of all bytes on the shop's network. */
export function b64(bytes: Uint8Array): string {
  let binary = '';
  for (let at = 0; at < bytes.length; at += CHUNK_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(at, at + CHUNK_BYTES));
  }
  return btoa(binary).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

/** Null for all but the one text that `b64` gives for some bytes, and for another `length` than the one asked. */
export function decodeBase64Url(text: unknown, length?: number): Uint8Array | null {
  if (typeof text !== 'string' || text.length > MESSAGE_MAX) return null;
  if (text.length % 4 === 1 || /[^\w-]/.test(text)) return null;
  const binary = atob(text.replaceAll('-', '+').replaceAll('_', '/'));
  if (length !== undefined && binary.length !== length) return null;
  const bytes = new Uint8Array(binary.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at);
  return b64(bytes) === text ? bytes : null;
}

/** `decodeBase64Url` for a key, a proof or another short field. */
export function unb64(text: unknown, length?: number): Uint8Array | null {
  return typeof text === 'string' && text.length <= FIELD_MAX ? decodeBase64Url(text, length) : null;
}
