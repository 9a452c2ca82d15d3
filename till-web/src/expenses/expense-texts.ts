/*
 * Turns account kinds, amounts and periods into the texts that the screen shows.
 */
import { formatReceiptDate } from '../format/dates.ts';
import { currencyUnitMark } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import type { Period } from '../format/periods.ts';
import { leftToRight, markTranslatable, translatedTable } from '../language/translate.ts';

export const MONEY_ACCOUNT_KIND_LABELS = translatedTable(
  markTranslatable({ bank: 'Banque', safe: 'Coffre', other: 'Autre' }),
);

/** An amount with its unit, for a title or a choice. */
export function amountText(amount: string): string {
  // The no-break space keeps the unit on the same line as the number, however narrow the title or
  // choice gets.
  return leftToRight(`${formatDecimal(amount)}\u00a0${currencyUnitMark()}`);
}

export function periodDates({ from, to }: Period) {
  return { from: formatReceiptDate(from), to: formatReceiptDate(to) };
}
