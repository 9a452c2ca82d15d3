import { Fixed } from '@kavru/decimal/fixed';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { utcOffsetMinutes } from '@kavru/domain/time/local-time';
import { sumOf } from '../amounts.ts';
import type { ReturnAuthority } from '../approvals/approvals.ts';
import type { EngineContext } from '../context-types.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import { type ReturnedDish, writeReturnWaste } from '../recipes/losses/return-waste.ts';
import { getSaleLineRecipe, restoreRecipeForReturnLine } from '../recipes/sale-recipes.ts';
import { nextDocumentNumber } from '../sales/document-numbers.ts';
import { enqueueSerialEvents, type SentSerialEvent } from '../serials/events.ts';
import { returnIn } from '../serials/returns.ts';
import { restoreStockForReturnLine } from '../stock/lot-allocation.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { payRefundInTx, type RefundSplit } from './refund-split.ts';
import type { Return, ReturnLine } from './return-record.ts';
import { type ReturnedSaleRow, type ReturnRequest, refundMobileMoneyOf } from './return-request.ts';
import { planReturnedLines, type ReturnedLine } from './returned-lines.ts';

/** What the refund of a café order knows about its dishes, by the id of their sale line. */
export interface CafeRefund {
  orderId: string;
  dishes: ReadonlyMap<string, { cafeLineId: string | null; prepared: Fixed }>;
}

export interface ReturnPosting {
  request: ReturnRequest;
  /** Who the return is posted as. */
  staffId: string;
  sale: ReturnedSaleRow;
  /** Absent where nobody's approval was needed or asked. */
  authority?: Pick<ReturnAuthority, 'requestedBy' | 'approvalId'>;
  /** Only in an exchange. */
  link?: { exchangeId: string };
  cafeRefund?: CafeRefund;
  /** The cloud's consent to take back another till's sale. */
  reservationId?: string;
  /** Only to learn the amounts: the caller takes everything back, and units need not be named yet. */
  preview?: boolean;
  /** In milliseconds, when the return is part of something larger; else it is now. */
  at?: number;
}

/** A return while its rows are written. */
interface NewReturn extends ReturnPosting {
  postedAt: string;
  creditNoteNumber: string;
}

/**
 * Writes a return with everything that belongs to it. The sale stays as it is. Only inside the caller's transaction,
 * where any refusal takes it all back, the credit note's number included.
 */
export function postReturnInTx(ctx: EngineContext, posting: ReturnPosting): Return {
  const { db } = ctx;
  const { request, sale, staffId, preview = false, at = Date.now() } = posting;
  const { tenantId, registerId } = request.scope;
  const scale = moneyScaleIn(db, tenantId);
  const mobileMoney = refundMobileMoneyOf(request);
  const returned = planReturnedLines(db, request, { scale, preview });
  const sum = (amountOf: (line: ReturnedLine) => Fixed): Fixed => sumOf(returned.map(amountOf), scale);
  const total = sum((line) => line.total);
  const amounts: ReturnAmounts = {
    refundSubtotal: sum((line) => line.subtotal).toString(),
    refundTaxTotal: sum((line) => line.tax).toString(),
    refundTotal: total.toString(),
    currency: sale.currency ?? DEFAULT_CURRENCY,
    utcOffsetMinutes: utcOffsetMinutes(getLocaleSettings(db, tenantId).timeZone, at),
  };

  const postedAt = new Date(at).toISOString();
  const creditNoteNumber = nextDocumentNumber(db, registerId, 'credit_note');
  const newReturn: NewReturn = { ...posting, postedAt, creditNoteNumber };
  insertReturn(db, newReturn, amounts);
  const { lines, serialEvents } = takeBackGoods(ctx, newReturn, returned);
  const toPay = { request, sale, creditNoteNumber, total, mobileMoney, staffId, at: postedAt };
  const refund = payRefundInTx(ctx, toPay);
  const record = recordOf(newReturn, lines, amounts, refund);
  auditReturn(ctx, newReturn, record, refund);
  announceReturn(ctx, newReturn, record, serialEvents);
  return record;
}

