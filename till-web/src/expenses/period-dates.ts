/*
 * Formats both ends of a period for the placeholders of a title.
 */
import type { Period } from '../api/periods.ts';
import { formatReceiptDate } from '../format/dates.ts';

export function periodDates({ from, to }: Period) {
  return { from: formatReceiptDate(from), to: formatReceiptDate(to) };
}
