import { currencyUnitMark } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { leftToRight, markTranslatable, translatedTable } from '../language/translate.ts';

export const MONEY_ACCOUNT_KIND_LABELS = translatedTable(
  markTranslatable({ bank: 'Banque', safe: 'Coffre', other: 'Autre' }),
);

/** An amount with its unit, for a title or a choice. */
export function amountText(amount: string): string {
  return leftToRight(`${formatDecimal(amount)}\u00a0${currencyUnitMark()}`);
}
