import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { atLeastZero, smallerOf, sumOfStored } from '../amounts.ts';
import type { EngineContext } from '../context-types.ts';
import { addLedgerEntryInTx } from '../customers/credit-ledger.ts';
import {
  type PointsChange,
  type PointsRefunded,
  refundLoyaltyTenderInTx,
  reverseLoyaltyInTx,
} from '../loyalty/points-ledger.ts';
import { insertCashMovement } from '../shifts/cash-movements.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import type { MobileMoneyRefund, ReturnedSaleRow, ReturnRequest } from './return-request.ts';

/** A return whose row and lines are written and whose refund is to be paid. */
export interface RefundToPay {
  request: ReturnRequest;
  sale: ReturnedSaleRow;
  creditNoteNumber: string;
  total: Fixed;
  /** Null when mobile money is not asked for. */
  mobileMoney: MobileMoneyRefund | null;
  staffId: string;
  at: string;
}

export interface RefundSplit {
  toCredit: Fixed;
  /** Null when the sale was not paid with points. */
  points: PointsRefunded | null;
  /** Null when nothing went back that way. */
  mobileMoney: { amount: Fixed; sentTo: MobileMoneyRefund } | null;
  cash: Fixed;
  /** Points that the sale had earned and that are taken back. */
  reversal: PointsChange | null;
}

/**
 * Pays a refund the way the sale was paid: first off the customer's debt, then in points, then by mobile money, the
 * rest in cash. What a terminal, a cheque or a transfer paid comes back in cash too.
 */
export function payRefundInTx(ctx: EngineContext, refund: RefundToPay): RefundSplit {
  const { db } = ctx;
  const { request, sale, total, staffId, at } = refund;
  const posted = { tenantId: request.scope.tenantId, sale, returnId: request.returnId, staffId, at };

  const toCredit = lowerDebt(db, refund);
  const points = refundLoyaltyTenderInTx(db, { ...posted, available: total.sub(toCredit) });
  const inMoney = total.sub(toCredit).sub(points?.amount ?? Fixed.zero(total.scale));
  const mobileMoney = sendMobileMoney(db, refund, inMoney);
  const cash = mobileMoney ? inMoney.sub(mobileMoney.amount) : inMoney;
  const reversal = reverseLoyaltyInTx(db, posted);
  handOutCash(db, refund, cash);
  return { toCredit, points, mobileMoney, cash, reversal };
}

const CREDITED_BEFORE = `SELECT amount FROM customer_ledger_entry
  WHERE tenant_id = ? AND customer_id = ? AND sale_id = ? AND kind = 'adjustment_decrease'`;

/** What the customer repaid since does not matter: a balance below zero is money that the shop holds for them. */
function lowerDebt(db: Db, { request, sale, creditNoteNumber, total, staffId, at }: RefundToPay): Fixed {
  const { tenantId } = request.scope;
  const { customer_id: customerId, sale_id: saleId } = sale;
  const nothing = Fixed.zero(total.scale);
  const owed = storedAmount(sale.receivable_amount, total.scale);
  if (owed.isZero() || customerId === null || total.isZero()) return nothing;

  const credited = db.all<{ amount: string }>(CREDITED_BEFORE, tenantId, customerId, saleId);
  const amount = smallerOf(total, atLeastZero(owed.sub(sumOfStored(credited, 'amount', total.scale))));
  if (amount.isZero()) return nothing;
  addLedgerEntryInTx(db, {
    tenantId,
    deviceId: request.deviceId,
    customerId,
    kind: 'adjustment_decrease',
    amount,
    saleId,
    staffId,
    note: `Retour ${creditNoteNumber} (return:${request.returnId})`,
    occurredAt: at,
  });
  return amount;
}

const PAID_BY_MOBILE_MONEY = "SELECT amount FROM tender WHERE sale_id = ? AND method = 'mobile_money'";
const SENT_BACK_BEFORE = `SELECT refund_to_mobile_money AS amount FROM "return"
  WHERE original_sale_id = ? AND refund_to_mobile_money IS NOT NULL`;
const SET_MOBILE_MONEY = `UPDATE "return" SET refund_to_mobile_money = @amount,
    mobile_money_refund_provider = @provider, mobile_money_refund_reference = @reference
  WHERE return_id = @returnId`;

/** Never more than the sale took that way; a sale that took none is refunded in cash. */
function sendMobileMoney(
  db: Db,
  { request, sale, mobileMoney: sentTo }: RefundToPay,
  inMoney: Fixed,
): RefundSplit['mobileMoney'] {
  if (!sentTo) return null;
  const { scale } = inMoney;
  const sumIn = (sql: string): Fixed =>
    sumOfStored(db.all<{ amount: string }>(sql, sale.sale_id), 'amount', scale);
  const sentBack = sumIn(SENT_BACK_BEFORE);
  const amount = smallerOf(inMoney, atLeastZero(sumIn(PAID_BY_MOBILE_MONEY).sub(sentBack)));
  if (amount.isZero()) return null;
  db.run(SET_MOBILE_MONEY, { ...sentTo, amount: amount.toString(), returnId: request.returnId });
  return { amount, sentTo };
}

/** Goods come back also before the first shift of the day; the cash then belongs to no shift. */
function handOutCash(db: Db, { request, sale, at }: RefundToPay, amount: Fixed): void {
  if (amount.isZero()) return;
  const { tenantId, registerId } = request.scope;
  insertCashMovement(db, {
    tenantId,
    registerId,
    shiftId: getOpenShiftId(db, tenantId, registerId),
    kind: 'cash_refund',
    amount,
    saleId: sale.sale_id,
    occurredAt: at,
  });
}
