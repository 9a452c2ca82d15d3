import { Fixed } from '@kavru/decimal/fixed';
import { isUuid, newJournalId } from '@kavru/domain/ids-and-hashes';
import { storedAmount } from '@kavru/domain/money';
import { boundedAmount } from '../amounts.ts';
import type { EngineContext } from '../context-types.ts';
import { deviceInScope, type RegisterRequest } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { linkDrawerMovement } from '../money-accounts/account-movements.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { requireOpenShift } from './open-shift.ts';

/** Every way in which cash enters or leaves a drawer, and whether it adds to what the drawer should hold. */
const ADDS_TO_DRAWER = {
  opening_float: true,
  cash_sale: true,
  cash_refund: false,
  paid_in: true,
  paid_out: false,
  /** Taken from the drawer to a safe or a bank. */
  cash_drop: false,
  customer_repayment: true,
  supplier_payment: false,
  supplier_refund: true,
} as const;

export type CashMovementKind = keyof typeof ADDS_TO_DRAWER;

export interface CashMovement {
  tenantId: string;
  registerId: string;
  /** The register's open shift. Only a refund may come without one. */
  shiftId: string | null;
  kind: CashMovementKind;
  /** Always positive: the kind gives the direction. */
  amount: Fixed;
  /** The sale that was paid, or the one that is refunded. */
  saleId?: string;
  note?: string | null;
  /** The supplier payment behind the movement. */
  documentId?: string;
  occurredAt: string;
}

/** Gives the new movement's id. Runs inside the transaction of whatever moved the cash. */
export function insertCashMovement(db: Db, movement: CashMovement, movementId = newJournalId()): string {
  insertRecord(db, 'cash_movement', {
    movementId,
    tenantId: movement.tenantId,
    registerId: movement.registerId,
    shiftId: movement.shiftId,
    kind: movement.kind,
    amount: movement.amount.toString(),
    saleId: movement.saleId ?? null,
    note: movement.note ?? null,
    occurredAt: movement.occurredAt,
    documentId: movement.documentId ?? null,
  });
  return movementId;
}

const MOVEMENTS_OF_SHIFT = 'SELECT kind, amount FROM cash_movement WHERE shift_id = ?';

/** What the shift's movements left in the drawer. Cash tips are not among them. */
export function cashMoved(db: Db, shiftId: string, scale: number): Fixed {
  return db
    .all<{ kind: CashMovementKind; amount: string }>(MOVEMENTS_OF_SHIFT, shiftId)
    .reduce((sum, movement) => {
      const amount = storedAmount(movement.amount, scale);
      return ADDS_TO_DRAWER[movement.kind] ? sum.add(amount) : sum.sub(amount);
    }, Fixed.zero(scale));
}

// By hand

export interface RecordCashMovement extends RegisterRequest {
  kind: 'paid_in' | 'paid_out' | 'cash_drop';
  amount: string;
  note: string | null;
  /** An account of the back office that the cash comes from or goes to. */
  accountId?: string | null | undefined;
  /** Chosen by the caller, who may then ask again: the movement is booked once. */
  movementId?: string | undefined;
}

/** For a request that is repeated, what the first one said. */
export interface RecordedCashMovement {
  amount: string;
  note: string | null;
  occurredAt: string;
}

/** Somebody puts cash into the drawer, takes some out, or brings it to the safe. */
export function recordCashMovement(ctx: EngineContext, params: RecordCashMovement): RecordedCashMovement {
  const { scope, deviceId, sessionId, kind, note, accountId, movementId } = params;
  const { tenantId, registerId } = scope;
  const scale = moneyScaleIn(ctx.db, tenantId);
  deviceInScope(ctx.db, deviceId, scope);
  const request = { tenantId, deviceId, sessionId };
  const author = permittedAuthor(ctx, request, 'cash.movement', `record a ${kind} cash movement`);
  const amount = boundedAmount(params.amount, scale, 'cash movement');
  if (amount.isZero() || amount.isNegative()) {
    throw new RangeError(`cash movement amount must be positive, got ${params.amount}`);
  }

  return withTransaction(ctx.db, () => {
    const earlier = recordedBefore(ctx.db, params);
    if (earlier) return earlier;
    const shiftId = requireOpenShift(ctx.db, tenantId, registerId);
    const at = new Date().toISOString();
    const movement = { tenantId, registerId, shiftId, kind, amount, note, occurredAt: at };
    const cashMovementId = insertCashMovement(ctx.db, movement, movementId);
    if (accountId) {
      if (kind === 'paid_out') {
        throw new RangeError('a paid-out does not go to an account: record an expense instead');
      }
      const { staffId } = author;
      linkDrawerMovement(ctx.db, { tenantId, accountId, kind, amount, note, staffId, cashMovementId, at });
    }
    ctx.audit({
      ...author,
      action: `cash_movement.${kind}`,
      subjectType: 'cash_movement',
      subjectId: cashMovementId,
      detail: { amount: amount.toString(), note, ...(accountId && { accountId }) },
      occurredAt: at,
    });
    return { amount: amount.toString(), note, occurredAt: at };
  });
}

const MOVEMENT_BY_ID = `SELECT register_id AS registerId, kind, amount, note, occurred_at AS occurredAt
  FROM cash_movement WHERE movement_id = ?`;

function recordedBefore(
  db: Db,
  { movementId, scope, kind }: RecordCashMovement,
): RecordedCashMovement | null {
  if (movementId === undefined) return null;
  if (!isUuid(movementId)) throw new RangeError('movementId must be a UUID');
  const row = db.get<RecordedCashMovement & { registerId: string; kind: string }>(MOVEMENT_BY_ID, movementId);
  if (!row) return null;
  if (row.registerId !== scope.registerId || row.kind !== kind) {
    throw new RangeError(`movementId ${movementId} belongs to another cash movement`);
  }
  return { amount: row.amount, note: row.note, occurredAt: row.occurredAt };
}
