import { Fixed } from '@kavru/decimal/fixed';
import { VOID_REASON_CODES, VOID_REASON_TEXT_MAX, type VoidReason } from '@kavru/domain/cafe/table-service';
import { membersOf } from '@kavru/domain/json-values';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { SaleLineRequest } from '../basket/requests.ts';

export function normaliseVoidReason(value: unknown): VoidReason | null {
  if (value === undefined || value === null) return null;
  const given = membersOf(value);
  const code = VOID_REASON_CODES.find((known) => known === given.code);
  if (!code) throw new RangeError('voidReason.code is erreur, change, refuse or autre');
  if (code !== 'autre') return { code };
  return { code, text: reasonText(given.text, VOID_REASON_TEXT_MAX, 'voidReason « autre » needs a text') };
}

/** A reason in a person's own words, trimmed. `needs` begins the refusal's sentence. */
export function reasonText(value: unknown, most: number, needs: string): string {
  const text = typeof value === 'string' ? value.trim() : '';
  if (text === '' || [...text].length > most) throw new RangeError(`${needs} of 1..${most} characters`);
  return text;
}

export interface VoidedLine {
  cafeLineId: string;
  productId: string;
  nameFr: string;
  from: string;
  to: string;
}

/** The lines of a revision whose quantity is lower in a request, or that it leaves out. */
export function voidedLines(
  before: readonly { input: SaleLineRequest; nameFr: string }[],
  after: readonly SaleLineRequest[],
): VoidedLine[] {
  const asked = new Map(after.map((line) => [line.cafeLineId, line.quantity]));
  return before.flatMap(({ input: { cafeLineId, productId, quantity: from }, nameFr }) => {
    if (!cafeLineId) return [];
    const to = asked.get(cafeLineId) ?? '0';
    const lowered = Fixed.fromString(to, QUANTITY_SCALE).cmp(Fixed.fromString(from, QUANTITY_SCALE)) < 0;
    return lowered ? [{ cafeLineId, productId, nameFr, from, to }] : [];
  });
}
