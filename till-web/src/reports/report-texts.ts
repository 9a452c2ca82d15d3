/*
 * Turns report values, such as decimal texts, product rows and reason codes, into the wording that
 * the reports show.
 */
import { MINUS_SIGN } from '@kavru/domain/money';
import type { SessionSummary } from '../api/records/session.ts';
import { formatDecimal, NO_AMOUNT } from '../format/money.ts';
import { leftToRight, localizedName, translate } from '../language/translate.ts';
import { RETURN_REASON_OPTIONS } from '../returns/return-reasons.tsx';

/** A difference with the decimals that it came with: "+1 234,50", "−2,5". Zero has no sign. */
export function formatSignedDecimal(text: string | null): string {
  if (text === null) return NO_AMOUNT;
  // The minus is cut off before formatting and put back below: "-2.50" is formatted as "2.50" with
  // 2 decimals, "7" with 0.
  const size = formatDecimal(text.replace('-', ''), text.split('.')[1]?.length ?? 0);
  // Searching the text for a digit above 0 spares a conversion to a number, so "-0.00" counts as
  // zero too.
  if (!/[1-9]/.test(text)) return size;
  return (text.startsWith('-') ? MINUS_SIGN : '+') + size;
}

export function formatSignedPercent(percent: string | null): string {
  return percent === null ? NO_AMOUNT : `${formatSignedDecimal(percent)} %`;
}

/** For an amount inside a sentence: after Arabic words its groups of digits would change places. */
export function amountInText(amount: string): string {
  return leftToRight(formatDecimal(amount));
}

export function productName(row: {
  productId: string;
  nameFr?: string | null;
  nameAr?: string | null;
}): string {
  // With || an empty name gives way to the id as well, not only a missing one.
  return localizedName(row) || row.productId;
}

export function refundReasonLabel(reasonCode: string): string {
  const reason = RETURN_REASON_OPTIONS.find(({ code }) => code === reasonCode);
  // A code without an option still gets a readable text.
  return reason ? translate(reason.label) : translate('Sans raison précisée');
}

export function businessDayText({ timeZone, utcOffset }: SessionSummary['locale']): string {
  return translate('Journée comptable du fuseau {zone} (UTC{offset})', { zone: timeZone, offset: utcOffset });
}
