import { sha256Hex } from './ids-and-hashes.ts';

/** The largest picture that a product may carry. */
export const PRODUCT_IMAGE_MAX_BYTES = 128 * 1024;
/** Longer base64 text is refused without being decoded. */
const BASE64_MAX_LENGTH = Math.ceil(PRODUCT_IMAGE_MAX_BYTES / 3) * 4 + 4;
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;

/** The form of a picture's hash, by which tills and cloud name the picture. */
export const IMAGE_HASH_RE = /^[0-9a-f]{64}$/;

export type ImageType = 'image/jpeg' | 'image/png' | 'image/webp';

export interface ProductImage {
  bytes: Uint8Array;
  contentType: ImageType;
  hash: string;
}

export class ProductImageError extends Error {
  readonly code: 'image_invalid' | 'image_too_large';

  constructor(code: 'image_invalid' | 'image_too_large', message: string) {
    super(message);
    this.code = code;
  }
}

/** Recognises a picture by its first bytes; the rest is not examined. */
export function productImageType(bytes: Uint8Array): ImageType | null {
  if (hasBytes(bytes, 0, [0xff, 0xd8, 0xff])) return 'image/jpeg';
  if (hasBytes(bytes, 0, [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])) return 'image/png';
  const riff = hasBytes(bytes, 0, [0x52, 0x49, 0x46, 0x46]);
  if (riff && hasBytes(bytes, 8, [0x57, 0x45, 0x42, 0x50])) return 'image/webp';
  return null;
}

function hasBytes(bytes: Uint8Array, offset: number, signature: readonly number[]): boolean {
  return signature.every((byte, index) => bytes[offset + index] === byte);
}

function productImageHash(bytes: Uint8Array): string {
  return sha256Hex(bytes);
}

/** Checks a picture that arrives as base64 text or as a data URL, before anything stores it. */
export function inspectProductImage(data: unknown): ProductImage {
  if (typeof data !== 'string' || data === '') {
    throw new ProductImageError('image_invalid', 'image must be a base64 string');
  }
  const base64 = data.startsWith('data:') ? data.slice(data.indexOf(',') + 1) : data;
  if (base64.length > BASE64_MAX_LENGTH) throw tooLarge();
  if (!BASE64.test(base64)) {
    throw new ProductImageError('image_invalid', 'image is not valid base64');
  }
  const bytes = Buffer.from(base64, 'base64');
  if (bytes.length > PRODUCT_IMAGE_MAX_BYTES) throw tooLarge();
  const contentType = productImageType(bytes);
  if (contentType === null) {
    throw new ProductImageError('image_invalid', 'image must be JPEG, PNG or WebP');
  }
  return { bytes, contentType, hash: productImageHash(bytes) };
}

function tooLarge(): ProductImageError {
  return new ProductImageError('image_too_large', 'image larger than 128 KB');
}
