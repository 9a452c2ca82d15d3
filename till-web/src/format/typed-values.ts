import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { ProductUnit } from '../api/records/catalogue.ts';
import type { Discount } from '../api/records/sales.ts';
import { parseScaled } from './exact-numbers.ts';
import { decimalToSend, isDecimalInput, isZeroDecimal } from './money.ts';

/** What is typed on the ticket, read as the engine takes it; `null` for what it would refuse. */

export const PERCENT_SCALE = 2;
const WHOLE_PRICE = 10_000n;

export function quantityScale(unit: ProductUnit): number {
  return unit === 'piece' ? 0 : QUANTITY_SCALE;
}

export function readQuantity(text: string, unit: ProductUnit): string | null {
  if (!isDecimalInput(text, quantityScale(unit))) return null;
  const quantity = decimalToSend(text);
  return isZeroDecimal(quantity) ? null : quantity;
}

export function readPrice(text: string, scale: number): string | null {
  return isDecimalInput(text, scale) ? decimalToSend(text) : null;
}

export function readDiscountValue(text: string, kind: Discount['kind'], scale: number): string | null {
  if (kind === 'amount') return readPrice(text, scale);
  const percent = readPrice(text, PERCENT_SCALE);
  return percent !== null && parseScaled(percent, PERCENT_SCALE) <= WHOLE_PRICE ? percent : null;
}
