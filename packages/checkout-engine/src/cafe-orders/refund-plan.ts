/*
 * Turns a refund asked for on a paid café order into a checked plan: the order, the one sale the
 * money comes back from, the lines that come back and the return request made of them. planRefund
 * checks the request and the order, settles on a sale, reads what can still come back of each of
 * its lines, and matches the wanted lines against that. Planned lines carry the café line id
 * beside the sale line id, because the cashier's word on what was made is keyed by the former
 * while the return request speaks only of the latter.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { isRecord } from '@kavru/domain/json-values';
import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { NO_QUANTITY, quantityOf } from '../amounts.ts';
import type { Device } from '../devices/identity.ts';
import { businessDateNow } from '../locale/settings.ts';
import {
  CafeLineIdUnknownError,
  CafeOrderNotPaidError,
  CafeOrderSaleUnknownError,
  CafeRefundSaleRequiredError,
} from '../order-book/order-errors.ts';
import { type CafeOrder, loadOrder } from '../order-book/order-records.ts';
import { assertAtRevision, assertHeldHere, requireReason } from '../order-book/order-rules.ts';
import { orderSaleIds } from '../order-book/order-sales.ts';
import {
  getSaleRowForReturn,
  type ReturnedSaleRow,
  type ReturnLineRequest,
  type ReturnRequest,
  validateReturnReason,
} from '../returns/return-request.ts';
import { type LineAllowance, saleLineAllowances } from '../returns/returned-lines.ts';
import { returnableSerials } from '../serials/returns.ts';
import type { Db } from '../store/db.ts';
import type { OrderRequest } from './order-request.ts';
import { assertDistinctLineIds } from './revision-lines.ts';

// A refund names lines of an order; a return takes back lines of one sale. This turns the one into the other.

export interface RefundLine {
  cafeLineId: string;
  /**
   * Parsed by refundQuantity, so 2 and '2' mean the same, and zero or less is refused.
   */
  quantity: string | number;
  /** The units that come back, when the line sold serial numbers. Not needed when all that are still out do. */
  serials?: string[] | null | undefined;
}

export interface RefundOrder extends OrderRequest {
  orderId: string;
  /**
   * 'all' means all that is left of one sale, not of the whole order: when two sales still have
   * something left, a saleId is needed too.
   */
  lines: 'all' | readonly RefundLine[];
  reason: string;
  reasonCode?: ReturnReasonCode | null | undefined;
  /** What is owed on a carnet is taken off there first, whatever is said here. */
  refundMethod?: 'cash' | null | undefined;
  baseRevision: number;
  /** By `cafeLineId`: whether the kitchen made the line, where the cashier knows better than its tickets. */
  preparedOverride?: Readonly<Record<string, boolean>> | null | undefined;
  /** Which of the order's sales, when the lines do not tell. */
  saleId?: string | null | undefined;
  approvalId?: string | null | undefined;
}

/** What comes back of one sale line. */
export interface RefundedLine extends ReturnLineRequest {
  /**
   * Null is carried over from the sale line. Such a line can come back through 'all' but cannot be
   * named, since a named line needs a string id.
   */
  cafeLineId: string | null;
}

export interface RefundPlan {
  order: CafeOrder;
  sale: ReturnedSaleRow;
  lines: RefundedLine[];
  request: ReturnRequest;
}

export function planRefund(db: Db, p: RefundOrder, device: Device): RefundPlan {
  const { tenantId, orderId } = p;
  assertPreparedOverride(p.preparedOverride);
  const reason = requireReason(p.reason);
  if (p.refundMethod != null && p.refundMethod !== 'cash') {
    throw new RangeError(
      "a café refund follows the return rules: the carnet part first, the rest in cash (refundMethod 'cash')",
    );
  }
  validateReturnReason(p);
  const order = loadOrder(db, tenantId, orderId);
  assertHeldHere(db, tenantId, order);
  // A saleId is required besides the status, because a refund is always planned against a recorded
  // sale.
  if (order.status !== 'paid' || order.saleId === null)
    throw new CafeOrderNotPaidError(orderId, order.status);
  assertAtRevision(order, p.baseRevision);

  // Must come before saleToRefund, which maps over the lines and reads their ids as soon as the
  // order has more than one sale.
  if (p.lines !== 'all') assertRefundLines(p.lines);
  const saleId = saleToRefund(db, p);
  const sale = getSaleRowForReturn(db, saleId, tenantId);
  const sold = saleLineAllowances(db, saleId);
  const lines = p.lines === 'all' ? allThatIsLeft(db, sold) : listedLines(db, sold, p.lines);
  return { order, sale, lines, request: returnRequestOf(db, p, { device, saleId, reason, lines }) };
}

