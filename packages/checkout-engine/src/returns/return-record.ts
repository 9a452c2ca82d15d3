/*
 * Reads posted returns back from the store and shapes them as nested objects. One SELECT serves
 * both the lookup by id and the list of a sale; its flat row goes through hydrateReturn, which
 * adds the lines, their serials, and what went back in points or by mobile money. Only
 * repeatReturn also searches the drawer and the customer ledger for the cash and credit parts.
 * Those lookups depend on the return and its payments carrying the same instant. Nothing is
 * written here.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import type { MobileMoneyProvider, ReturnReasonCode } from '@kavru/domain/payment-methods';
import type { DeviceScope } from '../devices/identity.ts';
import type { PointsChange } from '../loyalty/points-ledger.ts';
import { returnLineSerials } from '../serials/returns.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import type { MobileMoneyRefund } from './return-request.ts';

export interface ReturnLine {
  returnLineId: string;
  originalLineId: string;
  productId: string;
  /** With three decimals. */
  quantity: string;
  unitPrice: string;
  lineSubtotal: string;
  taxAmount: string;
  lineTotal: string;
  /** Only when serial numbers came back. */
  serials?: string[];
}

/** A posted return. Optional fields are left out of returns that they do not concern. */
export interface Return {
  returnId: string;
  originalSaleId: string;
  /** Read back from the store, it has no legal entity. */
  scope: DeviceScope;
  deviceId: string;
  deviceEpoch: string;
  staffId: string;
  businessDate: string;
  postedAt: string;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  lines: ReturnLine[];
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  /** From the drawer. This and the next are in the answer to who posts the return, not in a list of returns. */
  refundCash?: string;
  /** Off the customer's carnet. */
  refundToCredit?: string;
  /** Only on a sale that was paid partly with points. */
  refundToPoints?: string;
  /**
   * Can be missing although refundToPoints is set: it also needs a loyalty tender of the sale that
   * names a customer.
   */
  loyaltyRefund?: PointsChange;
  /** Points that the sale had earned. Only in the answer to who posts the return. */
  loyaltyReversal?: PointsChange;
  /**
   * Comes together with mobileMoneyRefund or not at all.
   */
  refundToMobileMoney?: string;
  mobileMoneyRefund?: MobileMoneyRefund;
  creditNoteNumber: string | null;
  /** The cashier, when a manager approved. */
  requestedByStaffId: string | null;
  currency: string | null;
  utcOffsetMinutes: number | null;
}

/**
 * The flat result of the RETURN query. Its keys have to equal the column aliases there, because
 * the type given to db.get is not checked against the SQL: a renamed alias would compile and then
 * read as undefined.
 */
interface ReturnRow {
  returnId: string;
  originalSaleId: string;
  tenantId: string;
  outletId: string;
  registerId: string;
  deviceId: string;
  deviceEpoch: string;
  staffId: string;
  businessDate: string;
  postedAt: string;
  reason: string;
  reasonCode: ReturnReasonCode | null;
  refundSubtotal: string;
  refundTaxTotal: string;
  refundTotal: string;
  refundToPoints: string | null;
  pointsRefunded: number | null;
  refundToMobileMoney: string | null;
  mobileMoneyProvider: MobileMoneyProvider | null;
  mobileMoneyReference: string | null;
  creditNoteNumber: string | null;
  requestedByStaffId: string | null;
  currency: string | null;
  utcOffsetMinutes: number | null;
}

/**
 * The left join keeps a return without a reason row, whose reasonCode is then null; an inner join
 * would make such a return look as if it did not exist.
 */
const RETURN = `SELECT r.return_id AS returnId, r.original_sale_id AS originalSaleId, r.tenant_id AS tenantId,
    r.outlet_id AS outletId, r.register_id AS registerId, r.device_id AS deviceId, r.device_epoch AS deviceEpoch,
    r.staff_id AS staffId, r.business_date AS businessDate, r.posted_at AS postedAt, r.reason,
    c.reason_code AS reasonCode, r.refund_subtotal AS refundSubtotal, r.refund_tax_total AS refundTaxTotal,
    r.refund_total AS refundTotal, r.refund_to_points AS refundToPoints, r.points_refunded AS pointsRefunded,
    r.refund_to_mobile_money AS refundToMobileMoney, r.mobile_money_refund_provider AS mobileMoneyProvider,
    r.mobile_money_refund_reference AS mobileMoneyReference, r.credit_note_number AS creditNoteNumber,
    r.requested_by_staff_id AS requestedByStaffId, r.currency, r.utc_offset_minutes AS utcOffsetMinutes
  FROM "return" r LEFT JOIN return_reason c ON c.return_id = r.return_id`;
const RETURN_BY_ID = `${RETURN} WHERE r.return_id = ? AND r.tenant_id = ?`;
/**
 * The rowid settles the order of returns posted at the same instant: the one inserted last comes
 * first.
 */
const RETURNS_OF_SALE = `${RETURN} WHERE r.original_sale_id = ? AND r.tenant_id = ?
  ORDER BY r.posted_at DESC, r.rowid DESC`;

/**
 * Null stands for an unknown id and for another tenant's return alike. The result has no
 * refundCash or refundToCredit; use repeatReturn where the till needs them.
 */
export function getReturnByReturnId(db: Db, tenantId: string, returnId: string): Return | null {
  const row = db.get<ReturnRow>(RETURN_BY_ID, returnId, tenantId);
  return row ? hydrateReturn(db, row) : null;
}

/** The returns of a sale, newest first. */
export function listReturnsForSale(db: Db, tenantId: string, saleId: string): Return[] {
  return db.all<ReturnRow>(RETURNS_OF_SALE, saleId, tenantId).map((row) => hydrateReturn(db, row));
}

