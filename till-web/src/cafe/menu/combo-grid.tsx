/*
 * Draws the combos as tiles and the chip that switches their display. Neither component keeps
 * state: the chip flips showCombos in the controller, and a touched tile hands its combo to
 * setComboPicker.
 */
import { localizedName, translate } from '../../language/translate.ts';
import { TileName } from '../../selling/grid/article-name.tsx';
import { TILE, TILE_PRICE } from '../../selling/grid/product-tiles.tsx';
import { FilterChip } from '../../ui/lists/filter-chips.tsx';
import { Money } from '../../ui/values/money.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';

export function CombosChip({ cafe }: { cafe: OrderController }) {
  return (
    <FilterChip active={cafe.showCombos} onClick={() => cafe.setShowCombos(!cafe.showCombos)}>
      {translate('Formules')}
    </FilterChip>
  );
}

export function ComboGrid({ cafe, disabled }: { cafe: OrderController; disabled: boolean }) {
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-2">
      {cafe.combos.map((combo) => {
        // Asked once per tile because the answer has two uses: it disables the button and chooses
        // the text. An available combo with three slots reads "3 étapes", an unavailable one
        // "indisponible". The disabled prop blocks the tiles as well, but leaves that text as it
        // is.
        const available = cafe.comboAvailable(combo);
        return (
          <li key={combo.comboId}>
            <button
              type="button"
              aria-haspopup="dialog"
              disabled={disabled || !available}
              className={`${TILE} border-line`}
              onClick={() => cafe.setComboPicker(combo)}
            >
              <TileName name={localizedName(combo)} pictured={false} />
              <Money value={combo.price} currency={false} className={TILE_PRICE} />
              <span className="text-ink-soft text-xs">
                {available ? translate('{n} étapes', { n: combo.slots.length }) : translate('indisponible')}
              </span>
            </button>
          </li>
        );
      })}
    </ul>
  );
}
