/*
 * Turns stock, unit cost and recipe cost records into the small cells and phrases that the recipe
 * screens show. Quantities and costs arrive as decimal strings and are handed on as strings to the
 * formatting helpers. A cost of null ends in the same warning badge for an ingredient and for a
 * recipe, so an unknown cost cannot be read as zero. Nothing here keeps state or loads data:
 * names, units and packs come in from the caller.
 */
import type { Ingredient, MarginRow, Pack } from '../api/records/recipes.ts';
import { roundToCents } from '../format/exact-numbers.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal, formatQuantity, isZeroDecimal, withComma } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { type IngredientUnit, UNIT_LABELS } from '../format/units.ts';
import { localizedLabel, localizedNameOr } from '../language/localized-names.ts';
import { translate } from '../language/translate.ts';
import { Badge } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { BaseUnitQuantity } from '../ui/values/tags.tsx';
import { activeUnitPacks, splitIntoPacks } from './purchase-packs.ts';

/** A stock as it stands on the shelf: "2 × Sac 1 kg + 600 g". */
export function PackQuantity({
  qty,
  unit,
  packs,
}: {
  qty: string;
  unit: IngredientUnit;
  packs: readonly Pack[];
}) {
  // Only the first active pack counts. Without one, `pack` and `split` are both undefined and the
  // stock falls back to its base unit.
  const [pack] = activeUnitPacks(packs, unit);
  const split = pack && splitIntoPacks(qty, pack.factor);
  // A stock smaller than one pack has a whole part of '0'. With a 1 kg pack, 600 g would otherwise
  // read "0 × Sac 1 kg + 600 g".
  if (!split || split.whole === '0') return <BaseUnitQuantity qty={qty} unit={unit} />;
  return (
    <span>
      <LeftToRight>{split.whole}</LeftToRight> × <bdi>{localizedLabel(pack)}</bdi>
      {!isZeroDecimal(split.rest) && (
        <>
          {' + '}
          <BaseUnitQuantity qty={split.rest} unit={unit} />
        </>
      )}
    </span>
  );
}

/** For a history, which knows no units: what is no ingredient any more shows its plain number. */
export function QuantityOf({
  qty,
  productId,
  among,
}: {
  qty: string;
  productId: string;
  among: readonly { productId: string; unit: IngredientUnit }[];
}) {
  // An id that is not in the list gives no unit, which selects the plain number below.
  const unit = among.find((ingredient) => ingredient.productId === productId)?.unit;
  return unit ? <BaseUnitQuantity qty={qty} unit={unit} /> : <LeftToRight>{formatQuantity(qty)}</LeftToRight>;
}

export function UnknownCost() {
  return <Badge tone="warn">{translate('coût inconnu')}</Badge>;
}

export function UnitCost({
  cost: { cost, source },
  unit,
}: {
  cost: { cost: string | null; source?: Ingredient['cost']['source'] };
  unit: IngredientUnit;
}) {
  // Only null means unknown. A cost of zero is a string like the others and is shown as an amount.
  if (cost === null) return <UnknownCost />;
  return (
    <span>
      <span className="whitespace-nowrap">
        <LeftToRight>{withComma(cost)}</LeftToRight> {currencyUnit()} / {UNIT_LABELS[unit]}
      </span>{' '}
      {source === 'declared' && <Badge tone="warn">{translate('coût déclaré')}</Badge>}
      {source === 'estimate' && <Badge tone="brand">{translate('coût estimé')}</Badge>}
    </span>
  );
}

export type NameOf = (id: string) => string;

/** Names products by their id. One that the list lacks shows the beginning of its id. */
export function namesIn(
  products: readonly { productId: string; nameFr: string; nameAr: string | null }[] = [],
): NameOf {
  // Built once for each call of `namesIn`, so naming a long list does not search the products
  // again for each id. The returned function keeps this list: call `namesIn` again when the
  // products change.
  const byId = new Map(products.map((product) => [product.productId, product]));
  return (id) => localizedNameOr(byId.get(id), shortId(id));
}

export function RecipeCost({
  cost: { cost, declared, missing },
  names,
  onMissing,
}: {
  cost: MarginRow['cost'];
  names: NameOf;
  /** Leads to where a cost can be given. */
  onMissing?: () => void;
}) {
  // The "declared" badge belongs to a known cost only. An unknown one goes on to name the
  // ingredients that lack a cost.
  if (cost !== null) {
    return (
      <span>
        <LeftToRight>{formatDecimal(roundToCents(cost))}</LeftToRight>{' '}
        {declared && <Badge tone="warn">{translate('coût déclaré')}</Badge>}
      </span>
    );
  }
  // Stays undefined when nothing is listed as missing, which leaves out both the tooltip and the
  // line below the badge.
  const lacking =
    missing.length > 0 ? translate('Sans coût : {list}', { list: missing.map(names).join(', ') }) : undefined;
  return (
    <span title={lacking}>
      {onMissing ? (
        <button
          type="button"
          className="pointer-coarse:min-h-11"
          onClick={(event) => {
            // Keeps the press from also reaching a clickable parent, such as a table row with its
            // own action.
            event.stopPropagation();
            onMissing();
          }}
        >
          <UnknownCost />
        </button>
      ) : (
        <UnknownCost />
      )}
      {lacking && <span className="block font-normal text-ink-soft text-xs">{lacking}</span>}
    </span>
  );
}

export function usedByText({ products, options }: Ingredient['usedBy']): string {
  return translate('{p} produit(s), {o} option(s)', { p: products, o: options });
}

/**
 * One use of either kind is enough: 0 products and 1 option make 1, which counts as used.
 */
export const isUsed = ({ usedBy }: Ingredient): boolean => usedBy.products + usedBy.options > 0;
