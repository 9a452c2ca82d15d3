import { applyBrand, currentBrand } from '../base/brand.ts';
import { localStore } from '../base/storage.ts';

/** An unknown brand shows the default. It is kept, since only a pairing or a move tells a tablet its brand. */
export function showScreenBrand(brandId: string | null | undefined): void {
  applyBrand({ brand: { id: brandId ?? '' } });
  const { id, productName } = currentBrand();
  localStore.write('kavru.brand', id);
  document.documentElement.dataset.brand = id;
  document.title = `${productName} — Écran cuisine`;
}
