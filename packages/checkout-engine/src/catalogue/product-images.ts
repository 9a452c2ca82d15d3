import { inspectProductImage, type ProductImage } from '@kavru/domain/product-image';
import type { Db } from '../store/db.ts';

// A picture is stored once under the hash of its bytes, whatever number of products show it. It is never deleted.

const STORE_IMAGE = `INSERT INTO product_image (tenant_id, image_hash, content_type, bytes, created_at)
  VALUES (@tenantId, @hash, @contentType, @bytes, @createdAt)
  ON CONFLICT (tenant_id, image_hash) DO NOTHING`;

/** Takes a picture that was inspected. */
export function putImageBlob(db: Db, tenantId: string, image: ProductImage): void {
  const { hash, contentType, bytes } = image;
  db.run(STORE_IMAGE, { tenantId, hash, contentType, bytes, createdAt: new Date().toISOString() });
}

const IMAGE_COLUMNS = 'i.bytes, i.content_type AS contentType, i.image_hash AS hash';
const IMAGE_BY_HASH = `SELECT ${IMAGE_COLUMNS} FROM product_image i WHERE i.tenant_id = ? AND i.image_hash = ?`;
const IMAGE_OF_PRODUCT = `SELECT ${IMAGE_COLUMNS}
  FROM product p JOIN product_image i ON i.tenant_id = p.tenant_id AND i.image_hash = p.image_hash
  WHERE p.tenant_id = ? AND p.product_id = ?`;

export function getImageBlob(db: Db, tenantId: string, hash: string): ProductImage | null {
  return db.get<ProductImage>(IMAGE_BY_HASH, tenantId, hash) ?? null;
}

/** Null also while the product's picture has not been downloaded yet. */
export function getProductImage(db: Db, tenantId: string, productId: string): ProductImage | null {
  return db.get<ProductImage>(IMAGE_OF_PRODUCT, tenantId, productId) ?? null;
}

/** Stores a downloaded picture, checked like one that a person gives. */
export function storeProductImage(db: Db, tenantId: string, expectedHash: string, bytes: Uint8Array): void {
  const image = inspectProductImage(Buffer.from(bytes).toString('base64'));
  if (image.hash !== expectedHash) {
    throw new RangeError(`image bytes do not match their hash ${expectedHash}`);
  }
  putImageBlob(db, tenantId, image);
}

const MISSING_IMAGES = `SELECT DISTINCT p.image_hash FROM product p
  WHERE p.tenant_id = ? AND p.image_hash IS NOT NULL AND NOT EXISTS
    (SELECT 1 FROM product_image i WHERE i.tenant_id = p.tenant_id AND i.image_hash = p.image_hash)
  ORDER BY p.image_hash`;

/** The hashes of pictures that products name and this till does not have. */
export function listMissingProductImages(db: Db, tenantId: string): string[] {
  return db.all<{ image_hash: string }>(MISSING_IMAGES, tenantId).map((row) => row.image_hash);
}
