import type { Product } from '../api/records/catalogue.ts';
import type { Discount, PricedLine, SaleLineRequest } from '../api/records/sales.ts';
import { newUuid } from '../base/new-uuid.ts';
import { hasCafeFields, kitchenNoteOf, modifierSignature, modifiersToRequest } from './options.ts';

/** One line of the ticket while it is being made. Amounts and quantities are decimal texts with a point. */
export interface BasketLine {
  /** Identifies the line on this screen only. */
  key: string;
  /** As the catalogue had it when the line was added. */
  product: Product;
  quantity: string;
  discount: Discount | null;
  override: PriceOverride | null;
  /** Printed by the scale, on labels that carry a price. */
  labelPrice?: string;
  /** The scale's label gave the quantity. */
  fromLabel?: true;
  /** The units sold; their number is the quantity. */
  serials?: readonly string[];
  modifiers?: readonly LineModifier[];
  kitchenNote?: string | null;
  combo?: LineCombo;
  /** The line of a café order, once the kitchen knows it. */
  cafeLineId?: string;
  /** 0 to 3, at a table only. */
  course?: number;
  /** Given free at a table. */
  comp?: { reason: string };
}

/** A price that somebody set by hand, with the reason. */
export interface PriceOverride {
  price: string;
  reason: string;
}

/** A chosen option. The names are those of the moment, so that the ticket reads without the menu. */
export interface LineModifier {
  optionId: string;
  groupId: string;
  nameFr: string;
  nameAr: string | null;
  groupNameFr: string;
  groupNameAr: string | null;
  priceDelta: string;
  /** Only when above 1. */
  quantity?: number;
}

/** The line fills one slot of one combo; all lines of that combo share the instance. */
export interface LineCombo {
  comboId: string;
  instanceId: string;
  slotId: string;
  nameFr: string;
  nameAr: string | null;
  slotNameFr: string;
}

export function newLine(product: Product, quantity = '1'): BasketLine {
  return { key: newUuid(), product, quantity, discount: null, override: null };
}

/** Puts a line on the ticket: one more of an equal line, else a line of its own. */
export function addLine(basket: readonly BasketLine[], line: BasketLine): BasketLine[] {
  const place = findMergeableLine(basket, line);
  const existing = basket[place];
  if (!existing) return [...basket, line];
  const quantity = String(wholePart(existing.quantity) + wholePart(line.quantity));
  return basket.with(place, { ...existing, quantity });
}

/** The place of the line that one more of the same goes into, or -1. */
export function findMergeableLine(basket: readonly BasketLine[], line: BasketLine): number {
  if (line.fromLabel || line.combo || line.serials?.length || line.product.unit !== 'piece') return -1;
  return basket.findIndex((existing) => takesMore(existing) && sameArticle(existing, line));
}

/** Whoever changed a price or gave a line away meant that quantity and no more. */
function takesMore(line: BasketLine): boolean {
  return !(
    line.discount ||
    line.override ||
    line.fromLabel ||
    line.combo ||
    line.serials?.length ||
    line.comp
  );
}

function sameArticle(one: BasketLine, other: BasketLine): boolean {
  return (
    one.product.productId === other.product.productId &&
    one.course === other.course &&
    hasCafeFields(one) === hasCafeFields(other) &&
    modifierSignature(one) === modifierSignature(other) &&
    kitchenNoteOf(one) === kitchenNoteOf(other)
  );
}

function wholePart(quantity: string): bigint {
  return BigInt(quantity.split('.')[0] || '0');
}

/** What a price on a label stands for follows the price of the goods. */
export function quantityNow(line: BasketLine, priced: PricedLine | undefined): string {
  return (line.labelPrice && priced?.quantity) || line.quantity;
}

export type LineChange = Partial<Omit<BasketLine, 'key' | 'product'>>;

export function changeLine(basket: readonly BasketLine[], key: string, change: LineChange): BasketLine[] {
  return basket.map((line) => (line.key === key ? { ...line, ...change } : line));
}

export function removeLine(basket: readonly BasketLine[], key: string): BasketLine[] {
  return basket.filter((line) => line.key !== key);
}

/** The first line that has more than before: what the cashier just added. `null` when none grew. */
export function grownLine(before: readonly BasketLine[], now: readonly BasketLine[]): string | null {
  const quantities = new Map(before.map((line) => [line.key, Number(line.quantity)]));
  const grown = now.find((line) => Number(line.quantity) > (quantities.get(line.key) ?? 0));
  return grown?.key ?? null;
}

/** The ticket as payment, parking and quotes send it, line for line. */
export function basketToRequestLines(basket: readonly BasketLine[]): SaleLineRequest[] {
  return basket.map((line) => {
    const note = kitchenNoteOf(line);
    return {
      productId: line.product.productId,
      quantity: line.quantity,
      unitPriceOverride: line.override?.price ?? null,
      overrideReason: line.override?.reason ?? null,
      discount: line.discount,
      ...(line.labelPrice && { labelPrice: line.labelPrice }),
      ...(line.modifiers?.length && { modifiers: modifiersToRequest(line.modifiers) }),
      ...(note && { kitchenNote: note }),
      ...(line.combo && {
        combo: {
          comboId: line.combo.comboId,
          instanceId: line.combo.instanceId,
          slotId: line.combo.slotId,
        },
      }),
      ...(line.cafeLineId && { cafeLineId: line.cafeLineId }),
      ...(line.course !== undefined && { course: line.course }),
      ...(line.serials?.length && { serials: line.serials }),
    };
  });
}
