import { groupBy } from '@kavru/domain/group-by';
import { startTransition, useEffect, useMemo, useRef, useState } from 'react';
import type { Catalogue, ProductFamily, StockedProduct } from '../../api/records/catalogue.ts';
import type { BasketLine } from '../../basket/basket.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import type { CafeController } from '../cafe/cafe-controller.ts';
import { type CatalogueIndex, filterProducts, type GridFilters } from './catalogue-filters.ts';
import { CategoryChips, QuickKeys } from './grid-filters.tsx';
import { VariantPickerDialog } from './product-tiles.tsx';
import { type GridEntry, TILES_IN_SIGHT, TileList } from './tile-list.tsx';

/** How many products the selling screen draws at first, and adds at each touch of "more". */
const PRODUCT_GRID_PAGE = 120;

export interface ProductGridProps {
  catalogue: Catalogue | undefined;
  index: CatalogueIndex;
  error: unknown;
  families: readonly ProductFamily[];
  basket: readonly BasketLine[];
  /** What the search field holds; may lag behind fast typing. */
  search: string;
  filters: GridFilters;
  onFilters: (filters: GridFilters) => void;
  /** No shift is open. */
  disabled: boolean;
  cafe: CafeController;
  /** Stays the same function, so that tiles are not drawn anew for it. */
  onTap: (product: StockedProduct) => void;
}

/** Everything that can be sold, to touch. */
export function ProductGrid(props: ProductGridProps) {
  const { catalogue, index, error, search, filters, disabled, cafe } = props;
  const products = useMemo(() => filterProducts(index, filters, search), [index, filters, search]);
  const scroller = useRef<HTMLDivElement>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another choice is looked at from its beginning.
  useEffect(() => {
    scroller.current?.scrollTo(0, 0);
  }, [filters, search]);

  return (
    <div ref={scroller} className="min-h-0 grow overflow-y-auto overscroll-contain">
      {/* On a telephone there is no room to keep these in sight. */}
      <div className="bg-counter lg:sticky lg:top-0 lg:z-10">
        {search === '' && <QuickKeys products={index.quickKeys} disabled={disabled} onTap={props.onTap} />}
        {catalogue && <CategoryChips {...props} catalogue={catalogue} />}
      </div>
      <div className="px-3 pt-1 pb-4">
        <LoadState data={catalogue} error={error} className="mb-3" />
        {cafe.showCombos && cafe.slots.combos
          ? cafe.slots.combos(disabled)
          : catalogue && <Tiles {...props} catalogue={catalogue} products={products} />}
      </div>
    </div>
  );
}

type TilesProps = ProductGridProps & { catalogue: Catalogue; products: readonly StockedProduct[] };

function Tiles(props: TilesProps) {
  const { catalogue, index, products, families, basket, search, filters, disabled, cafe, onTap } = props;
  const choice = JSON.stringify([filters, search]);
  const [page, setPage] = useState({ choice, size: PRODUCT_GRID_PAGE });
  // Another choice begins with its first page.
  const pageSize = page.choice === choice ? page.size : PRODUCT_GRID_PAGE;
  const [openFamily, setOpenFamily] = useState<ProductFamily | null>(null);
  const entries = useMemo(
    () => gridEntries(products.slice(0, pageSize), products, search.trim() ? [] : families),
    [products, pageSize, search, families],
  );
  const drawn = useFirstThoseInSight(entries, choice);

  if (products.length === 0) {
    return search.trim() ? (
      <EmptyState
        title={translate('Aucun produit trouvé')}
        sub={translate('Rien ne correspond à « {q} ».', { q: search.trim() })}
      />
    ) : (
      <EmptyState
        title={translate('Catalogue vide')}
        sub={translate('Ajoutez des produits dans Catalogue.')}
      />
    );
  }

  return (
    <>
      <TileList
        entries={drawn}
        taxCategories={catalogue.taxCategories}
        basket={basket}
        disabled={disabled}
        around={cafe.slots.tile}
        onTap={onTap}
        onFamily={setOpenFamily}
      />
      {products.length > pageSize && drawn.length === entries.length && (
        <div className="mt-5 flex flex-col items-center gap-2 text-center">
          <Button
            size="touch"
            // The new tiles push it away: a double tap would sell the one that takes its place.
            data-sends
            onClick={() => setPage({ choice, size: pageSize + PRODUCT_GRID_PAGE })}
          >
            {translate('Afficher plus de produits')}
          </Button>
          <p className="text-ink-soft text-sm">
            {translate('{shown} sur {total} — affinez la recherche ou choisissez une catégorie', {
              shown: pageSize,
              total: products.length,
            })}
          </p>
        </div>
      )}
      {openFamily && (
        <VariantPickerDialog
          family={openFamily}
          variants={index.sellable.filter(
            (product) => product.active && product.familyId === openFamily.familyId,
          )}
          onClose={() => setOpenFamily(null)}
          onPick={(product) => {
            setOpenFamily(null);
            onTap(product);
          }}
        />
      )}
    </>
  );
}

/** By then the tiles in sight have been painted. */
const REST_AFTER_MS = 100;

/** A new choice answers with the tiles in sight. The rest of its page follows when there is time. */
function useFirstThoseInSight(entries: readonly GridEntry[], choice: string): readonly GridEntry[] {
  const [drawing, setDrawing] = useState({ choice, whole: false });
  if (drawing.choice !== choice) setDrawing({ choice, whole: false });
  useEffect(() => {
    const drawRest = () => setDrawing((now) => (now.choice === choice ? { choice, whole: true } : now));
    const timer = setTimeout(() => startTransition(drawRest), REST_AFTER_MS);
    return () => clearTimeout(timer);
  }, [choice]);
  return drawing.whole ? entries : entries.slice(0, TILES_IN_SIGHT);
}

/** The variants of a family become one tile, where the first of them would stand. */
export function gridEntries(
  shown: readonly StockedProduct[],
  filtered: readonly StockedProduct[],
  families: readonly ProductFamily[],
): GridEntry[] {
  const known = new Map(families.map((family) => [family.familyId, family]));
  const variantsOf = groupBy(filtered, (product) => product.familyId);
  return shown.flatMap((product): GridEntry[] => {
    const family = known.get(product.familyId ?? '');
    if (!family) return [{ family: null, product }];
    const variants = variantsOf.get(family.familyId) ?? [];
    return variants[0] === product ? [{ family, variants }] : [];
  });
}
