import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import type { EngineContext } from '../context-types.ts';
import {
  type CafeOrder,
  currentRevisionOf,
  loadOrder,
  type OrderRevision,
} from '../order-book/order-records.ts';
import { quoteCafeOrder } from '../pricing/quotes.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { staffName } from '../tables/course-fires.ts';
import { auditCheck, begin, type CheckRequest, checkName, openCheck, stampCheckInTx } from './open-check.ts';

/** What a table is shown before it pays. */
export interface CheckBill {
  order: CafeOrder;
  revision: OrderRevision;
  tableLabel: string;
  covers: number | null;
  serverName: string | null;
  /** The table has had the bill of this revision before. */
  reprint: boolean;
  perPerson: string | null;
}

const SET_BILL_PRINTED = 'UPDATE cafe_order SET bill_printed_revision = current_revision WHERE order_id = ?';

/** « Addition ». A check that cannot be paid as it stands gets the payment's own refusal, and no bill. */
export function printCheckBill(ctx: EngineContext, params: CheckRequest): CheckBill {
  const { db } = ctx;
  const { tenantId, orderId } = params;
  const acting = begin(ctx, params);
  return withTransaction(db, () => {
    const check = openCheck(db, acting, orderId);
    const payable = quoteCafeOrder(db, { tenantId, orderId }).total;
    const current = currentRevisionOf(db, check);
    const { revision, total } = current;
    const reprint = check.billPrintedRevision === revision;

    db.run(SET_BILL_PRINTED, orderId);
    stampCheckInTx(db, check);
    auditCheck(ctx, acting, 'restaurant.bill_printed', check, {
      ...checkName(check),
      revision,
      total,
      reprint,
    });
    return {
      order: loadOrder(db, tenantId, orderId),
      revision: { ...current, payable },
      tableLabel: check.label ?? '',
      covers: check.covers,
      serverName: staffName(db, check.serverStaffId),
      reprint,
      perPerson: perPerson(payable, check.covers, moneyScaleIn(db, tenantId)),
    };
  });
}

const SET_GUESTS_PAYING = 'UPDATE cafe_order SET guests_paying = ? WHERE order_id = ?';

/** Guests pay a divided bill one by one. Another till would ask them again, so it does not get the check meanwhile. */
export function setGuestsPaying(ctx: EngineContext, params: CheckRequest & { paying: boolean }): void {
  const { db } = ctx;
  const { orderId, paying } = params;
  const acting = begin(ctx, params);
  withTransaction(db, () => {
    openCheck(db, acting, orderId);
    db.run(SET_GUESTS_PAYING, paying ? 1 : 0, orderId);
  });
}

function perPerson(total: string, covers: number | null, scale: number): string | null {
  if (covers === null || covers < 2) return null;
  return storedAmount(total, scale).div(Fixed.whole(covers), scale).toString();
}
