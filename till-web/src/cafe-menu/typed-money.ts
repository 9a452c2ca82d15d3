import { formatScaled } from '../format/exact-numbers.ts';
import { readTypedDecimal } from '../stock/entries/pack-quantities.ts';

const TYPED_AMOUNT = /^(-?)([0-9]{1,9}(?:[.,][0-9]{0,2})?)$/;

/**
 * A typed amount as it is sent, with the decimals of the shop's currency. `null` for what is no amount, and for a
 * fraction in a currency that has none.
 */
export function toMoneyText(text: string, scale: number, { signed = false } = {}): string | null {
  const [, minus, digits = ''] = TYPED_AMOUNT.exec(text.trim()) ?? [];
  const units = readTypedDecimal(digits, scale);
  if (typeof units !== 'bigint' || (minus && !signed)) return null;
  return formatScaled(minus ? -units : units, scale);
}
