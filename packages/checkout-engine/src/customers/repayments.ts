import type { Fixed } from '@kavru/decimal/fixed';
import { TENDER_REFERENCE_MAX } from '@kavru/domain/input-limits';
import { normaliseMobileMoneyReference } from '@kavru/domain/mobile-money-statement';
import { assertMobileMoneyProvider } from '@kavru/domain/payment-methods';
import type { EngineContext } from '../context-types.ts';
import { type DeviceScope, getDevice, type RegisterRequest } from '../devices/identity.ts';
import { insertCashMovement } from '../shifts/cash-movements.ts';
import { NoOpenShiftError } from '../shifts/errors.ts';
import { getOpenShiftId } from '../shifts/open-shift.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  addLedgerEntryInTx,
  type LedgerEntry,
  ledgerAmount,
  REPAYMENT_METHODS,
  type RepaymentMethod,
} from './credit-ledger.ts';
import { getCustomerRow } from './customer-records.ts';

export interface RecordRepayment extends RegisterRequest {
  customerId: string;
  amount: string;
  /** How it was paid. Null is not the same as absent: it is refused. */
  method?: string | null | undefined;
  /** Number of the cheque, or reference of the bank transfer or mobile-money transaction. */
  reference?: string | null | undefined;
  /** Only for mobile money. */
  provider?: string | null | undefined;
  note?: string | null | undefined;
  /** Whether the money goes into the drawer. It only counts without a method. */
  cash?: boolean | undefined;
}

/**
 * A customer pays what they owe, or more: the rest is held for them. Anybody who is signed in may take the money, also
 * from a customer who is no longer active.
 */
export function recordRepayment(ctx: EngineContext, params: RecordRepayment): LedgerEntry {
  const { scope, deviceId, customerId } = params;
  const { tenantId } = scope;
  getDevice(ctx.db, deviceId, tenantId);
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  getCustomerRow(ctx.db, customerId, tenantId);
  const amount = ledgerAmount(params.amount, moneyScaleIn(ctx.db, tenantId), 'repayment');
  const { method, reference, cash } = readPayment(params);

  return withTransaction(ctx.db, () => {
    const occurredAt = new Date().toISOString();
    const entry = addLedgerEntryInTx(ctx.db, {
      tenantId,
      deviceId,
      customerId,
      kind: 'repayment',
      amount,
      staffId,
      note: params.note,
      occurredAt,
      paymentMethod: method,
      reference,
    });
    if (cash) putInDrawer(ctx.db, scope, { amount, note: entry.note, occurredAt });
    ctx.audit({
      tenantId,
      deviceId,
      staffId,
      action: 'customer.repayment',
      subjectType: 'customer_ledger_entry',
      subjectId: entry.entryId,
      detail: {
        customerId,
        amount: entry.amount,
        cash,
        ...(method && { method }),
        ...(reference && { reference }),
      },
    });
    return entry;
  });
}

/** Without an open shift nobody would count the money, so the whole repayment is refused. */
function putInDrawer(
  db: Db,
  { tenantId, registerId }: DeviceScope,
  payment: { amount: Fixed; note: string | null; occurredAt: string },
): void {
  const shiftId = getOpenShiftId(db, tenantId, registerId);
  if (shiftId === null) throw new NoOpenShiftError(`register ${registerId} has no open shift`);
  insertCashMovement(db, { tenantId, registerId, shiftId, kind: 'customer_repayment', ...payment });
}

// How it was paid

interface Payment {
  method: RepaymentMethod | null;
  reference: string | null;
  cash: boolean;
}

function readPayment({ method, provider, reference, cash }: RecordRepayment): Payment {
  if (method === undefined) {
    refuseProvider(provider, 'an untyped one');
    return { method: null, reference: readReference(null, reference), cash: cash === true };
  }
  if (!isRepaymentMethod(method)) throw new RangeError(`unknown repayment method "${method}"`);
  if (method === 'mobile_money') {
    return { method, reference: readMobileMoney(provider, reference), cash: false };
  }
  refuseProvider(provider, method);
  return { method, reference: readReference(method, reference), cash: method === 'cash' };
}

function isRepaymentMethod(value: unknown): value is RepaymentMethod {
  return (REPAYMENT_METHODS as readonly unknown[]).includes(value);
}

function refuseProvider(provider: string | null | undefined, method: string): void {
  if (provider != null) {
    throw new RangeError(`only a mobile-money repayment has a provider, not ${method}`);
  }
}

/** Provider and transaction in one text; reports split it at the first colon. */
function readMobileMoney(provider: unknown, reference: unknown): string {
  assertMobileMoneyProvider(provider, 'repayment');
  const transaction = normaliseMobileMoneyReference(reference);
  const room = TENDER_REFERENCE_MAX - provider.length - 1;
  if (transaction.length > room) {
    throw new RangeError(
      `a mobile-money repayment's transaction reference is at most ${room} characters for ${provider}`,
    );
  }
  return `${provider}:${transaction}`;
}

function readReference(method: RepaymentMethod | null, given: string | null | undefined): string | null {
  const reference = given?.trim() || null;
  const mayHaveOne = method === 'cheque' || method === 'bank_transfer';
  if (reference !== null && (!mayHaveOne || reference.length > TENDER_REFERENCE_MAX)) {
    throw new RangeError(
      `a repayment reference (at most ${TENDER_REFERENCE_MAX} characters) goes with a cheque or a bank transfer`,
    );
  }
  if (method === 'cheque' && reference === null) {
    throw new RangeError('a cheque repayment needs the cheque number');
  }
  return reference;
}
