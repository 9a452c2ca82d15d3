import { taxOf } from '@kavru/checkout-engine/pricing/line-calculation';
import { figureOf } from '@kavru/checkout-engine/reports/stored-figures';
import { decimalOrNull } from '@kavru/checkout-engine/reports/stored-json';
import type { Fixed } from '@kavru/decimal/fixed';

// Amounts that hold no tax, as the customer pays them.

/** What is taken off a line, in that order: its title in the exports, and its column. */
export const REDUCTIONS = {
  remise_promotion: 'promotion_discount',
  remise_ligne: 'discount_amount',
  part_formule: 'combo_share',
  part_promotion_ticket: 'promotion_basket_share',
  part_remise_ticket: 'basket_discount_share',
};

/**
 * The SQL of the rate that the prices of a sold line do not hold, or null. The owner may since have changed the tax
 * category, so the line's own amounts tell: its prices come to its subtotal, or to its total. Only where these are the
 * same does the category decide.
 */
export function rateOnTop(line: string): string {
  const reductions = Object.values(REDUCTIONS).map((column) => ` - coalesce(${line}.${column}, 0)`);
  const priced = `coalesce(${line}.label_price, ${line}.unit_price * ${line}.quantity)${reductions.join('')}`;
  const categoryToday = `(SELECT inclusive = 0 FROM tax_category WHERE tax_category_id = ${line}.tax_category_id)`;
  return `iif(iif(${line}.tax_amount + 0, 2 * (${priced}) < ${line}.line_subtotal + ${line}.line_total, ${categoryToday}),
    ${line}.tax_rate_percent, NULL)`;
}

/** More than any stored price has. */
const PRICE_DECIMALS = 6;

/** What is no price stays as it is. */
export function withTaxOnTop(price: string, ratePercent: string, moneyScale: number): string {
  const amount = decimalOrNull(price, PRICE_DECIMALS)?.rescale(moneyScale);
  return amount ? paid(amount, ratePercent).toString() : price;
}

function paid(amount: Fixed, ratePercent: string): Fixed {
  return taxOf(amount, { ratePercent, inclusive: false }).total;
}

/**
 * What each reduction of a line spared the customer; null where there was none. They were taken off in this order and
 * left `subtotal`. Rounded step by step, they lead exactly from the full price of the line to its total.
 */
export function reductionsWithTax(
  reductions: readonly (string | null)[],
  subtotal: string,
  ratePercent: string,
  moneyScale: number,
): (Fixed | null)[] {
  let left = figureOf(subtotal, moneyScale);
  const lastFirst = reductions.toReversed().map((reduction) => {
    if (reduction === null) return null;
    const paidAfter = paid(left, ratePercent);
    left = left.add(figureOf(reduction, moneyScale));
    return paid(left, ratePercent).sub(paidAfter);
  });
  return lastFirst.reverse();
}