type ReturnAmounts = Pick<
  Return,
  'refundSubtotal' | 'refundTaxTotal' | 'refundTotal' | 'currency' | 'utcOffsetMinutes'
>;

function recordOf(
  { request, staffId, postedAt, creditNoteNumber, authority }: NewReturn,
  lines: ReturnLine[],
  { currency, utcOffsetMinutes, ...totals }: ReturnAmounts,
  { toCredit, points, mobileMoney, cash, reversal }: RefundSplit,
): Return {
  return {
    returnId: request.returnId,
    originalSaleId: request.originalSaleId,
    scope: request.scope,
    deviceId: request.deviceId,
    deviceEpoch: request.deviceEpoch,
    staffId,
    businessDate: request.businessDate,
    postedAt,
    reason: request.reason,
    reasonCode: request.reasonCode || null,
    lines,
    ...totals,
    refundCash: cash.toString(),
    refundToCredit: toCredit.toString(),
    ...(points && {
      refundToPoints: points.amount.toString(),
      loyaltyRefund: { customerId: points.customerId, points: points.points },
    }),
    ...(reversal && { loyaltyReversal: reversal }),
    ...(mobileMoney && {
      refundToMobileMoney: mobileMoney.amount.toString(),
      mobileMoneyRefund: mobileMoney.sentTo,
    }),
    creditNoteNumber,
    requestedByStaffId: authority?.requestedBy ?? null,
    currency,
    utcOffsetMinutes,
  };
}

const INSERT_REASON = 'INSERT INTO return_reason (return_id, tenant_id, reason_code) VALUES (?, ?, ?)';

function insertReturn(
  db: Db,
  { request, staffId, postedAt, creditNoteNumber, authority, reservationId }: NewReturn,
  amounts: ReturnAmounts,
): void {
  const { returnId, reasonCode, scope } = request;
  const { tenantId, outletId, registerId } = scope;
  insertRecord(db, '"return"', {
    returnId,
    originalSaleId: request.originalSaleId,
    tenantId,
    outletId,
    registerId,
    deviceId: request.deviceId,
    deviceEpoch: request.deviceEpoch,
    staffId,
    businessDate: request.businessDate,
    postedAt,
    reason: request.reason,
    creditNoteNumber,
    requestedByStaffId: authority?.requestedBy ?? null,
    crossTillReservationId: reservationId ?? null,
    ...amounts,
  });
  if (reasonCode) db.run(INSERT_REASON, returnId, tenantId, reasonCode);
}

// Goods

/** Writes the lines and puts their goods, units or ingredients back. */
function takeBackGoods(
  ctx: EngineContext,
  newReturn: NewReturn,
  returned: readonly ReturnedLine[],
): { lines: ReturnLine[]; serialEvents: SentSerialEvent[] } {
  const { db } = ctx;
  const { request, staffId, postedAt: at, cafeRefund } = newReturn;
  const serialEvents: SentSerialEvent[] = [];
  const dishes: ReturnedDish[] = [];
  const lines = returned.map((line) => {
    const row = {
      returnLineId: newJournalId(),
      originalLineId: line.originalLineId,
      productId: line.productId,
      quantity: line.quantity.toString(),
      unitPrice: line.unitPrice,
      lineSubtotal: line.subtotal.toString(),
      taxAmount: line.tax.toString(),
      lineTotal: line.total.toString(),
    };
    insertRecord(db, 'return_line', { ...row, returnId: request.returnId });
    if (line.serials) serialEvents.push(...takeBackUnits(db, newReturn, line, row.returnLineId));
    const dish = restoreStock(db, newReturn, line, row.returnLineId);
    if (dish) dishes.push(dish);
    return line.serials?.length ? { ...row, serials: line.serials } : row;
  });
  if (dishes.length > 0) {
    const { tenantId, outletId } = request.scope;
    const { deviceId, returnId, businessDate } = request;
    const orderId = cafeRefund?.orderId ?? null;
    writeReturnWaste(ctx, {
      tenantId,
      outletId,
      deviceId,
      staffId,
      returnId,
      orderId,
      businessDate,
      at,
      dishes,
    });
  }
  return { lines, serialEvents };
}

