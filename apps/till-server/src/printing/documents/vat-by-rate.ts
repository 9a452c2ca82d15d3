import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { RATE_SCALE } from '@kavru/domain/scales';

export interface VatRow {
  ratePercent: string;
  base: string;
  tax: string;
}

export interface TaxedLine {
  taxRatePercent: string;
  lineSubtotal: string;
  taxAmount: string;
}

/** The tax rows of a document: one for each rate as it is written, the lowest rate first. */
export function vatByRate(lines: readonly TaxedLine[], scale: number): VatRow[] {
  const groups = new Map<string, { base: Fixed; tax: Fixed }>();
  for (const line of lines) {
    const { base, tax } = groups.get(line.taxRatePercent) ?? {
      base: Fixed.zero(scale),
      tax: Fixed.zero(scale),
    };
    groups.set(line.taxRatePercent, {
      base: base.add(storedAmount(line.lineSubtotal, scale)),
      tax: tax.add(storedAmount(line.taxAmount, scale)),
    });
  }
  return [...groups]
    .sort(([a], [b]) => Fixed.fromString(a, RATE_SCALE).cmp(Fixed.fromString(b, RATE_SCALE)))
    .map(([ratePercent, { base, tax }]) => ({ ratePercent, base: base.toString(), tax: tax.toString() }));
}
