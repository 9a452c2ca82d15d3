import { NO_QUANTITY, quantityOf, smallerOf } from '../amounts.ts';
import { expandOptionIds } from '../basket/option-keys.ts';
import { getCafeSetting } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import type { Device } from '../devices/identity.ts';
import type { CafeOrder, RevisionLine } from '../order-book/order-records.ts';
import type { NewRevision } from '../order-book/order-writes.ts';
import { writeKitchenWaste } from '../recipes/losses/kitchen-waste.ts';
import { madeAndNotWrittenOff } from './prepared-quantities.ts';
import { linesById } from './revision-lines.ts';

// What follows when a revision takes something off an open order, inside the transaction that writes it.

interface Removal {
  order: CafeOrder;
  device: Device;
  written: NewRevision;
}

/**
 * Writes off the ingredients of what the kitchen may have made already, and never the same dish twice. Comes after the
 * revision's tickets: one that it superseded was never cooked.
 */
export function writeKitchenCancelWaste(
  ctx: EngineContext,
  { order, device, written }: Removal,
  before: readonly RevisionLine[],
): void {
  const { tenantId, orderId, orderNumber } = order;
  if (!getCafeSetting(ctx.db, tenantId).enabled) return;
  const after = linesById(written.lines);
  const removed = before.flatMap(({ input }) => {
    const quantity = quantityOf(input.quantity).sub(
      quantityOf(after.get(input.cafeLineId)?.input.quantity ?? '0'),
    );
    return quantity.cmp(NO_QUANTITY) > 0 ? { input, quantity } : [];
  });
  if (removed.length === 0) return;

  const madeOf = madeAndNotWrittenOff(ctx.db, order, before);
  const lines = removed.flatMap(({ input: { cafeLineId, productId, modifiers }, quantity }) => {
    const lost = smallerOf(quantity, madeOf(cafeLineId));
    return lost.isZero()
      ? []
      : { cafeLineId, productId, optionIds: expandOptionIds(modifiers), quantity: lost };
  });
  if (lines.length === 0) return;
  const { revision, staffId, businessDate, createdAt: at } = written;
  const { outletId, deviceId } = device;
  const wasteId = `kc:${orderId}:${revision}`;
  writeKitchenWaste(ctx, {
    tenantId,
    outletId,
    deviceId,
    staffId,
    wasteId,
    orderId,
    orderNumber,
    businessDate,
    at,
    lines,
  });
}

/** The owner reads in the restaurant's report who took what off a table's check, and why. */
export function auditVoidedLines(
  ctx: EngineContext,
  { order, device, written }: Removal,
  voided: { reason: object; lines: readonly object[]; cancelled?: true },
): void {
  ctx.audit({
    tenantId: order.tenantId,
    deviceId: device.deviceId,
    staffId: written.staffId,
    action: 'restaurant.line_voided',
    subjectType: 'cafe_order',
    subjectId: order.orderId,
    detail: {
      orderNumber: order.orderNumber,
      revision: written.revision,
      tableLabel: order.label,
      ...voided,
    },
  });
}
