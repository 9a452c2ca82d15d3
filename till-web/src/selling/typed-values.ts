import type { KeyboardEvent } from 'react';
import type { ProductUnit } from '../api/records/catalogue.ts';
import type { Discount } from '../api/records/sales.ts';
import { parseScaled } from '../format/exact-numbers.ts';
import { decimalToSend, isDecimalInput, isZeroDecimal } from '../format/money.ts';

/** What is typed on the ticket, read as the engine takes it; `null` for what it would refuse. */

const WEIGHT_DECIMALS = 3;
const PERCENT_DECIMALS = 2;
const WHOLE_PRICE = 10_000n;

/** As many digits are no quantity: a scanner wrote into the field that had the focus. */
const SCANNED_CODE = /^[0-9]{8,}$/;

export function readQuantity(text: string, unit: ProductUnit): string | null {
  const decimals = unit === 'piece' ? 0 : WEIGHT_DECIMALS;
  if (isScannedCode(text) || !isDecimalInput(text, decimals)) return null;
  const quantity = decimalToSend(text);
  return isZeroDecimal(quantity) ? null : quantity;
}

export function isScannedCode(text: string): boolean {
  return SCANNED_CODE.test(text.trim());
}

/** One more article held under the scanner is no amount of some billions. */
export function ignoreScannedCode(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key === 'Enter' && isScannedCode(event.currentTarget.value)) event.preventDefault();
}

export function readPrice(text: string, scale: number): string | null {
  return isDecimalInput(text, scale) ? decimalToSend(text) : null;
}

export function readDiscountValue(text: string, kind: Discount['kind'], scale: number): string | null {
  if (kind === 'amount') return readPrice(text, scale);
  const percent = readPrice(text, PERCENT_DECIMALS);
  return percent !== null && parseScaled(percent, PERCENT_DECIMALS) <= WHOLE_PRICE ? percent : null;
}
