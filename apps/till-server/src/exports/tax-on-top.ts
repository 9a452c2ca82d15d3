import { taxOf } from '@kavru/checkout-engine/pricing/line-calculation';
import { decimalOrNull } from '@kavru/checkout-engine/reports/stored-json';

/** More than any stored price has. */
const PRICE_DECIMALS = 6;

/** What a customer pays for a price that holds no tax. What is no price stays as it is. */
export function withTaxOnTop(price: string, ratePercent: string, moneyScale: number): string {
  const amount = decimalOrNull(price, PRICE_DECIMALS)?.rescale(moneyScale);
  return amount ? taxOf(amount, { ratePercent, inclusive: false }).total.toString() : price;
}
