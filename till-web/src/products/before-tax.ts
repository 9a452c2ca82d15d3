import type { Product, TaxCategory } from '../api/records/catalogue.ts';

/** Whether VAT comes on top of the product's price, wherever that price is shown or typed. */
export function isPricedBeforeTax(
  { taxCategoryId }: Pick<Product, 'taxCategoryId'>,
  taxCategories: readonly TaxCategory[],
): boolean {
  return taxCategories.some((tax) => tax.taxCategoryId === taxCategoryId && !tax.inclusive);
}
