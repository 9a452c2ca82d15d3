import { newId } from '@kavru/domain/ids-and-hashes';
import type { SerialTracking } from '../catalogue/product-record.ts';
import type { EngineContext } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { businessDateNow } from '../locale/settings.ts';
import { enqueueSerialEvents } from './events.ts';
import { serialsInStock, stockOut } from './units.ts';

// What happens to the units of a product whose tracking changes. Both functions run inside the transaction that
// changes the product.

export interface RetireSerials {
  tenantId: string;
  deviceId: string;
  productId: string;
  /** Null when the cloud's catalogue turned the tracking off. */
  staffId: string | null;
}

const FORGET_ELSEWHERE = `UPDATE product_serial SET status = 'gone', updated_at = @at
  WHERE tenant_id = @tenantId AND product_id = @productId AND status = 'in_stock'`;

/**
 * Tracking was turned off: the units in stock are no longer told apart, but the quantity in stock stays. Sold
 * units keep their record and can still be returned.
 */
export function retireProductSerials(
  ctx: Pick<EngineContext, 'db' | 'enqueue'>,
  params: RetireSerials,
): void {
  const { tenantId, deviceId, productId, staffId } = params;
  const at = new Date().toISOString();
  const { outletId } = getDevice(ctx.db, deviceId, tenantId);
  const events = stockOut(ctx.db, {
    tenantId,
    outletId,
    productId,
    serials: serialsInStock(ctx.db, tenantId, outletId, productId),
    staffId,
    at,
    kind: 'count_removed',
    businessDate: businessDateNow(ctx.db, tenantId),
    note: 'Suivi par numéro de série désactivé',
  });
  ctx.db.run(FORGET_ELSEWHERE, { tenantId, productId, at });
  enqueueSerialEvents(ctx.enqueue, { tenantId, deviceId, aggregateId: newId(), events, occurredAt: at });
}

export interface CloudSerialTransition {
  tenantId: string;
  deviceId: string;
  productId: string;
  before: SerialTracking | null;
  after: SerialTracking | null;
}

const TURN_LOTS_OFF = 'UPDATE product SET track_lots = 0 WHERE product_id = ? AND track_lots = 1';

/** The cloud's catalogue decided about the tracking. It wins over lot tracking, which excludes serial numbers. */
export function applyCloudSerialTransition(
  ctx: Pick<EngineContext, 'db' | 'enqueue' | 'audit'>,
  params: CloudSerialTransition,
): void {
  const { tenantId, deviceId, productId, before, after } = params;
  if (after === null) {
    if (before !== null) retireProductSerials(ctx, { tenantId, deviceId, productId, staffId: null });
    return;
  }
  if (ctx.db.run(TURN_LOTS_OFF, productId).changes === 0) return;
  ctx.audit({
    tenantId,
    deviceId,
    staffId: null,
    action: 'catalogue.stock_settings_updated',
    subjectType: 'product',
    subjectId: productId,
    detail: { trackLots: false, reason: 'serial_tracking' },
  });
}
