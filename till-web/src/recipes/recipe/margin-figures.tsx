/*
 * Sets out price, cost, margin and margin percentage side by side, all as received, with no
 * calculation of its own.
 */
import type { MarginRow } from '../../api/records/recipes.ts';
import { formatPercent, NO_AMOUNT } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { Figure, Figures } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { type NameOf, RecipeCost } from '../cost-cells.tsx';

/** What one unit of a product costs in ingredients, and what it leaves. */
export function MarginFigures({
  priceHt,
  cost,
  margin,
  marginPercent,
  names,
}: Pick<MarginRow, 'margin' | 'marginPercent'> & {
  /**
   * When absent or empty, the whole figure is left out. A price of 0.00 is a non-empty string and
   * is still shown.
   */
  priceHt?: string;
  /**
   * Null keeps the figure and shows the mark for no amount, unlike a missing price.
   */
  cost: MarginRow['cost'] | null;
  /**
   * Serves the cost alone, so it goes unused when that is null.
   */
  names: NameOf;
}) {
  return (
    <Figures className="*:justify-start">
      {priceHt && (
        <Figure label={translate('Prix HT')}>
          <Money value={priceHt} currency={false} />
        </Figure>
      )}
      <Figure label={translate('Coût')}>{cost ? <RecipeCost cost={cost} names={names} /> : NO_AMOUNT}</Figure>
      <Figure label={translate('Marge')}>
        <Money value={margin} currency={false} />
      </Figure>
      <Figure label={translate('Marge %')}>
        <LeftToRight>{formatPercent(marginPercent)}</LeftToRight>
      </Figure>
    </Figures>
  );
}
