import { IconDotsVertical } from '@tabler/icons-react';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Product } from '../../api/records/catalogue.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { SoldOutBadge } from '../../ui/values/tags.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';

const ITEM =
  'min-h-11 flex-1 px-2 font-semibold text-sm leading-tight -outline-offset-3 hover:bg-night-raised';

interface TileProps {
  cafe: OrderController;
  product: Product;
}

/** Around a product's tile: whether it ran out, and what else than selling it can be done. */
export function ProductTileMenu({ cafe, product, children }: TileProps & { children: ReactNode }) {
  const [open, setOpen] = useState(false);
  const soldOut = cafe.isSoldOut(product.productId);
  // A dish takes from its ingredients: its own stock would stand at an alarming 0 for ever.
  const isDish = cafe.menu?.dishIds?.includes(product.productId);
  const hidden = isDish
    ? '[&_[data-stock]]:invisible'
    : cafe.menu?.recipesElsewhere
      ? '[&_[data-stock=none]]:invisible'
      : '';
  return (
    <div className="relative h-full [--tile-corner:1.875rem]">
      <div
        className={`h-full ${soldOut ? 'opacity-60 grayscale' : ''} ${hidden}`}
        // The second tap would put back on sale what the first has marked.
        data-sends={cafe.soldOutMode || undefined}
      >
        {children}
      </div>
      {soldOut && <SoldOutBadge productId={product.productId} />}
      <button
        type="button"
        aria-haspopup="menu"
        aria-expanded={open}
        aria-label={translate("Plus d'actions — {name}", { name: localizedName(product) })}
        className="absolute end-0 bottom-0 flex size-11 items-end justify-end rounded-panel p-1.5 text-ink-soft -outline-offset-3 hover:text-ink"
        onClick={() => setOpen(!open)}
      >
        <IconDotsVertical aria-hidden size={20} />
      </button>
      {open && <TileActions cafe={cafe} product={product} onClose={() => setOpen(false)} />}
    </div>
  );
}

/** Lies over its tile: the grid cuts off whatever reaches beyond one. */
function TileActions({ cafe, product, onClose }: TileProps & { onClose: () => void }) {
  const menu = useRef<HTMLDivElement>(null);
  const closeOn = useEffectEvent((event: Event) => {
    const outside =
      event instanceof KeyboardEvent ? event.key === 'Escape' : !menu.current?.contains(event.target as Node);
    if (outside) onClose();
  });
  useEffect(() => {
    document.addEventListener('keydown', closeOn);
    document.addEventListener('pointerdown', closeOn);
    return () => {
      document.removeEventListener('keydown', closeOn);
      document.removeEventListener('pointerdown', closeOn);
    };
  }, []);

  const soldOut = cafe.isSoldOut(product.productId);
  const hasOptions =
    cafe.mayServeTable &&
    !soldOut &&
    product.unit === 'piece' &&
    cafe.groupsFor(product.productId).length > 0;
  const closeAnd = (act: () => unknown) => () => {
    onClose();
    act();
  };
  return (
    <div
      ref={menu}
      role="menu"
      // It opens under the finger: a double tap on its button would mark the product.
      data-sends
      className="absolute inset-0 flex flex-col overflow-hidden rounded-panel bg-night text-on-night"
    >
      <button
        type="button"
        role="menuitem"
        className={ITEM}
        onClick={closeAnd(() => cafe.toggleSoldOut(product))}
      >
        {soldOut ? translate('Remettre en vente') : translate("Marquer épuisé aujourd'hui")}
      </button>
      {hasOptions ? (
        <button
          type="button"
          role="menuitem"
          className={`${ITEM} border-on-night-soft border-t`}
          onClick={closeAnd(() => cafe.setPicker({ product }))}
        >
          {translate('Options / note…')}
        </button>
      ) : (
        // A finger that goes on tapping where it opened the menu must not mark the product either.
        <span className="absolute end-0 bottom-0 size-11" />
      )}
    </div>
  );
}