function takeBackUnits(
  db: Db,
  { request, sale, staffId, postedAt: at, creditNoteNumber }: NewReturn,
  { originalLineId, productId, serials }: ReturnedLine,
  returnLineId: string,
): SentSerialEvent[] {
  const { tenantId, outletId } = request.scope;
  return returnIn(db, {
    kind: 'returned',
    tenantId,
    outletId,
    productId,
    serials: serials ?? [],
    staffId,
    at,
    businessDate: request.businessDate,
    documentId: request.returnId,
    documentNumber: creditNoteNumber,
    saleId: sale.sale_id,
    returnId: request.returnId,
    originalLineId,
    returnLineId,
  });
}

/** Gives what the kitchen made for nothing; null for goods that go back on the shelf. */
function restoreStock(
  db: Db,
  { request, sale, postedAt: at, cafeRefund }: NewReturn,
  { originalLineId, productId, quantity }: ReturnedLine,
  returnLineId: string,
): ReturnedDish | null {
  const { tenantId, outletId } = request.scope;
  const saleId = sale.sale_id;
  const back = { tenantId, outletId, saleId, originalLineId, returnLineId, quantity, at };
  const recipeLine = getSaleLineRecipe(db, originalLineId);
  if (recipeLine?.saleId !== saleId) {
    restoreStockForReturnLine(db, { ...back, productId });
    return null;
  }
  const restored = restoreRecipeForReturnLine(db, { ...back, recipeLine });
  const nothing = Fixed.zero(QUANTITY_SCALE);
  const neverMade = cafeRefund !== undefined || request.notPreparedLineIds?.includes(originalLineId);
  const dish = cafeRefund?.dishes.get(originalLineId);
  return {
    productId,
    originalLineId,
    cafeLineId: dish?.cafeLineId ?? null,
    returned: quantity,
    prepared: dish?.prepared ?? (neverMade ? nothing : quantity),
    restored,
  };
}

// Records

function auditReturn(ctx: EngineContext, newReturn: NewReturn, record: Return, refund: RefundSplit): void {
  const { request, staffId, postedAt: occurredAt, authority } = newReturn;
  const { points } = refund;
  const { originalSaleId } = request;
  const requestedBy = authority?.requestedBy ? { requestedBy: authority.requestedBy } : {};
  const onReturn = {
    tenantId: request.scope.tenantId,
    deviceId: request.deviceId,
    staffId,
    subjectType: 'return',
    subjectId: request.returnId,
    occurredAt,
  };
  if (points && (points.points > 0 || !points.amount.isZero())) {
    const { customerId, amount } = points;
    const detail = { originalSaleId, customerId, points: points.points, amount: amount.toString() };
    ctx.audit({ ...onReturn, action: 'loyalty.refunded', detail: { ...detail, ...requestedBy } });
  }
  ctx.audit({
    ...onReturn,
    action: 'sale.returned',
    detail: {
      originalSaleId,
      refundTotal: record.refundTotal,
      refundCash: record.refundCash,
      refundToCredit: record.refundToCredit,
      ...(points && { refundToPoints: record.refundToPoints, pointsRefunded: points.points }),
      ...(record.refundToMobileMoney && { refundToMobileMoney: record.refundToMobileMoney }),
      creditNoteNumber: record.creditNoteNumber,
      ...requestedBy,
      ...(authority?.approvalId && { approvalId: authority.approvalId }),
    },
  });
}

function announceReturn(
  ctx: EngineContext,
  { request, postedAt: occurredAt, link }: NewReturn,
  record: Return,
  events: readonly SentSerialEvent[],
): void {
  const message = {
    tenantId: request.scope.tenantId,
    deviceId: request.deviceId,
    aggregateId: request.returnId,
    occurredAt,
  };
  const payload = link ? { return: record, exchangeId: link.exchangeId } : { return: record };
  ctx.enqueue({ ...message, eventType: 'sale.returned', payload });
  enqueueSerialEvents(ctx.enqueue, { ...message, events });
}
