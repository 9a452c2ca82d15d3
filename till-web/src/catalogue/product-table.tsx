/*
 * Draws the list of products with their category, price, tax and stock, and reports a click on a
 * row through onOpen. Products carry just a category name and a tax id, so both are looked up in
 * maps built from the catalogue. Whether all tax categories include tax decides for the whole
 * table if the price heading says so or if the rows do. The stock cell shows a recipe badge in
 * place of a quantity for products made from a recipe. The component changes no data itself.
 */
import { useMemo } from 'react';
import type { Catalogue, Product, StockedProduct } from '../api/records/catalogue.ts';
import { formatDecimal } from '../format/money.ts';
import { unitAbbreviation } from '../format/units.ts';
import { localizedName, translate } from '../language/translate.ts';
import { Quantity } from '../stock/stock-cells.tsx';
import { stockLevelTone } from '../stock/stock-level.ts';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Badge, OnOffBadge } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import type { CafeCatalogue } from './cafe-catalogue.ts';
import { percentText } from './vat/rate-text.ts';

/**
 * Columns marked secondary repeat nothing vital except the status, which for that reason also
 * appears under the name on narrow screens when a product is archived or not sold here.
 */
export function ProductTable({
  products,
  catalogue: { categories, taxCategories },
  recipes,
  onOpen,
}: {
  products: readonly StockedProduct[];
  catalogue: Catalogue;
  /**
   * May be absent. The stock cell compares noRecipe strictly with false, so a product without a
   * margin entry, or a table without recipes, falls back to the quantity on hand instead of the
   * badge.
   */
  recipes: CafeCatalogue['recipes'];
  onOpen: (product: Product) => void;
}) {
  // Keyed by the French name because that is what a product holds as its category, not an id. If
  // two categories shared a name, the later one would win.
  const categoryByName = useMemo(() => new Map(categories.map((one) => [one.nameFr, one])), [categories]);
  // Memoised like the categories, so the map is rebuilt when the tax categories change and not on
  // every drawing.
  const taxById = useMemo(
    () => new Map(taxCategories.map((one) => [one.taxCategoryId, one])),
    [taxCategories],
  );
  // One category without tax included is enough to make this false: the heading then says just the
  // price, and each row with a known tax category is marked TTC or HT. An empty list counts as
  // true, so the heading says TTC.
  const allWithTax = taxCategories.every((tax) => tax.inclusive);
  // A product without a category gets a dash. A name that the catalogue does not hold is still
  // shown, from an object with the French name alone.
  const categoryName = (nameFr: string | null) =>
    nameFr ? localizedName(categoryByName.get(nameFr) ?? { nameFr }) : '—';

  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell secondary>{translate('SKU')}</TableHeaderCell>
          <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Catégorie')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Unité')}</TableHeaderCell>
          <TableHeaderCell right>{translate(allWithTax ? 'Prix TTC' : 'Prix')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('TVA')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Stock')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Statut')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {products.map((product) => {
          // Undefined when the catalogue has no such tax category: the tax cell then shows a dash,
          // and the price gets no TTC or HT mark.
          const tax = taxById.get(product.taxCategoryId);
          return (
            <TableRow key={product.productId} onClick={() => onOpen(product)}>
              <TableCell secondary>
                <LeftToRight className="whitespace-nowrap">{product.sku}</LeftToRight>
              </TableCell>
              <TableCell>
                <bdi className="font-semibold max-sm:wrap-anywhere">{localizedName(product)}</bdi>
                {(!product.active || !product.listed) && (
                  <div className="sm:hidden">
                    <Status {...product} />
                  </div>
                )}
              </TableCell>
              <TableCell secondary>
                <bdi>{categoryName(product.categoryName)}</bdi>
                {product.brand && (
                  <div className="text-ink-soft text-xs">
                    <bdi>{product.brand}</bdi>
                  </div>
                )}
              </TableCell>
              <TableCell secondary>{unitAbbreviation(product)}</TableCell>
              <TableCell right>
                <Price {...product} />
                {!allWithTax && tax && (
                  <div className="text-ink-soft text-xs">{translate(tax.inclusive ? 'TTC' : 'HT')}</div>
                )}
              </TableCell>
              <TableCell secondary className="text-ink-soft">
                {tax ? (
                  <>
                    <bdi>{tax.name}</bdi> ·{' '}
                    <LeftToRight className="whitespace-nowrap">{percentText(tax.ratePercent)}</LeftToRight>
                  </>
                ) : (
                  '—'
                )}
              </TableCell>
              <TableCell right>
                {recipes?.margins.get(product.productId)?.noRecipe === false ? (
                  <Badge tone="brand">{translate('Recette')}</Badge>
                ) : (
                  <Quantity
                    value={product.onHand}
                    className={stockLevelTone(product.onHand, product.reorderThreshold)}
                  />
                )}
              </TableCell>
              <TableCell secondary>
                <Status {...product} />
              </TableCell>
            </TableRow>
          );
        })}
      </tbody>
    </Table>
  );
}

/**
 * The base price leads, and the unit price stands in when the base is null or undefined; a base
 * price of zero is therefore kept. A price set for this shop goes on a second line and does not
 * replace the first, so both can be compared.
 */
function Price({ basePrice, unitPrice, outletPrice }: Product) {
  return (
    <>
      <Money value={basePrice ?? unitPrice} className="font-semibold" />
      {outletPrice && (
        <div className="text-ink-soft text-xs">
          {translate('Ce magasin : {price}', { price: formatDecimal(outletPrice) })}
        </div>
      )}
    </>
  );
}

/**
 * Archived and not sold here are independent, so a product can show both badges. A product that is
 * sold here gets no second badge, as that is the ordinary case.
 */
function Status({ active, listed }: Product) {
  return (
    <div className="flex flex-wrap gap-1">
      <OnOffBadge on={active}>{translate(active ? 'Actif' : 'Archivé')}</OnOffBadge>
      {!listed && <Badge tone="warn">{translate('Non vendu ici')}</Badge>}
    </div>
  );
}
