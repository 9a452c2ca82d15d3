import type { ChosenOption } from '@kavru/checkout-engine/basket/option-keys';
import type {
  CartonBreakdown,
  ComboPlace,
  Discount,
  SaleLineRequest,
} from '@kavru/checkout-engine/basket/requests';
import { isFilledText, isRecord, type JsonRecord, membersOf } from '@kavru/domain/json-values';
import type { Sent, Unread } from '../http/declared-fields.ts';
import { badField, isPresent, isSet, optionalText, requiredText, textOf } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { parseSerials } from '../serials/serial-fields.ts';

/** No customer buys so much. With the lines that fit one request, the till would be busy for half a minute. */
const MOST_LINES = 1000;

/** The lines of a basket, as the till sends them to be priced, parked, sold or exchanged. */
export function parseLines(raw: Sent<readonly SaleLineRequest[]>): SaleLineRequest[] {
  if (!Array.isArray(raw) || raw.length === 0) {
    throw new HttpError(400, 'empty_basket', 'lines must be a non-empty array');
  }
  if (raw.length > MOST_LINES) throw badField(`lines has at most ${MOST_LINES} entries`);
  return raw.map((line) => parseLine(membersOf(line)));
}

// The fields are read in this order, and the first one that is refused ends the request.
function parseLine(line: Unread<SaleLineRequest>): SaleLineRequest {
  return {
    productId: requiredText(line.productId, 'productId'),
    quantity: requiredText(line.quantity, 'quantity'),
    unitPriceOverride: optionalText(line.unitPriceOverride) ?? null,
    overrideReason: optionalText(line.overrideReason) ?? null,
    cartonBreakdown: isSet(line.cartonBreakdown) ? cartonsOf(membersOf(line.cartonBreakdown)) : null,
    discount: parseDiscount(line.discount, 'discount'),
    ...(isSet(line.labelPrice) && { labelPrice: requiredText(line.labelPrice, 'labelPrice') }),
    ...(isSet(line.lotId) && { lotId: requiredText(line.lotId, 'lotId') }),
    ...(isPresent(line.serials) && { serials: parseSerials(line.serials) }),
    ...cafeLineFields(line),
  };
}

function cartonsOf(breakdown: JsonRecord): CartonBreakdown {
  return {
    cartons: requiredText(breakdown.cartons, 'cartons'),
    units: requiredText(breakdown.units, 'units'),
  };
}

export function parseBasketDiscount(value: Sent<Discount | null | undefined>): Discount | null {
  return parseDiscount(value, 'basketDiscount');
}

/** Whatever is not said to be an amount is a percentage. */
function parseDiscount(value: unknown, name: string): Discount | null {
  if (!isSet(value)) return null;
  const discount = membersOf(value);
  return {
    kind: discount.kind === 'amount' ? 'amount' : 'percent',
    value: requiredText(discount.value, `${name}.value`),
    reason: textOf(discount.reason),
  };
}

type CafeLineFields = Pick<SaleLineRequest, 'modifiers' | 'kitchenNote' | 'combo' | 'cafeLineId' | 'course'>;

/** What only a café's line has; the fields that it does not have are left out. */
export function cafeLineFields(line: JsonRecord): CafeLineFields {
  const { kitchenNote, cafeLineId, course } = line;
  const fields: CafeLineFields = {};
  if (isPresent(line.modifiers)) fields.modifiers = optionsOf(line.modifiers);
  if (isPresent(kitchenNote)) {
    if (typeof kitchenNote !== 'string') throw badField('kitchenNote must be text');
    fields.kitchenNote = kitchenNote;
  }
  if (isPresent(line.combo)) fields.combo = comboOf(membersOf(line.combo));
  if (isPresent(cafeLineId) && cafeLineId !== '') {
    if (typeof cafeLineId !== 'string') throw badField('cafeLineId must be text');
    fields.cafeLineId = cafeLineId;
  }
  if (isPresent(course)) {
    if (typeof course !== 'number') throw badField('course must be a number');
    fields.course = course;
  }
  return fields;
}

function optionsOf(value: unknown): ChosenOption[] {
  const chosen: unknown[] | null = Array.isArray(value) ? value : null;
  if (!chosen?.every((option) => isRecord(option) && isFilledText(option.optionId))) {
    throw badField('modifiers must be a list of { optionId }');
  }
  return (chosen as ChosenOption[]).map(({ optionId, quantity }) => ({
    optionId,
    ...(isPresent(quantity) && { quantity }),
  }));
}

function comboOf({ comboId, instanceId, slotId }: JsonRecord): ComboPlace {
  if (isFilledText(comboId) && isFilledText(instanceId) && isFilledText(slotId)) {
    return { comboId, instanceId, slotId };
  }
  throw badField('combo must be { comboId, instanceId, slotId }');
}
