import { Fixed } from '@kavru/decimal/fixed';
import { MAD_SCALE } from '@kavru/domain/money';
import { QUANTITY_SCALE, wholeQuantity } from '../../amounts.ts';
import { figureOf, type Sign } from '../stored-figures.ts';

// The reports of café and restaurant hold money at two decimals, whatever the currency.

export const NO_MONEY = Fixed.zero(MAD_SCALE);

export function moneyOf(text: string | null, sign: Sign = 1): Fixed {
  return figureOf(text, MAD_SCALE, sign);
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

  takings(): Takings {
    return {
      salesTotal: this.sales.toString(),
      refundTotal: this.refunds.toString(),
      net: this.net.toString(),
    };
  }
}
