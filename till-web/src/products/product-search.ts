import { useDeferredValue, useMemo, useState } from 'react';
import type { Product } from '../api/records/catalogue.ts';

/** The texts of a product in which a list looks for what is typed. */
type Searched = (product: Product) => readonly (string | null | undefined)[];

export const byNameOrSku: Searched = ({ sku, nameFr, nameAr }) => [sku, nameFr, nameAr];
export const byNameOrCode: Searched = (product) => [
  ...byNameOrSku(product),
  product.barcode,
  ...product.extraBarcodes,
];
export const byAnything: Searched = (product) => [
  ...byNameOrCode(product),
  product.categoryName,
  product.brand,
];

/** The texts are joined once for each list, so that a key costs one comparison a product; the field never waits for it. */
export function useProductSearch<Listed extends Product>(
  products: readonly Listed[] | undefined,
  searched: Searched,
) {
  const [typed, setTyped] = useState('');
  const term = useDeferredValue(typed).trim().toLowerCase();
  const texts = useMemo(
    () => products?.map((one) => searched(one).join('\n').toLowerCase()),
    [products, searched],
  );
  const found = useMemo(
    () => products?.filter((_, place) => texts?.[place]?.includes(term)) ?? [],
    [products, texts, term],
  );
  return { typed, setTyped, term, found };
}
