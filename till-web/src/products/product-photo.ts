import { addressOf } from '../api/request.ts';

/** Every photo is stored as a small square: the engine only ever serves tiny files. */
const PHOTO_SIDE = 256;
const PHOTO_SOURCE_MAX_BYTES = 20 * 1024 * 1024;

export type PhotoProblem = 'not_an_image' | 'source_too_large' | 'unreadable';

export class PhotoError extends Error {
  readonly code: PhotoProblem;

  constructor(code: PhotoProblem) {
    super(code);
    this.code = code;
  }
}

/** The address of a product's photo. A new photo has a new hash, so a browser may keep each one for a year. */
export function productImageUrl(productId: string, imageHash: string): string {
  return addressOf('GET /api/products/:productId/image', { productId, v: imageHash });
}

/** Turns whatever was picked, a large photo from a telephone included, into what a product is saved with. */
export async function prepareProductPhoto(file: File): Promise<string> {
  if (!file.type.startsWith('image/')) throw new PhotoError('not_an_image');
  if (file.size > PHOTO_SOURCE_MAX_BYTES) throw new PhotoError('source_too_large');
  const picture = await createImageBitmap(file, { imageOrientation: 'from-image' }).catch(() => {
    throw new PhotoError('unreadable');
  });
  const canvas = drawSquare(picture);
  const encoded = await encode(canvas);
  return readAsDataUrl(encoded);
}

function drawSquare(picture: ImageBitmap): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = PHOTO_SIDE;
  canvas.height = PHOTO_SIDE;
  const pen = canvas.getContext('2d');
  if (!pen) throw new PhotoError('unreadable');
  // What is transparent in a logo becomes white, like the tile it stands on.
  pen.fillStyle = '#ffffff';
  pen.fillRect(0, 0, PHOTO_SIDE, PHOTO_SIDE);
  pen.imageSmoothingQuality = 'high';
  const side = Math.min(picture.width, picture.height);
  const left = Math.floor((picture.width - side) / 2);
  const top = Math.floor((picture.height - side) / 2);
  pen.drawImage(picture, left, top, side, side, 0, 0, PHOTO_SIDE, PHOTO_SIDE);
  picture.close();
  return canvas;
}

/** A browser that cannot write WebP gives another type or nothing; every browser writes JPEG. */
async function encode(canvas: HTMLCanvasElement): Promise<Blob> {
  const webp = await toBlob(canvas, 'image/webp', 0.8);
  if (webp?.type === 'image/webp') return webp;
  const jpeg = await toBlob(canvas, 'image/jpeg', 0.82);
  if (!jpeg) throw new PhotoError('unreadable');
  return jpeg;
}

function toBlob(canvas: HTMLCanvasElement, type: string, quality: number): Promise<Blob | null> {
  return new Promise((done) => canvas.toBlob(done, type, quality));
}

function readAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((done, fail) => {
    const reader = new FileReader();
    reader.onload = () => done(String(reader.result));
    reader.onerror = () => fail(new PhotoError('unreadable'));
    reader.readAsDataURL(blob);
  });
}
