import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { PricedLine } from '../priced-line.ts';

/** What a line of an order comes to after its own reductions, before those of the whole basket. */
export function lineGrossOf(line: PricedLine, scale: number): Fixed {
  const amount = (text: string | null | undefined): Fixed => storedAmount(text ?? '0', scale);
  const full = line.labelPrice
    ? amount(line.labelPrice)
    : Fixed.fromString(line.quantity, QUANTITY_SCALE).mul(amount(line.unitPrice), scale);
  return full
    .sub(amount(line.promotionDiscount))
    .sub(amount(line.discountAmount))
    .sub(amount(line.comboShare));
}
