import { describe, expect, it } from 'vitest';
import { sha256Hex } from './ids-and-hashes.ts';
import { inspectProductImage, PRODUCT_IMAGE_MAX_BYTES, productImageType } from './product-image.ts';

const PNG = Buffer.from('89504e470d0a1a0a00', 'hex');
const JPEG = Buffer.from('ffd8ffe0', 'hex');
const jpegOf = (size: number) => Buffer.concat([JPEG, Buffer.alloc(size - JPEG.length)]).toString('base64');

it('accepts a picture up to the limit, as base64 or as a data URL', () => {
  expect(inspectProductImage(jpegOf(PRODUCT_IMAGE_MAX_BYTES)).bytes).toHaveLength(PRODUCT_IMAGE_MAX_BYTES);
  const picture = inspectProductImage(`data:image/png;base64,${JPEG.toString('base64')}`);
  expect(picture).toMatchObject({ contentType: 'image/jpeg', hash: sha256Hex(JPEG) });
  expect(inspectProductImage(PNG.toString('base64').replace(/=+$/, '')).contentType).toBe('image/png');
});

describe('refuses what is no small picture', () => {
  const invalid = 'image is not valid base64';
  it.each<[string, unknown, string, string]>([
    ['nothing', undefined, 'image_invalid', 'image must be a base64 string'],
    ['an empty text', '', 'image_invalid', 'image must be a base64 string'],
    ['one byte too much', jpegOf(PRODUCT_IMAGE_MAX_BYTES + 1), 'image_too_large', 'image larger than 128 KB'],
    ['a huge text, undecoded', '!'.repeat(174769), 'image_too_large', 'image larger than 128 KB'],
    ['base64 over two lines', '/9j/\n4AA=', 'image_invalid', invalid],
    ['the URL alphabet', '_9j_4A==', 'image_invalid', invalid],
    ['a data URL without a comma', 'data:image/png', 'image_invalid', invalid],
    ['another file', btoa('GIF89a'), 'image_invalid', 'image must be JPEG, PNG or WebP'],
  ])('%s', (_, data, code, message) => {
    expect(() => inspectProductImage(data)).toThrow(expect.objectContaining({ code, message }));
  });
});

it.each([
  ['RIFF....WEBP', 'image/webp'],
  ['RIFF....WEB', null],
  ['RIFF....WAVE', null],
])('%s is %s', (text, type) => {
  expect(productImageType(Buffer.from(text))).toBe(type);
});