/** For a till that lost the answer: it still has to know how much to hand out of the drawer. */
export function repeatReturn(db: Db, tenantId: string, returnId: string): Return | null {
  const row = db.get<ReturnRow>(RETURN_BY_ID, returnId, tenantId);
  return row ? hydrateReturn(db, row, moneyPaidBack(db, row)) : null;
}

/**
 * Kept apart from the rest of the return because both amounts need extra queries, which the plain
 * lookups skip.
 */
type MoneyPaidBack = Pick<Return, 'refundCash' | 'refundToCredit'>;

/**
 * A cash movement has no return id to search by, so tenant, instant and sale pick it out. This
 * works because payRefundInTx hands one `at` to the cash movement and to the ledger entry;
 * posted_at must hold that same text.
 */
const CASH_PAID_BACK = `SELECT amount FROM cash_movement
  WHERE tenant_id = ? AND occurred_at = ? AND sale_id = ? AND kind = 'cash_refund'`;
const CREDIT_PAID_BACK = `SELECT amount FROM customer_ledger_entry
  WHERE tenant_id = ? AND occurred_at = ? AND sale_id = ? AND kind = 'adjustment_decrease'`;

/** The return's own row does not say it; the drawer and the customer's account do, under the return's instant. */
function moneyPaidBack(db: Db, { tenantId, postedAt, originalSaleId }: ReturnRow): MoneyPaidBack {
  const scale = moneyScaleIn(db, tenantId);
  const amountOf = (sql: string): string => {
    const row = db.get<{ amount: string }>(sql, tenantId, postedAt, originalSaleId);
    // No row means that nothing went that way, since handOutCash and lowerDebt write none for a
    // zero amount. A refund of 5000 on a sale with 2000 still owed, without points or mobile
    // money, finds 2000 in the ledger and 3000 in the drawer; had 5000 been owed, no cash row
    // would exist and refundCash would be zero.
    return (row ? storedAmount(row.amount, scale) : Fixed.zero(scale)).toString();
  };
  return { refundCash: amountOf(CASH_PAID_BACK), refundToCredit: amountOf(CREDIT_PAID_BACK) };
}

/**
 * Without `paidBack` the spread adds no keys, so the two amounts are absent rather than zero, and
 * a caller cannot mistake "not looked up" for "nothing paid".
 */
function hydrateReturn(db: Db, row: ReturnRow, paidBack: MoneyPaidBack = {}): Return {
  const { returnId, originalSaleId, tenantId, outletId, registerId } = row;
  return {
    returnId,
    originalSaleId,
    scope: { tenantId, legalEntityId: '', outletId, registerId },
    deviceId: row.deviceId,
    deviceEpoch: row.deviceEpoch,
    staffId: row.staffId,
    businessDate: row.businessDate,
    postedAt: row.postedAt,
    reason: row.reason,
    reasonCode: row.reasonCode,
    lines: linesOf(db, returnId),
    refundSubtotal: row.refundSubtotal,
    refundTaxTotal: row.refundTaxTotal,
    refundTotal: row.refundTotal,
    ...paidBack,
    ...pointsPaidBack(db, row),
    ...mobileMoneyPaidBack(row),
    creditNoteNumber: row.creditNoteNumber,
    requestedByStaffId: row.requestedByStaffId,
    currency: row.currency,
    utcOffsetMinutes: row.utcOffsetMinutes,
  };
}

/**
 * The customer is the one on the loyalty tender, not the one on the sale row.
 */
const POINTS_CUSTOMER = `SELECT customer_id AS customerId FROM tender
  WHERE sale_id = ? AND method = 'loyalty' AND customer_id IS NOT NULL`;

function pointsPaidBack(db: Db, row: ReturnRow): Pick<Return, 'refundToPoints' | 'loyaltyRefund'> {
  const { refundToPoints, pointsRefunded, originalSaleId } = row;
  // Null means that no points went back, so both keys stay out of the return.
  if (refundToPoints === null) return {};
  const tender = db.get<{ customerId: string }>(POINTS_CUSTOMER, originalSaleId);
  return {
    refundToPoints,
    ...(tender && { loyaltyRefund: { customerId: tender.customerId, points: pointsRefunded ?? 0 } }),
  };
}

function mobileMoneyPaidBack(row: ReturnRow): Pick<Return, 'refundToMobileMoney' | 'mobileMoneyRefund'> {
  const { refundToMobileMoney, mobileMoneyProvider: provider, mobileMoneyReference: reference } = row;
  if (refundToMobileMoney === null) return {};
  // The assertions hold because sendMobileMoney sets amount, provider and reference in one UPDATE.
  // Any other code that fills the amount must fill the other two as well, or nulls get out under a
  // non-null type.
  return { refundToMobileMoney, mobileMoneyRefund: { provider: provider!, reference: reference! } };
}

/**
 * Lines come in the order they were inserted. There is no tenant filter, so the return id must
 * come from a row already read for the right tenant, as in hydrateReturn.
 */
const RETURN_LINES = `SELECT return_line_id AS returnLineId, original_line_id AS originalLineId,
    product_id AS productId, quantity, unit_price AS unitPrice, line_subtotal AS lineSubtotal,
    tax_amount AS taxAmount, line_total AS lineTotal
  FROM return_line WHERE return_id = ? ORDER BY rowid`;

function linesOf(db: Db, returnId: string): ReturnLine[] {
  return db.all<ReturnLine>(RETURN_LINES, returnId).map((line) => {
    // One query for each line. A line without serial numbers gets no `serials` key instead of an
    // empty list.
    const serials = returnLineSerials(db, line.returnLineId);
    return serials.length > 0 ? { ...line, serials } : line;
  });
}
