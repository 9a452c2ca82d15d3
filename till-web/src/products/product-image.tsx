import { useState } from 'react';
import { productImageUrl } from './product-photo.ts';

/** The photo of a product. One that cannot be loaded leaves no broken picture; a newer one is tried again. */
export function ProductImage({
  productId,
  imageHash,
  className = 'mx-auto size-21 object-contain',
}: {
  productId: string;
  imageHash: string;
  className?: string;
}) {
  const [failedHash, setFailedHash] = useState<string | null>(null);
  if (failedHash === imageHash) return null;
  return (
    <img
      src={productImageUrl(productId, imageHash)}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      className={className}
      onError={() => setFailedHash(imageHash)}
    />
  );
}
