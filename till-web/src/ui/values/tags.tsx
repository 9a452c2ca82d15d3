import type { ReactNode } from 'react';
import { withComma } from '../../format/money.ts';
import { baseUnitLabel, displayQuantity, type IngredientUnit } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { LeftToRight } from './left-to-right.tsx';

/** What is special about a line of the ticket: a promotion, a price group, a changed price. */
export function LineTag({ children }: { children: ReactNode }) {
  return (
    <bdi className="inline-block max-w-full overflow-hidden text-ellipsis break-words rounded-[0.65rem] bg-brand-wash px-2 py-px font-semibold text-brand-deep text-xs">
      {children}
    </bdi>
  );
}

/** Lies over a product tile and lets touches through to it. */
export function SoldOutBadge({ productId }: { productId: string }) {
  return (
    <span
      data-testid={`sold-out-${productId}`}
      className="pointer-events-none absolute start-1.5 bottom-1.5 min-w-20 rounded-full text-center bg-bad px-2.5 py-0.5 font-bold text-paper text-xs"
    >
      {translate('Épuisé')}
    </span>
  );
}

/** A stock quantity in the unit people cook with: "1500 g". */
export function BaseUnitQuantity({ qty, unit }: { qty: string; unit: IngredientUnit }) {
  return (
    <span className="whitespace-nowrap">
      <LeftToRight>{withComma(displayQuantity(qty, unit))}</LeftToRight> {baseUnitLabel(unit)}
    </span>
  );
}
