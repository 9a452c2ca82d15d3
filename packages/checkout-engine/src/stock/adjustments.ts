import { quantityOf } from '../amounts.ts';
import type { ImeiOverride } from '../approvals/imei-override.ts';
import { checkImeiOverride } from '../approvals/imei-override.ts';
import { getProduct } from '../catalogue/product-record.ts';
import { SerialTrackingError } from '../catalogue/serial-tracking.ts';
import type { EngineContext } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { type FailingImeis, serialsForLine } from '../serials/line-check.ts';
import { assertCanStockIn, assertInStock } from '../serials/units.ts';
import { withTransaction } from '../store/transaction.ts';
import { lotForAdjustment } from './lots.ts';
import { insertStockMovement } from './movements.ts';
import { moveUnitsInTx, type StaffMovementRecord } from './tracked-units.ts';

type AdjustmentReason = 'count' | 'waste' | 'damage';

export interface AdjustStock {
  deviceId: string;
  sessionId: string;
  scope: { tenantId: string; outletId: string };
  productId: string;
  /** The correction itself, never the quantity counted; below zero takes stock out. */
  quantityDelta: string;
  reason: AdjustmentReason;
  note?: string | null | undefined;
  lotId?: string | null | undefined;
  serials?: string[] | null | undefined;
  imeiOverride?: ImeiOverride | null | undefined;
}

/** Corrects the stock of one product after a count, or writes goods off. Stock may fall below zero. */
export function adjustStock(ctx: EngineContext, params: AdjustStock): StaffMovementRecord {
  const { deviceId, productId, reason } = params;
  const { tenantId, outletId } = params.scope;
  getDevice(ctx.db, deviceId, tenantId);
  const author = permittedAuthor(
    ctx,
    { ...params, tenantId },
    'stock.adjust',
    'adjust stock (count, waste, damage)',
  );
  getProduct(ctx.db, productId, tenantId);
  const quantityDelta = quantityOf(params.quantityDelta);
  if (quantityDelta.isZero()) throw new RangeError('stock adjustment quantity delta cannot be zero');
  const comesIn = !quantityDelta.isNegative();

  const imei: FailingImeis = { failing: [] };
  const quantity = comesIn ? quantityDelta : quantityDelta.neg();
  const line = { productId, quantity, serials: params.serials, what: 'a stock adjustment', imei };
  const plan = serialsForLine(ctx.db, line);
  if (plan) ctx.requirePermission(author.staffId, 'serial.adjust', 'correct serial numbers');
  const override = checkImeiOverride(ctx.db, {
    ...author,
    failing: imei.failing,
    override: params.imeiOverride,
  });
  if (plan) {
    const units = { tenantId, outletId, productId, serials: plan.serials };
    if (!comesIn) assertInStock(ctx.db, units);
    else if (reason === 'count') assertCanStockIn(ctx.db, units);
    else {
      throw new SerialTrackingError('a write-off takes units out of stock: its quantity is negative');
    }
  }

  return withTransaction(ctx.db, () => {
    const place = { ...author, outletId };
    const movement = insertStockMovement(ctx, {
      ...place,
      productId,
      quantityDelta,
      reason,
      unitCost: null,
      supplierId: null,
      note: params.note ?? null,
      lotId: lotForAdjustment(ctx.db, { tenantId, productId, lotId: params.lotId || null }),
    });
    if (!plan) return movement;
    const kindOut = reason === 'count' ? 'count_removed' : 'written_off';
    return moveUnitsInTx(ctx, movement, {
      ...place,
      serials: plan.serials,
      kind: comesIn ? 'count_added' : kindOut,
      operation: 'stock_adjustment',
      override,
    });
  });
}
