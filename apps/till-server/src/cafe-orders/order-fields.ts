/*
 * Reads the fields of café order requests into the types that the engine takes. A value of the
 * wrong shape is mostly refused with a 400 before the engine is called, while a missing reason is
 * left for the engine to refuse. The refund readers are gathered in one table, so that asking for
 * an approval and posting the refund can share them.
 */
import type { Discount } from '@kavru/checkout-engine/basket/requests';
import type { RefundLine } from '@kavru/checkout-engine/cafe-orders/refund-plan';
import type { OpeningRequest } from '@kavru/checkout-engine/tables/table-opening';
import { CAFE_ORDER_MODES } from '@kavru/domain/cafe/order-modes';
import { isFilledText, isRecord, membersOf } from '@kavru/domain/json-values';
import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import type { Sent } from '../http/declared-fields.ts';
import { badField, isPresent, oneOf, optionalText, textAsSent, textIfSet } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { revisionOf } from '../order-book/revision-field.ts';
import { parseBasketDiscount } from '../sales/basket-lines.ts';
import { parseSerials } from '../serials/serial-fields.ts';

/**
 * Blanks alone count as missing, but an accepted id is returned as sent, with any blanks around
 * it.
 */
export function requestIdOf(value: Sent<string>): string {
  if (typeof value === 'string' && value.trim() !== '') return value;
  throw new HttpError(400, 'missing_field', 'requestId is required');
}

export const orderModeOf = oneOf(...CAFE_ORDER_MODES);

/**
 * No table at all is fine and gives undefined. Covers that are absent become null, and only their
 * type is checked here, so 2.5 would pass on.
 */
export function tableOpeningOf(value: Sent<OpeningRequest | null | undefined>): OpeningRequest | undefined {
  if (!isPresent(value)) return undefined;
  const { tableId, covers = null } = membersOf(value);
  if (!isFilledText(tableId)) throw badField('restaurant must be { tableId, covers }');
  if (covers !== null && typeof covers !== 'number') throw badField('covers must be a number');
  return { tableId, covers };
}

/** Empty when there is none: the engine says that one is needed. */
export function reasonOf(value: Sent<string>): string {
  return textAsSent(value) ?? '';
}

/** A basket discount in a query, where it stands as JSON. */
export function queriedDiscountOf(value: Sent<string | undefined>): Discount | null {
  const text = optionalText(value);
  if (text === undefined) return null;
  try {
    return parseBasketDiscount(JSON.parse(text));
  } catch (error) {
    // Text such as "{" fails in JSON.parse and becomes a bad field. A refusal by the discount
    // parser is no SyntaxError and keeps its own message.
    throw error instanceof SyntaxError ? badField('basketDiscount must be a JSON discount') : error;
  }
}

// Refunds

/** A manager approves a refund before it is posted, and for that refund alone. So both are read by these readers. */
export const REFUND_FIELDS = {
  lines: refundLinesOf,
  refundMethod: refundMethodOf,
  preparedOverride: preparedOverrideOf,
  baseRevision: revisionOf,
  requestId: requestIdOf,
  reason: reasonOf,
  reasonCode: (value: Sent<ReturnReasonCode | null | undefined>) =>
    textIfSet(value) as ReturnReasonCode | undefined,
  // A value that was sent but gives no text stays distinct from one that was not sent, so it
  // cannot pass for a refund without a sale.
  saleId: (value: Sent<string | null | undefined>) =>
    isPresent(value) ? (optionalText(value) ?? '') : undefined,
};

/**
 * REFUND_FIELDS above uses this and the next two while the module loads. That works because
 * function declarations are hoisted; as const arrows they would not exist yet.
 */
function refundLinesOf(value: Sent<'all' | readonly RefundLine[]>): 'all' | RefundLine[] {
  if (value === 'all') return 'all';
  if (!Array.isArray(value) || value.length === 0) throw badField("lines must be 'all' or a non-empty list");
  return value.map(membersOf).map(({ cafeLineId, quantity, serials }) => {
    if (typeof cafeLineId !== 'string' || (typeof quantity !== 'string' && typeof quantity !== 'number')) {
      throw badField('refund lines are { cafeLineId, quantity }');
    }
    // A quantity of 1 and one of "1" both leave here as "1". Serials appear only when they were
    // sent.
    return {
      cafeLineId,
      quantity: String(quantity),
      ...(isPresent(serials) && { serials: parseSerials(serials) }),
    };
  });
}

/**
 * Absent means cash, but null is refused like any other method.
 */
function refundMethodOf(value: Sent<'cash' | undefined>): 'cash' {
  if (value === undefined || value === 'cash') return 'cash';
  throw badField('refundMethod must be cash');
}

function preparedOverrideOf(
  value: Sent<Record<string, boolean> | null | undefined>,
): Record<string, boolean> | undefined {
  if (!isPresent(value)) return undefined;
  // An empty object passes, since it holds no value that is not a boolean.
  if (isRecord(value) && Object.values(value).every((made) => typeof made === 'boolean')) {
    return value as Record<string, boolean>;
  }
  throw badField('preparedOverride maps a cafeLineId to true (made) or false (not made)');
}
