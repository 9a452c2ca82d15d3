import { type ReactNode, useMemo } from 'react';
import type { Catalogue, StockedProduct } from '../api/records/catalogue.ts';
import type { CafeController } from '../cafe/cafe-controller.ts';
import { localizedName, translate } from '../language/translate.ts';
import { Button } from '../ui/button.tsx';
import { Select } from '../ui/fields.tsx';
import { Money } from '../ui/money.tsx';
import { type CatalogueIndex, type GridFilters, subCategories, topCategoryOf } from './catalogue-filters.ts';

/** One row that is moved sideways when it holds more than its width. */
const ROW =
  'fading-end flex min-w-0 gap-2 overflow-x-auto overscroll-x-contain scroll-pe-6 py-1.5 ps-3 pe-6 [scrollbar-width:thin] pointer-coarse:[scrollbar-width:none]';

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
  if (products.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame and demands a legend.
    <div role="group" aria-label={translate('Touches rapides')} className={ROW}>
      {products.map((product) => (
        <Button
          key={product.productId}
          variant="navy"
          disabled={disabled}
          onClick={() => onTap(product)}
          className="h-13 max-w-38 flex-col items-stretch gap-0 text-start text-sm leading-tight"
        >
          <span dir="auto" className="truncate">
            {localizedName(product)}
          </span>
          <Money value={product.unitPrice} currency={false} className="font-normal opacity-85" />
        </Button>
      ))}
    </div>
  );
}

/** One filter that can be touched. */
export function FilterChip({
  active,
  onClick,
  children,
}: {
  active: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <button
      type="button"
      aria-pressed={active}
      onClick={({ currentTarget }) => {
        // One that was half out of sight shows its whole name once it is chosen.
        currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' });
        onClick();
      }}
      className="h-11 min-w-11 shrink-0 whitespace-nowrap rounded-full border border-line bg-paper px-4 font-semibold text-sm -outline-offset-3 hover:bg-paper-dim aria-pressed:border-night aria-pressed:bg-night aria-pressed:text-on-night"
    >
      {children}
    </button>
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
  filters: GridFilters;
  onFilters: (filters: GridFilters) => void;
  cafe: CafeController;
}) {
  const top = cafe.showCombos ? null : topCategoryOf(index, filters.category);
  const children = useMemo(
    () => (top === null ? [] : subCategories(index, catalogue.categories, top)),
    [index, catalogue, top],
  );
  const { topCategories, brands } = index;
  if (topCategories.length === 0 && brands.length === 0 && !cafe.slots.combosChip) return null;

  function choose(category: string | null): void {
    onFilters({ ...filters, category });
    cafe.setShowCombos(false);
  }

  return (
    <>
      <div className="flex items-center">
        <div className={`grow ${ROW}`}>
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
        </div>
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
        <div className={ROW}>
          <FilterChip active={filters.category === top} onClick={() => choose(top)}>
            {translate('Tout')}
          </FilterChip>
          {children.map((category) => {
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
        </div>
      )}
    </>
  );
}