/**
 * Checks at run time what the type promises: {} and null pass, while { a: 'yes' } is refused,
 * because returnRequestOf compares strictly with true and false and would silently drop any other
 * value.
 */
function assertPreparedOverride(override: unknown): void {
  if (override == null) return;
  if (!isRecord(override) || Object.values(override).some((made) => typeof made !== 'boolean')) {
    throw new RangeError('preparedOverride maps a cafeLineId to true (made) or false (not made)');
  }
}

function assertRefundLines(lines: readonly RefundLine[]): void {
  if (!Array.isArray(lines) || lines.length === 0)
    throw new RangeError("a refund needs at least one line (or 'all')");
  // The optional chaining makes a null entry fail with this message instead of a TypeError. The
  // quantity is not looked at until refundQuantity parses it.
  if (lines.some((line) => typeof line?.cafeLineId !== 'string')) {
    throw new RangeError('each refund line needs a cafeLineId and a quantity');
  }
}

export function hasSomethingLeft({ remaining }: LineAllowance): boolean {
  return quantityOf(remaining).cmp(NO_QUANTITY) > 0;
}

/**
 * Settles on the one sale to refund: the named one if it belongs to the order, else the order's
 * single sale, else the one sale that the lines point to.
 */
function saleToRefund(db: Db, { tenantId, orderId, saleId, lines }: RefundOrder): string {
  const saleIds = orderSaleIds(db, tenantId, orderId);
  if (saleId != null) {
    if (!saleIds.includes(saleId)) throw new CafeOrderSaleUnknownError(orderId, saleId);
    return saleId;
  }
  // The lines are not compared with the sale here; an id that it does not carry is caught later by
  // listedLines.
  if (saleIds.length === 1) return saleIds[0]!;

  // Reached with several sales, or with none: then 'all' ends in CafeRefundSaleRequiredError and a
  // named line in CafeLineIdUnknownError.
  const sales = saleIds.map((id) => ({ id, sold: saleLineAllowances(db, id) }));
  const saleOf = ({ cafeLineId }: RefundLine) => {
    const sale = sales.find(({ sold }) => sold.some((line) => line.cafeLineId === cafeLineId));
    if (!sale) throw new CafeLineIdUnknownError(cafeLineId);
    return sale;
  };
  // The Set compares by identity, which works because saleOf hands out the objects held in sales.
  // Two lines of sale A leave one entry and A is taken; one line of A and one of B leave two, and
  // the caller has to choose.
  const [only, another] = new Set(
    lines === 'all' ? sales.filter(({ sold }) => sold.some(hasSomethingLeft)) : lines.map(saleOf),
  );
  if (!only || another) throw new CafeRefundSaleRequiredError(orderId);
  return only.id;
}

/**
 * Takes each line at its full remaining quantity, which makes refundedLine look up the serial
 * numbers itself. Throws rather than plan a refund without lines.
 */
function allThatIsLeft(db: Db, sold: readonly LineAllowance[]): RefundedLine[] {
  const left = sold.filter(hasSomethingLeft);
  if (left.length === 0) throw new RangeError('nothing is left to refund on this order');
  return left.map((line) => refundedLine(db, line, quantityOf(line.remaining)));
}

function listedLines(db: Db, sold: readonly LineAllowance[], lines: readonly RefundLine[]): RefundedLine[] {
  assertDistinctLineIds(lines);
  return lines.map(({ cafeLineId, quantity, serials }) => {
    // Exactly one sale line must carry the id. Two matches are refused like none, as nothing tells
    // which of them to take back.
    const [line, another] = sold.filter((candidate) => candidate.cafeLineId === cafeLineId);
    if (!line || another) throw new CafeLineIdUnknownError(cafeLineId);
    return refundedLine(db, line, refundQuantity(quantity), serials);
  });
}

