import {
  type ImeiOverrideOperation,
  type ImeiOverridePlan,
  recordImeiOverride,
} from '../approvals/imei-override.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { businessDateNow } from '../locale/settings.ts';
import { enqueueSerialEvents, type SerialEventKind } from '../serials/events.ts';
import { stockIn, stockOut } from '../serials/units.ts';
import type { MovementRecord } from './movements.ts';

/** With the serial numbers that it moved, for a product whose units are told apart. */
export interface StaffMovementRecord extends MovementRecord {
  serials?: string[];
}

/** The units behind a movement that was just written. */
export interface MovedUnits extends Author {
  outletId: string;
  serials: string[];
  kind: SerialEventKind;
  supplierName?: string | null | undefined;
  operation: ImeiOverrideOperation['operation'];
  override: ImeiOverridePlan | null;
}

/** Moves the units with their movement, in its transaction, and tells the cloud about them. */
export function moveUnitsInTx(
  ctx: EngineContext,
  movement: MovementRecord,
  units: MovedUnits,
): StaffMovementRecord {
  const { tenantId, outletId, deviceId, staffId, serials, operation } = units;
  const documentId = movement.movementId;
  recordImeiOverride(ctx, units.override, { tenantId, deviceId, staffId, operation, documentId });

  const comesIn = !movement.quantityDelta.startsWith('-');
  const events = (comesIn ? stockIn : stockOut)(ctx.db, {
    tenantId,
    outletId,
    productId: movement.productId,
    serials,
    staffId,
    at: movement.occurredAt,
    kind: units.kind,
    businessDate: businessDateNow(ctx.db, tenantId),
    documentId,
    supplierId: movement.supplierId,
    supplierName: units.supplierName,
    note: movement.note,
  });
  enqueueSerialEvents(ctx.enqueue, {
    tenantId,
    deviceId,
    aggregateId: documentId,
    events,
    occurredAt: movement.occurredAt,
  });
  return { ...movement, serials };
}
