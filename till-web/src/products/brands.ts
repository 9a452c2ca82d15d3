import { compareFrench } from '@kavru/domain/text-order';
import type { Product } from '../api/records/catalogue.ts';

export function brandsOf(products: readonly Product[]): string[] {
  return [...new Set(products.flatMap(({ brand }) => brand || []))].sort(compareFrench);
}
