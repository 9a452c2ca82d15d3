import { boundedAmount } from '../amounts.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { enqueueCustomerProfile } from './cloud-events.ts';
import { addLedgerEntryInTx, type LedgerEntry, ledgerAmount } from './credit-ledger.ts';
import { getCustomerRow } from './customer-records.ts';
import { AdjustmentReasonRequiredError } from './errors.ts';

export interface SetCreditCeiling extends StaffRequest {
  customerId: string;
  ceiling: string;
}

const SET_CEILING = 'UPDATE customer SET credit_ceiling = ? WHERE customer_id = ?';

/**
 * How much the customer may owe. A ceiling below the balance is allowed: the customer buys on credit again once
 * enough is paid.
 */
export function setCreditCeiling(ctx: EngineContext, params: SetCreditCeiling): void {
  const { tenantId, deviceId, customerId } = params;
  const author = permittedAuthor(ctx, params, 'customer.credit_limit', "set a customer's credit ceiling");
  getCustomerRow(ctx.db, customerId, tenantId);
  const amount = boundedAmount(params.ceiling, moneyScaleIn(ctx.db, tenantId), 'credit ceiling');
  if (amount.isNegative()) throw new RangeError('credit ceiling cannot be negative');
  const ceiling = amount.toString();

  withTransaction(ctx.db, () => {
    ctx.db.run(SET_CEILING, ceiling, customerId);
    enqueueCustomerProfile(ctx.db, tenantId, deviceId, customerId);
    ctx.audit({
      ...author,
      action: 'customer.credit_ceiling_set',
      subjectType: 'customer',
      subjectId: customerId,
      detail: { ceiling },
    });
  });
}

export interface AdjustCustomerBalance extends StaffRequest {
  customerId: string;
  /** "increase" when the customer owes more than the ledger says, "decrease" when less. */
  direction: string;
  amount: string;
  reason: string;
}

/** Corrects what the customer owes, with a written reason. No cash moves. */
export function adjustCustomerBalance(ctx: EngineContext, params: AdjustCustomerBalance): LedgerEntry {
  const { tenantId, deviceId, customerId, direction } = params;
  getDevice(ctx.db, deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'customer.balance_correct', "correct a customer's balance");
  getCustomerRow(ctx.db, customerId, tenantId);
  if (direction !== 'increase' && direction !== 'decrease') {
    throw new RangeError('direction must be increase or decrease');
  }
  const reason = params.reason.trim();
  if (reason === '') {
    throw new AdjustmentReasonRequiredError('a balance correction needs a reason — master plan 4.3');
  }
  const amount = ledgerAmount(params.amount, moneyScaleIn(ctx.db, tenantId), 'adjustment');

  return withTransaction(ctx.db, () => {
    const entry = addLedgerEntryInTx(ctx.db, {
      ...author,
      customerId,
      kind: `adjustment_${direction}`,
      amount,
      note: reason,
      occurredAt: new Date().toISOString(),
    });
    ctx.audit({
      ...author,
      action: 'customer.balance_adjusted',
      subjectType: 'customer_ledger_entry',
      subjectId: entry.entryId,
      detail: { customerId, kind: entry.kind, amount: entry.amount, reason },
    });
    return entry;
  });
}
