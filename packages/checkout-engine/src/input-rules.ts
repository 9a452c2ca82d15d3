import { Fixed } from '@kavru/decimal/fixed';
import { COUNTRY_PACKS, type CountryPack } from '@kavru/domain/country-packs';
import { MAD_SCALE } from '@kavru/domain/money';
import type { PermissionKey } from '@kavru/domain/permissions';
import { isCalendarDate } from '@kavru/domain/time/local-time';
import { type ChosenOption, optionKeys } from './cafe/option-keys.ts';

/** Form of every new PIN. */
export const PIN_FORMAT = /^[0-9]{4,8}$/;

/** A manager's approval expires this long after it was granted. */
export const APPROVAL_TTL_MS = 5 * 60_000;

/** What an approver must hold, all of it, when the approval is granted and again when it is used. */
export const MANAGER_APPROVAL_PERMISSIONS: ReadonlyMap<string, readonly PermissionKey[]> = new Map([
  ['imei_override', ['serial.imei_override']],
  ['loyalty_redeem', ['loyalty.redeem', 'loyalty.redeem_large']],
]);

/** A parked basket older than this is shown as forgotten. */
export const DRAFT_STALE_MS = 24 * 60 * 60_000;

export const REPAYMENT_METHODS = ['cash', 'cheque', 'bank_transfer', 'mobile_money', 'other'] as const;
export type RepaymentMethod = (typeof REPAYMENT_METHODS)[number];

// What every read of a product adds to `FROM product p`.

export const OVERRIDE_JOIN = 'LEFT JOIN outlet_product_override o ON o.product_id = p.product_id';
export const OVERRIDE_COLS = 'o.unit_price AS outlet_unit_price, o.listed AS outlet_listed';
export const IMAGE_PRESENT_COL = `(SELECT 1 FROM product_image i
  WHERE i.tenant_id = p.tenant_id AND i.image_hash = p.image_hash) AS image_present`;

// Dates

const DAY_MS = 24 * 60 * 60_000;

const utcMidnight = (ymd: string): number => Date.parse(`${ymd}T00:00:00.000Z`);

export function assertYmd(value: unknown, name: string): asserts value is string {
  if (typeof value === 'string' && isCalendarDate(value)) return;
  const shown = typeof value === 'string' ? value : JSON.stringify(value);
  throw new RangeError(`${name} must be a calendar date YYYY-MM-DD, got ${shown}`);
}

/** Whole days from `a` to `b`, negative when `b` comes first. */
export function daysBetween(a: string, b: string): number {
  return Math.round((utcMidnight(b) - utcMidnight(a)) / DAY_MS);
}

// Canonical lines: two requests with equal lines have equal approval fingerprints.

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

export function canonicalSerials(serials: readonly unknown[]): string[] {
  return serials.map((serial) => String(serial).replace(/\s+/g, '').toUpperCase()).sort();
}

function comboPlace({ comboId, instanceId, slotId }: NonNullable<NewLine['combo']>) {
  return { comboId, instanceId, slotId };
}

function serialsOf(line: { serials?: readonly unknown[] | null | undefined }): { serials?: string[] } {
  return line.serials?.length ? { serials: canonicalSerials(line.serials) } : {};
}

/** Café lines of a return that were not prepared, so their ingredients go back to stock. */
export function assertNotPreparedLineIds(value: unknown): asserts value is string[] | undefined {
  if (value === undefined) return;
  if (!Array.isArray(value) || value.some((id) => typeof id !== 'string')) {
    throw new RangeError('notPreparedLineIds must be a list of original line ids');
  }
}

// Names, codes and amounts

/** Two names with equal keys mean one category: "Épicerie" and "épicerie ". */
export function categoryKey(name: string): string {
  return name.trim().normalize('NFC').toLocaleLowerCase('fr');
}

export function normaliseBarcodes(codes: readonly unknown[]): string[] {
  return [...new Set(codes.map((code) => String(code).trim()))].filter((code) => code !== '');
}

/** Names the amount and the currency in the refusal; what is no amount at all is left to the decimal parser. */
export function assertMoneyAtScale(
  value: unknown,
  what: string,
  money: { currency: string; scale: number },
): void {
  if (typeof value !== 'string') return;
  const fraction = /^-?[0-9]+(?:\.([0-9]+))?$/.exec(value.trim())?.[1] ?? '';
  if (fraction.length > money.scale) {
    throw new RangeError(
      `${what}: amount ${value} is not a ${money.currency} amount at scale ${money.scale}`,
    );
  }
}

export const MAX_BRAND_LENGTH = 60;
export const MAX_UNIT_LABEL_LENGTH = 20;

export function normaliseBrand(value: unknown): string | null {
  return shortName(value, MAX_BRAND_LENGTH, 'a brand');
}

export function normaliseUnitLabel(value: unknown): string | null {
  return shortName(value, MAX_UNIT_LABEL_LENGTH, 'a unit name');
}

function shortName(value: unknown, limit: number, what: string): string | null {
  const name = typeof value === 'string' ? value.trim().replace(/\s+/g, ' ') : '';
  if (name.length > limit) throw new RangeError(`${what} is at most ${limit} characters`);
  return name === '' ? null : name;
}

/** The beginning of a text. It never ends in half an emoji, which is no valid text for the cloud. */
export function cutText(text: string, limit: number): string {
  return text.slice(0, limit).replace(/[\uD800-\uDBFF]$/, '');
}

/** For a stored country that this build may no longer have a pack for. */
export function countryPackOrNull(code: string): CountryPack | null {
  return COUNTRY_PACKS.get(code) ?? null;
}

/** Stock on hand is kept as a whole count of thousandths. */
export function milliToQuantity(milli: number): string {
  return Fixed.fromUnits(BigInt(milli), 3).toString();
}
