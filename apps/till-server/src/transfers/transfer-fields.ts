/*
 * Declares how the bodies of the transfer routes are read, as tables from field name to reader.
 * The small readers at the top settle what counts as missing, and the tables combine them with
 * shared readers for lines and serials.
 */
import type { Sent } from '../http/declared-fields.ts';
import { filledOrNull, onUnlessFalse, optional, textAsSent } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { linesOf } from '../purchasing/line-fields.ts';
import { parseSerials } from '../serials/serial-fields.ts';

// Here a text of blanks is none, and so is whatever is no text. Only a quantity may come as a number.

function filled(value: Sent<string>, name: string): string {
  const text = filledOrNull(value);
  if (text === null) throw new HttpError(400, 'missing_field', `${name} is required`);
  return text;
}

/**
 * The number 10 becomes "10", and 0 becomes "0" and is not missing. Ranges are not checked here.
 */
function quantity(value: Sent<string | number>, name: string): string {
  return typeof value === 'number' ? String(value) : filled(value, name);
}

function quantityOrNull(value: Sent<string | number | null | undefined>): string | null {
  return typeof value === 'number' ? String(value) : filledOrNull(value);
}

/**
 * Shared by drafts and requests. Only a draft adds lots and serials.
 */
const GOODS = { productId: filled, quantity };

export const DRAFT = {
  toOutletId: filled,
  toRegisterId: filledOrNull,
  note: filledOrNull,
  lines: linesOf({ ...GOODS, lotId: filledOrNull, serials: optional(parseSerials) }),
};

/**
 * The sender chooses `transferId`, so a draft sent again after a lost answer carries the same one.
 */
export const NEW_DRAFT = { ...DRAFT, transferId: filled, requestId: filledOrNull };

/**
 * A receipt that leaves out `final` is a final one. Partial deliveries have to send false.
 */
export const RECEIPT = {
  lines: linesOf({
    lineId: filled,
    quantityReceived: quantity,
    quantityDamaged: quantityOrNull,
    lotNumber: filledOrNull,
    expiryDate: filledOrNull,
    serials: optional(parseSerials),
    damagedSerials: optional(parseSerials),
  }),
  receiptId: filledOrNull,
  final: onUnlessFalse,
  reason: filledOrNull,
  note: filledOrNull,
};

export const REQUEST = {
  requestId: filled,
  sourceOutletId: filled,
  lines: linesOf(GOODS),
  note: filledOrNull,
};

/** The engine refuses an empty one. */
export const REASON = { reason: (value: Sent<string>) => textAsSent(value) ?? '' };