function refundedLine(db: Db, sold: LineAllowance, quantity: Fixed, named?: string[] | null): RefundedLine {
  const { lineId, cafeLineId, remaining } = sold;
  const allBack = quantity.eq(quantityOf(remaining));
  // Serials are looked up only when the whole remainder comes back and none were named; an empty
  // list counts as none. With 3 remaining and 2 asked for, the named serials pass through as
  // given, and without any the line has no serials key.
  const serials = allBack && !named?.length ? returnableSerials(db, lineId) : named;
  return {
    cafeLineId,
    originalLineId: lineId,
    quantity: quantity.toString(),
    ...(serials?.length ? { serials } : {}),
  };
}

function refundQuantity(given: string | number): Fixed {
  let quantity: Fixed;
  try {
    quantity = Fixed.fromString(String(given), QUANTITY_SCALE);
  } catch (cause) {
    // The parser's own error is kept as the cause, while callers see the same RangeError type as
    // for other bad input.
    throw new RangeError(`refund quantity ${JSON.stringify(given)} is not a number`, { cause });
  }
  if (quantity.cmp(NO_QUANTITY) <= 0) throw new RangeError('a refund quantity must be greater than zero');
  return quantity;
}

/** Undefined where the cashier said nothing. */
export function saidToBeMade(
  { preparedOverride: said }: RefundOrder,
  cafeLineId: string | null,
): boolean | undefined {
  // Object.hasOwn keeps an id such as 'constructor' from finding something inherited by the
  // object.
  return said && cafeLineId !== null && Object.hasOwn(said, cafeLineId) ? said[cafeLineId] : undefined;
}

export function returnRequestOf(
  db: Db,
  p: RefundOrder,
  {
    device,
    saleId,
    reason,
    lines,
  }: { device: Device; saleId: string; reason: string; lines: readonly RefundedLine[] },
): ReturnRequest {
  const { tenantId, legalEntityId, outletId, registerId, deviceId, deviceEpoch } = device;
  // The strict comparison leaves lines that nobody spoke about out of both lists. With lines A, B
  // and C and the override { A: true, B: false }, A is listed as prepared, B as not prepared, and
  // C in neither.
  const idsOf = (made: boolean): string[] =>
    lines.filter((line) => saidToBeMade(p, line.cafeLineId) === made).map((line) => line.originalLineId);
  const [notPreparedLineIds, preparedLineIds] = [idsOf(false), idsOf(true)];
  // Optional keys are left out rather than set to null. An empty businessDate counts as missing
  // and falls back to the current business date.
  return {
    returnId: cafeRefundReturnId(tenantId, p.requestId),
    originalSaleId: saleId,
    scope: { tenantId, legalEntityId, outletId, registerId },
    deviceId,
    deviceEpoch,
    sessionId: p.sessionId,
    businessDate: p.businessDate || businessDateNow(db, tenantId, p.at),
    reason,
    ...(p.reasonCode && { reasonCode: p.reasonCode }),
    ...(p.approvalId && { approvalId: p.approvalId }),
    lines: lines.map(({ cafeLineId: _cafeLineId, ...line }) => line),
    ...(notPreparedLineIds.length > 0 && { notPreparedLineIds }),
    ...(preparedLineIds.length > 0 && { preparedLineIds }),
  };
}

/** Derived from the request, so that a manager's approval and the refund that follows it name the same return. */
function cafeRefundReturnId(tenantId: string, requestId: string): string {
  const h = sha256Hex(`cafe-refund:${tenantId}:${requestId}`);
  // Keeps two bits of the hash digit and sets the top one, as the UUID layout wants: 'f' gives 3 |
  // 8 = 11, so 'b', and '4' gives 0 | 8, so '8'.
  const variant = ((Number.parseInt(h[16]!, 16) & 3) | 8).toString(16);
  // Cuts 32 hash digits into the 8-4-4-4-12 groups of a UUID. The fixed 5 stands in for digit 12
  // and the variant for digit 16, so both are skipped in the slices.
  return `${h.slice(0, 8)}-${h.slice(8, 12)}-5${h.slice(13, 16)}-${variant}${h.slice(17, 20)}-${h.slice(20, 32)}`;
}
