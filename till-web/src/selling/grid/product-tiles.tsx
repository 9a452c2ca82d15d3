/*
 * Draws what a cashier touches in the grid: a tile for one product, a tile for a family of
 * variants, and the dialog that picks one of them. A product tile hands its product straight to
 * onTap. A family tile only reports the touch, and its parent opens the dialog, whose onPick then
 * delivers the variant. Nothing here keeps state, and prices stay decimal strings that are
 * compared as scaled integers.
 */
import { memo } from 'react';
import type { ProductFamily, StockedProduct } from '../../api/records/catalogue.ts';
import { formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import { formatQuantity } from '../../format/money.ts';
import { unitAbbreviation } from '../../format/units.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { ProductImage } from '../../products/product-image.tsx';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { TileName } from './article-name.tsx';

/**
 * The quantity badge is placed absolutely and needs "relative" here, and TILE_PRICE needs the flex
 * column for its "mt-auto" to push the price down.
 */
export const TILE =
  'key-edge relative flex h-full min-h-24 w-full flex-col rounded-panel border-2 bg-paper p-2 text-start -outline-offset-3 hover:bg-paper-dim disabled:bg-counter-deep disabled:text-ink-soft disabled:grayscale';

const TILE_PHOTO = 'mb-1.5 aspect-square h-16 self-center rounded-key object-cover';

/** Price and stock have a line each, so that every price of a row stands at one height. */
export const TILE_PRICE = 'mt-auto whitespace-nowrap pt-0.5 font-bold leading-tight';

/** Below this much of an article the tile warns. */
const LOW_STOCK = 5;

/**
 * memo compares these props one by one and shallowly, so a product copied without need or an onTap
 * created at each drawing would draw the tile again.
 */
export interface ProductTileProps {
  product: StockedProduct;
  taxName: string | undefined;
  /** How much of it is on the ticket; 0 for none. */
  inBasket: number;
  disabled: boolean;
  onTap: (product: StockedProduct) => void;
}

/** Drawn anew only when something on it changed: a touch must answer at once with a hundred tiles on the screen. */
export const ProductTile = memo(function ProductTile(props: ProductTileProps) {
  // The quantity is a sum of floating-point numbers, so toFixed(3) rounds it before formatting:
  // 0.1 + 0.2 becomes "0.300".
  const { product, taxName, inBasket, disabled, onTap } = props;
  return (
    <button
      type="button"
      title={taxName}
      disabled={disabled}
      data-adds-one
      onClick={() => onTap(product)}
      className={`${TILE} ${inBasket > 0 ? 'border-brand-deep' : 'border-line'}`}
    >
      {product.imageHash && (
        <ProductImage productId={product.productId} imageHash={product.imageHash} className={TILE_PHOTO} />
      )}
      {inBasket > 0 && (
        <span className="numeric absolute end-[var(--tile-corner,0.25rem)] bottom-1 grid h-6 min-w-7 place-content-center rounded-full bg-brand-deep px-2 font-bold text-paper text-sm">
          {formatQuantity(inBasket.toFixed(3))}
        </span>
      )}
      <TileName name={localizedName(product)} pictured={Boolean(product.imageHash)} />
      <span className={TILE_PRICE}>
        <Money value={product.unitPrice} currency={false} />
        <span className="font-normal text-ink-soft text-xs">/{unitAbbreviation(product)}</span>
      </span>
      <StockTag onHand={product.onHand} />
    </button>
  );
});

/**
 * The number only picks the colour and the data-stock mark. The text shown is formatted from the
 * original string.
 */
function StockTag({ onHand }: { onHand: string }) {
  const stock = Number(onHand);
  // The limit itself already warns: 5.5 is plain, 5 warns, and 0 or a negative stock is shown as
  // bad.
  const tone =
    stock > LOW_STOCK
      ? 'text-ink-soft'
      : stock > 0
        ? 'bg-warn-wash px-1.5 text-warn'
        : 'bg-bad-wash px-1.5 text-bad';
  return (
    <span
      data-stock={stock > 0 ? 'some' : 'none'}
      className={`self-start whitespace-nowrap rounded-full text-xs ${tone}`}
    >
      {translate('stock')} <LeftToRight>{formatQuantity(onHand)}</LeftToRight>
    </span>
  );
}

/** Variants of one article share a tile; a touch asks which one. */
export function FamilyTile({
  family,
  variants,
  disabled,
  onTap,
}: {
  family: ProductFamily;
  variants: readonly StockedProduct[];
  disabled: boolean;
  /**
   * Carries no product, since the variant is not known until the dialog is answered.
   */
  onTap: () => void;
}) {
  const { from, price } = lowestVariantPrice(variants);
  // The first variant that has a picture lends it to the family, whether or not it is the cheapest
  // one.
  const pictured = variants.find((variant) => variant.imageHash);
  return (
    <button
      type="button"
      aria-haspopup="dialog"
      disabled={disabled}
      onClick={onTap}
      className={`${TILE} border-line border-e-6 border-e-line-strong`}
    >
      {pictured?.imageHash && (
        <ProductImage productId={pictured.productId} imageHash={pictured.imageHash} className={TILE_PHOTO} />
      )}
      <TileName name={localizedName(family)} pictured={pictured !== undefined} />
      <span className={TILE_PRICE}>
        {from && <span className="font-normal text-ink-soft text-xs">{translate('dès')} </span>}
        <Money value={price} currency={false} />
      </span>
      <span className="text-ink-soft text-xs">{translate('{n} variantes', { n: variants.length })}</span>
    </button>
  );
}

/** The price to begin with, and whether others cost more. */
export function lowestVariantPrice(variants: readonly { unitPrice: string }[]): {
  /**
   * True only when the dearest variant has another price than the cheapest, so a single variant
   * never shows « dès ».
   */
  from: boolean;
  price: string;
} {
  // The map makes a new array, so sorting leaves the caller's list in its order. Prices are
  // subtracted as bigints, and only the difference becomes the Number that sort expects.
  const prices = variants
    .map(({ unitPrice }) => ({ text: unitPrice, cents: parseScaled(unitPrice, 2) }))
    .sort((one, other) => Number(one.cents - other.cents));
  // An empty list gives a zero price instead of failing. For "12.50" and "10.00" the result is
  // "10.00" with from set to true.
  const cheapest = prices[0]?.text ?? formatScaled(0n, 2);
  return { from: prices.length > 1 && cheapest !== prices.at(-1)?.text, price: cheapest };
}

/**
 * Picking does not close the dialog by itself: the parent has to stop drawing it in onPick as well
 * as in onClose.
 */
export function VariantPickerDialog({
  family,
  variants,
  onPick,
  onClose,
}: {
  family: ProductFamily;
  variants: readonly StockedProduct[];
  onPick: (product: StockedProduct) => void;
  onClose: () => void;
}) {
  // A variant without stock is marked in red but can still be picked.
  return (
    <Modal title={localizedName(family)} onClose={onClose}>
      <p className="mb-3">{translate('Choisissez la variante :')}</p>
      <ul className="space-y-2">
        {variants.map((variant) => (
          <li key={variant.productId}>
            <RowButton
              name={variantLabel(family, variant)}
              sub={
                <span className={Number(variant.onHand) > 0 ? '' : 'text-bad'}>
                  {translate('stock')} <LeftToRight>{formatQuantity(variant.onHand)}</LeftToRight>
                </span>
              }
              end={<Money value={variant.unitPrice} currency={false} className="font-bold text-lg" />}
              onClick={() => onPick(variant)}
            />
          </li>
        ))}
      </ul>
    </Modal>
  );
}

/**
 * The order comes from the family's attributeNames, not from the variant, so that all rows read
 * alike: with Taille before Couleur, a variant gives "S · Bleu".
 */
function variantLabel(family: ProductFamily, variant: StockedProduct): string {
  const values = new Map(Object.entries(variant.variantAttributes ?? {}));
  // flatMap drops the empty array, so an attribute the variant lacks leaves no stray separator.
  const named = family.attributeNames.flatMap((name) => values.get(name) || []);
  // A variant with none of the named attributes is shown by its own name.
  return named.join(' · ') || localizedName(variant);
}
