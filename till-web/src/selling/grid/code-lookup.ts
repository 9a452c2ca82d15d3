import { foldText } from '@kavru/domain/text-folds';
import type { Product } from '../../api/records/catalogue.ts';
import { type CatalogueIndex, filterProducts, type GridFilters } from './catalogue-filters.ts';

/** What Enter in the search field means, as far as the catalogue on the screen can tell. */
export type CodeFinding =
  | { kind: 'product'; product: Product }
  /** The article exists, but this shop does not sell it. */
  | { kind: 'unlisted'; product: Product }
  | { kind: 'ingredient' }
  /** Only the engine can tell: a scale's label, or the number of one unit. */
  | { kind: 'ask'; serialLike: boolean }
  /** The grid shows what the text matches. */
  | { kind: 'none' };

const NUMERIC_CODE = /^[0-9]{8,15}$/;
/** A few digits alone are the beginning of a code, not the number of a unit. */
const SERIAL_LIKE = /^(?=.*[0-9])(?![0-9]{1,7}$)[A-Za-z0-9\-/._]{4,64}$/;

/**
 * An exact code counts before everything else and is looked for among all products, so that one that may not be
 * sold is refused by name instead of being "unknown".
 */
export function findTypedCode(
  code: string,
  products: readonly Product[],
  index: CatalogueIndex,
  filters: GridFilters,
): CodeFinding {
  const exact = products.find((product) => hasCode(product, code));
  if (exact?.listed === false) return { kind: 'unlisted', product: exact };
  if (exact && !index.isSellable(exact.productId)) return { kind: 'ingredient' };
  if (exact) return { kind: 'product', product: exact };

  const matches = meantBy(code, filterProducts(index, filters, code));
  const [only] = matches;
  if (only && matches.length === 1) return { kind: 'product', product: only };
  if (NUMERIC_CODE.test(code)) return { kind: 'ask', serialLike: false };
  if (matches.length === 0 && SERIAL_LIKE.test(code)) return { kind: 'ask', serialLike: true };
  return { kind: 'none' };
}

/** Whoever types the accent of « thé » does not mean "Menthe", which the search shows too. */
function meantBy(code: string, found: readonly Product[]): readonly Product[] {
  const written = code.toLowerCase();
  if (written === foldText(code)) return found;
  const named = found.filter(({ nameFr, nameAr }) => `${nameFr}\n${nameAr}`.toLowerCase().includes(written));
  return named.length === 1 ? named : found;
}

function hasCode(product: Product, code: string): boolean {
  return (
    product.barcode === code ||
    product.extraBarcodes.includes(code) ||
    product.sku.toLowerCase() === code.toLowerCase()
  );
}
