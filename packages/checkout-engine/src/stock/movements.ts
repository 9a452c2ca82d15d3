import type { Fixed } from '@kavru/decimal/fixed';
import { newJournalId } from '@kavru/domain/ids-and-hashes';
import { assertQuantityInBounds } from '../amounts.ts';
import { getCafeSetting } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';

/** Why stock changed. */
export type MovementReason =
  | 'sale'
  | 'return'
  | 'receipt'
  | 'count'
  | 'waste'
  | 'damage'
  | 'supplier_return'
  | 'opening'
  | 'transfer_out'
  | 'transfer_in'
  | 'recipe'
  | 'recipe_return';

export interface NewMovement {
  tenantId: string;
  outletId: string;
  productId: string;
  /** With three decimals; below zero takes stock out. */
  quantityDelta: Fixed;
  reason: MovementReason;
  occurredAt: string;
  /** For a return, the original sale. */
  saleId?: string | null | undefined;
  staffId?: string | null | undefined;
  unitCost?: string | null | undefined;
  supplierId?: string | null | undefined;
  note?: string | null | undefined;
  /** The receipt, transfer, waste or production that the movement belongs to. */
  documentId?: string | null | undefined;
  lotId?: string | null | undefined;
}

/**
 * The only way in which stock changes: adds a movement to the journal and gives its id. The stock on hand
 * follows by itself. Writes no audit event, since the document that moves the stock has its own.
 */
export function writeMovementInTx(db: Db, movement: NewMovement): string {
  assertQuantityInBounds(movement.quantityDelta);
  const movementId = newJournalId();
  insertRecord(db, 'stock_movement', {
    movementId,
    tenantId: movement.tenantId,
    outletId: movement.outletId,
    productId: movement.productId,
    quantityDelta: movement.quantityDelta.toString(),
    reason: movement.reason,
    saleId: movement.saleId ?? null,
    staffId: movement.staffId ?? null,
    unitCost: movement.unitCost ?? null,
    supplierId: movement.supplierId ?? null,
    note: movement.note ?? null,
    occurredAt: movement.occurredAt,
    documentId: movement.documentId ?? null,
    lotId: movement.lotId ?? null,
  });
  return movementId;
}

/** A movement that staff made on one product, outside any document. */
export interface StaffMovement {
  tenantId: string;
  outletId: string;
  deviceId: string;
  productId: string;
  quantityDelta: Fixed;
  reason: MovementReason;
  staffId: string;
  unitCost: string | null;
  supplierId: string | null;
  note: string | null;
  lotId?: string | null | undefined;
  /** Now, unless the operation has read the clock already. */
  occurredAt?: string | undefined;
}

export interface MovementRecord {
  movementId: string;
  productId: string;
  quantityDelta: string;
  reason: MovementReason;
  unitCost: string | null;
  supplierId: string | null;
  note: string | null;
  occurredAt: string;
  lotId: string | null;
}

/** Writes the movement with its own audit event. Checks nothing and opens no transaction. */
export function insertStockMovement(
  ctx: Pick<EngineContext, 'db' | 'audit'>,
  movement: StaffMovement,
): MovementRecord {
  const { productId, reason, unitCost, supplierId, note, lotId = null } = movement;
  const occurredAt = movement.occurredAt ?? new Date().toISOString();
  const quantityDelta = movement.quantityDelta.toString();
  const movementId = writeMovementInTx(ctx.db, { ...movement, occurredAt });
  ctx.audit({
    tenantId: movement.tenantId,
    deviceId: movement.deviceId,
    staffId: movement.staffId,
    action: `stock.${reason}`,
    subjectType: 'stock_movement',
    subjectId: movementId,
    detail: { productId, quantityDelta, supplierId, ...(lotId === null ? {} : { lotId }) },
  });
  return { movementId, productId, quantityDelta, reason, unitCost, supplierId, note, occurredAt, lotId };
}

// History of a product

export interface MovementHistoryEntry extends Omit<MovementRecord, 'lotId'> {
  /** Only in a café: the code of the waste that the movement belongs to. */
  wasteCode?: string | null;
}

const HISTORY_COLUMNS = `m.movement_id AS movementId, m.product_id AS productId, m.quantity_delta AS quantityDelta,
  m.reason, m.unit_cost AS unitCost, m.supplier_id AS supplierId, m.note, m.occurred_at AS occurredAt`;

const PRODUCT_MOVEMENTS = `FROM stock_movement m
  WHERE m.tenant_id = ? AND m.outlet_id = ? AND m.product_id = ?
  ORDER BY m.occurred_at DESC, m.rowid DESC LIMIT ?`;

const HISTORY = `SELECT ${HISTORY_COLUMNS} ${PRODUCT_MOVEMENTS}`;

const HISTORY_WITH_WASTE = `SELECT ${HISTORY_COLUMNS},
    CASE WHEN m.reason IN ('waste', 'damage') THEN
      (SELECT w.code FROM ingredient_waste w WHERE w.waste_id = m.document_id AND w.tenant_id = m.tenant_id)
    END AS wasteCode
  ${PRODUCT_MOVEMENTS}`;

/** Newest first. */
export function listStockMovements(
  db: Db,
  tenantId: string,
  outletId: string,
  productId: string,
  limit = 50,
): MovementHistoryEntry[] {
  const sql = getCafeSetting(db, tenantId).enabled ? HISTORY_WITH_WASTE : HISTORY;
  return db.all<MovementHistoryEntry>(sql, tenantId, outletId, productId, limit);
}
