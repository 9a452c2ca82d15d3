/*
 * Draws the rows above the grid: quick keys, category chips with a second row for subcategories,
 * and the brand list. No choice is stored here: the filters come in as a prop, and each tap hands
 * a changed copy to onFilters, after which the parent draws the rows again. Choosing a category
 * also leaves the combos view, through the cafe controller.
 */
import { useMemo } from 'react';
import type { Catalogue, StockedProduct } from '../../api/records/catalogue.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Select } from '../../ui/forms/fields.tsx';
import { ChipRow, FilterChip } from '../../ui/lists/filter-chips.tsx';
import { Money } from '../../ui/values/money.tsx';
import type { CafeController } from '../cafe/cafe-controller.ts';
import { NameOnOneLine } from './article-name.tsx';
import { type CatalogueIndex, type GridFilters, subCategories, topCategoryOf } from './catalogue-filters.ts';

/** What the shop sells all day, in one row. */
export function QuickKeys({
  products,
  disabled,
  onTap,
}: {
  products: readonly StockedProduct[];
  disabled: boolean;
  onTap: (product: StockedProduct) => void;
}) {
  // Without quick keys the whole row goes, label included.
  if (products.length === 0) return null;
  return (
    <ChipRow label={translate('Touches rapides')} className="ps-3">
      {products.map((product) => (
        <Button
          key={product.productId}
          variant="navy"
          disabled={disabled}
          onClick={() => onTap(product)}
          className="h-13 max-w-38 flex-col items-stretch gap-0 text-start text-sm leading-tight"
        >
          <NameOnOneLine name={localizedName(product)} />
          <Money value={product.unitPrice} currency={false} className="font-normal opacity-85" />
        </Button>
      ))}
    </ChipRow>
  );
}

/** The categories of the catalogue, those below the chosen one, and the brands. */
export function CategoryChips({
  catalogue,
  index,
  filters,
  onFilters,
  cafe,
}: {
  catalogue: Catalogue;
  index: CatalogueIndex;
  /**
   * The category in here is held by its French name, not by its id, so the comparisons below use
   * nameFr while the chips show the localized name.
   */
  filters: GridFilters;
  onFilters: (filters: GridFilters) => void;
  cafe: CafeController;
}) {
  // While combos are shown this is null, so no category chip is lit and the second row disappears.
  // The chosen category itself stays in the filters.
  const top = cafe.showCombos ? null : topCategoryOf(index, filters.category);
  const children = useMemo(
    () => (top === null ? [] : subCategories(index, catalogue.categories, top)),
    [index, catalogue, top],
  );
  const { topCategories, brands } = index;
  // This return has to stay below useMemo, because React needs the same hooks in the same order at
  // each drawing. A combos chip alone is enough to keep the row.
  if (topCategories.length === 0 && brands.length === 0 && !cafe.slots.combosChip) return null;

  // Keeps the chosen brand, and null lifts the category. With « Viennoiserie » chosen under « Pain
  // », top is « Pain », so a tap on the « Pain » chip clears the category instead of stepping up
  // to it.
  function choose(category: string | null): void {
    onFilters({ ...filters, category });
    cafe.setShowCombos(false);
  }

  // Unlike choose, the brand list leaves the combos view as it is and keeps the category.
  return (
    <>
      <div className="flex items-center">
        <ChipRow className="grow ps-3">
          <FilterChip active={filters.category === null && !cafe.showCombos} onClick={() => choose(null)}>
            {translate('Tout')}
          </FilterChip>
          {cafe.slots.combosChip}
          {topCategories.map((category) => (
            <FilterChip
              key={category.categoryId}
              active={category.nameFr === top}
              onClick={() => choose(category.nameFr === top ? null : category.nameFr)}
            >
              {localizedName(category)}
            </FilterChip>
          ))}
        </ChipRow>
        {brands.length > 0 && (
          <Select
            aria-label={translate('Marque')}
            value={filters.brand ?? ''}
            onChange={(event) => onFilters({ ...filters, brand: event.target.value || null })}
            className="me-3 h-11 w-auto max-w-[max(9rem,33%)] shrink-0"
          >
            <option value="">{translate('Toutes les marques')}</option>
            {brands.map((brand) => (
              <option key={brand}>{brand}</option>
            ))}
          </Select>
        )}
      </div>
      {top !== null && children.length > 0 && (
        <ChipRow label={translate('Sous-catégories')} className="ps-3">
          <FilterChip active={filters.category === top} onClick={() => choose(top)}>
            {translate('Tout')}
          </FilterChip>
          {children.map((category) => {
            // A second tap on the active subcategory goes back to its parent, not to the whole
            // catalogue.
            const active = category.nameFr === filters.category;
            return (
              <FilterChip
                key={category.categoryId}
                active={active}
                onClick={() => choose(active ? top : category.nameFr)}
              >
                {localizedName(category)}
              </FilterChip>
            );
          })}
        </ChipRow>
      )}
    </>
  );
}
