/*
 * Lays the grid entries out as cells and joins to each product its tax name and the quantity on
 * the ticket. A basket change draws TileList again, but its cells receive plain values and one
 * shared actions object, so memo skips those whose values stayed the same. This also depends on
 * the parent passing the same entry objects again.
 */
import { memo, useMemo } from 'react';
import type { Catalogue, ProductFamily, StockedProduct } from '../../api/records/catalogue.ts';
import type { BasketLine } from '../../basket/basket.ts';
import type { CafeController } from '../cafe/cafe-controller.ts';
import { FamilyTile, ProductTile } from './product-tiles.tsx';

// A touch must answer at once with a hundred tiles on the screen, so it draws the one tile that it changed.

export type GridEntry =
  { family: ProductFamily; variants: readonly StockedProduct[] } | { family: null; product: StockedProduct };

/** So many tiles fill a tablet. */
export const TILES_IN_SIGHT = 20;

/** The browser lays out and paints the further tiles only when they come near. */
const OUT_OF_SIGHT = '[contain-intrinsic-height:auto_7.5rem] [content-visibility:auto]';

/** The same for every tile. */
interface TileActions {
  disabled: boolean;
  /**
   * Lets the café side wrap a product's tile. Family tiles are not passed through it.
   */
  around: CafeController['slots']['tile'];
  onTap: (product: StockedProduct) => void;
  onFamily: (family: ProductFamily) => void;
}

interface TileListProps extends TileActions {
  entries: readonly GridEntry[];
  taxCategories: Catalogue['taxCategories'];
  basket: readonly BasketLine[];
}

export const TileList = memo(function TileList(props: TileListProps) {
  const { entries, taxCategories, basket, disabled, around, onTap, onFamily } = props;
  // Without useMemo each drawing would make a new object, and every Cell would be drawn again with
  // it.
  const actions = useMemo(() => ({ disabled, around, onTap, onFamily }), [disabled, around, onTap, onFamily]);
  // Rebuilding this map is harmless to memo, because cells get the name as a string and not the
  // map.
  const taxNames = new Map(taxCategories.map((category) => [category.taxCategoryId, category.name]));
  const inBasket = quantitiesByProduct(basket);
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-2">
      {entries.map((entry, place) => (
        <Cell
          key={entry.family ? entry.family.familyId : entry.product.productId}
          entry={entry}
          inSight={place < TILES_IN_SIGHT}
          taxName={entry.family ? undefined : taxNames.get(entry.product.taxCategoryId)}
          inBasket={entry.family ? 0 : (inBasket.get(entry.product.productId) ?? 0)}
          actions={actions}
        />
      ))}
    </ul>
  );
});

interface CellProps {
  entry: GridEntry;
  inSight: boolean;
  taxName: string | undefined;
  /**
   * Stays 0 for a family, whose tile shows no quantity.
   */
  inBasket: number;
  actions: TileActions;
}

const Cell = memo(function Cell({ entry, inSight, taxName, inBasket, actions }: CellProps) {
  // When no wrapper is given, the tile is returned unchanged.
  const { disabled, around = (_product, tile) => tile, onTap, onFamily } = actions;
  return (
    <li className={inSight ? undefined : OUT_OF_SIGHT}>
      {entry.family ? (
        <FamilyTile {...entry} disabled={disabled} onTap={() => onFamily(entry.family)} />
      ) : (
        around(
          entry.product,
          <ProductTile
            product={entry.product}
            taxName={taxName}
            inBasket={inBasket}
            disabled={disabled}
            onTap={onTap}
          />,
        )
      )}
    </li>
  );
});

/**
 * One product may stand on several lines, so they are added up: 1 and 0.5 give 1.5. A product that
 * is not in the basket has no entry, and the caller reads that as 0.
 */
function quantitiesByProduct(basket: readonly BasketLine[]): Map<string, number> {
  const quantities = new Map<string, number>();
  for (const { product, quantity } of basket) {
    quantities.set(product.productId, (quantities.get(product.productId) ?? 0) + Number(quantity));
  }
  return quantities;
}
