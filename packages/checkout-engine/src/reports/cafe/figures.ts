import { Fixed } from '@kavru/decimal/fixed';
import type { JsonRecord } from '@kavru/domain/json-values';
import { MAD_SCALE } from '@kavru/domain/money';
import { QUANTITY_SCALE, RATE_SCALE } from '@kavru/domain/scales';
import { wholeQuantity } from '../../amounts.ts';
import { taxOf } from '../../pricing/line-calculation.ts';
import { figureOf, type Sign } from '../stored-figures.ts';
import { decimalOrNull } from '../stored-json.ts';

// The reports of café and restaurant hold money at two decimals, whatever the currency.

export const NO_MONEY = Fixed.zero(MAD_SCALE);

export function moneyOf(text: string | null, sign: Sign = 1): Fixed {
  return figureOf(text, MAD_SCALE, sign);
}

/**
 * What a guest pays for an amount of a line, which an order's revision priced: where the price holds no tax, it comes on
 * top. The tax is rounded as a sale rounds it, to the decimals of the shop's currency.
 */
export function withTax(amount: Fixed, { taxRate, taxInclusive }: JsonRecord, currencyScale: number): Fixed {
  const rate = taxInclusive === false ? decimalOrNull(taxRate, RATE_SCALE) : null;
  if (rate === null) return amount;
  const category = { ratePercent: rate.toString(), inclusive: false };
  return taxOf(amount.rescale(currencyScale), category).total.rescale(amount.scale);
}

export function unitsOf(text: string | null, sign: Sign = 1): Fixed {
  return figureOf(text, QUANTITY_SCALE, sign);
}

/** At two decimals; null of nothing. */
export function averageOf(sum: Fixed, count: number): string | null {
  return count === 0 ? null : sum.div(wholeQuantity(count), MAD_SCALE).toString();
}

export interface Takings {
  salesTotal: string;
  refundTotal: string;
  net: string;
}

/** What came in and what went back, with tax. */
export class TakingsTally {
  private sales = NO_MONEY;
  private refunds = NO_MONEY;

  get net(): Fixed {
    return this.sales.sub(this.refunds);
  }

  sell(amount: Fixed): void {
    this.sales = this.sales.add(amount);
  }

  refund(amount: Fixed): void {
    this.refunds = this.refunds.add(amount);
  }

  addAll(other: TakingsTally): void {
    this.sell(other.sales);
    this.refund(other.refunds);
  }

  takings(): Takings {
    return {
      salesTotal: this.sales.toString(),
      refundTotal: this.refunds.toString(),
      net: this.net.toString(),
    };
  }
}
