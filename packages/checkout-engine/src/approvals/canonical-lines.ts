import { Fixed } from '@kavru/decimal/fixed';
import { asText } from '@kavru/domain/json-values';
import { MAD_SCALE } from '@kavru/domain/money';
import { type ChosenOption, optionKeys } from '../basket/option-keys.ts';
// Lines in one form, so that two requests with equal lines have equal approval fingerprints.

export interface NewLine {
  productId: string;
  quantity: string;
  unitPriceOverride?: string | null | undefined;
  overrideReason?: string | null | undefined;
  cartonBreakdown?: unknown;
  discount?: unknown;
  modifiers?: readonly ChosenOption[] | null | undefined;
  combo?: { comboId: string; instanceId: string; slotId: string } | null | undefined;
  serials?: readonly unknown[] | null | undefined;
}

export interface ReturnedLine {
  originalLineId: string;
  quantity: string;
  serials?: readonly unknown[] | null | undefined;
}

const quantityText = (quantity: string): string => Fixed.fromString(quantity, 3).toString();
/** Two decimals whatever the shop's currency, so that a fingerprint never depends on the settings. */
export const amountText = (amount: string): string => Fixed.fromString(amount, MAD_SCALE).toString();

/** A key that does not apply is left out, so a plain line reads the same with or without the café pack. */
export function canonicalNewLines(lines: readonly NewLine[]): Record<string, unknown>[] {
  return lines.map((line) => ({
    productId: line.productId,
    quantity: quantityText(line.quantity),
    unitPriceOverride: line.unitPriceOverride == null ? null : amountText(line.unitPriceOverride),
    overrideReason: line.overrideReason ?? null,
    cartonBreakdown: line.cartonBreakdown ?? null,
    discount: line.discount ?? null,
    ...(line.modifiers?.length ? { modifiers: optionKeys(line.modifiers) } : {}),
    ...(line.combo ? { combo: comboPlace(line.combo) } : {}),
    ...serialsOf(line),
  }));
}

export function canonicalReturnLines(lines: readonly ReturnedLine[]): Record<string, unknown>[] {
  return lines.map((line) => ({
    originalLineId: line.originalLineId,
    quantity: quantityText(line.quantity),
    ...serialsOf(line),
  }));
}

function canonicalSerials(serials: readonly unknown[]): string[] {
  return serials.map((serial) => asText(serial).replace(/\s+/g, '').toUpperCase()).sort();
}

function comboPlace({ comboId, instanceId, slotId }: NonNullable<NewLine['combo']>) {
  return { comboId, instanceId, slotId };
}

function serialsOf(line: { serials?: readonly unknown[] | null | undefined }): { serials?: string[] } {
  return line.serials?.length ? { serials: canonicalSerials(line.serials) } : {};
}
