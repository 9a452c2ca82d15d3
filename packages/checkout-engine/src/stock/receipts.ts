/*
 * Books one product into stock for a member of staff. The public entry point checks the author,
 * the product, the supplier, the quantity, the cost and the serials first, and opens a transaction
 * once these have passed. Inside it the receipt proper settles the lot, the average cost and the
 * movement in that order, and tracked units are then tied to the movement just written. Callers
 * that already have a transaction can use the inner step directly, but must bring checked values.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { checkedUnitCost, quantityOf } from '../amounts.ts';
import type { ImeiOverride } from '../approvals/imei-override.ts';
import { checkImeiOverride } from '../approvals/imei-override.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { getSupplierRow } from '../customers/supplier-records.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { type FailingImeis, serialsForLine } from '../serials/line-check.ts';
import { assertCanStockIn } from '../serials/units.ts';
import { withTransaction } from '../store/transaction.ts';
import { applyReceiptToAverage } from './average-cost.ts';
import { lotForReceipt } from './lots.ts';
import { insertStockMovement, type MovementRecord } from './movements.ts';
import { moveUnitsInTx, type StaffMovementRecord } from './tracked-units.ts';

export interface ReceiveStock {
  deviceId: string;
  sessionId: string;
  scope: { tenantId: string; outletId: string };
  productId: string;
  quantity: string;
  /** Of one unit, without tax. */
  unitCost?: string | null | undefined;
  /**
   * An empty text counts as no supplier, just like null; another value must name a supplier of
   * this tenant.
   */
  supplierId?: string | null | undefined;
  note?: string | null | undefined;
  lotNumber?: string | null | undefined;
  expiryDate?: string | null | undefined;
  /**
   * One for each unit of a product that is tracked by serial; the number must agree with the
   * quantity.
   */
  serials?: string[] | null | undefined;
  imeiOverride?: ImeiOverride | null | undefined;
}

/** Takes one product into stock, outside any supplier document. */
export function receiveStock(ctx: EngineContext, params: ReceiveStock): StaffMovementRecord {
  const { deviceId, productId } = params;
  const { tenantId, outletId } = params.scope;
  getDevice(ctx.db, deviceId, tenantId);
  const author = permittedAuthor(ctx, { ...params, tenantId }, 'stock.receive', 'receive stock');
  getProduct(ctx.db, productId, tenantId);
  const supplier = params.supplierId ? getSupplierRow(ctx.db, params.supplierId, tenantId) : null;
  const quantity = quantityOf(params.quantity);
  // Zero is refused along with negative quantities, since the receipt is written with the sign it
  // has here. Taking goods out is the work of an adjustment.
  if (quantity.units <= 0n) throw new RangeError(`received quantity must be positive, got ${quantity}`);
  // An empty text becomes null and so means no known cost. The text '0' is not empty and stays a
  // cost of zero, which lowers the average.
  const unitCost = params.unitCost || null;
  // The checked form goes to the average, while the movement keeps the text as it was entered.
  const averageUnitCost = unitCost === null ? null : checkedUnitCost(unitCost);

  // Handed to the serial check as part of the line, which notes in it the numbers with a wrong
  // check digit. The override check below reads it, so it has to come afterwards.
  const imei: FailingImeis = { failing: [] };
  const line = { productId, quantity, serials: params.serials, what: 'a stock receipt', imei };
  const plan = serialsForLine(ctx.db, line);
  if (plan) assertCanStockIn(ctx.db, { tenantId, productId, serials: plan.serials });
  const override = checkImeiOverride(ctx.db, {
    ...author,
    failing: imei.failing,
    override: params.imeiOverride,
  });

  // Movement, average and units stand or fall together: if moving the units fails, the receipt is
  // undone as well.
  return withTransaction(ctx.db, () => {
    const place = { ...author, outletId };
    const movement = receiveStockInTx(ctx, {
      ...place,
      productId,
      quantity,
      averageUnitCost,
      movementUnitCost: unitCost,
      supplierId: supplier?.supplier_id ?? null,
      note: params.note ?? null,
      lotNumber: params.lotNumber,
      expiryDate: params.expiryDate,
    });
    // Without a plan the product has no serials to follow, and the movement is the whole result.
    if (!plan) return movement;
    return moveUnitsInTx(ctx, movement, {
      ...place,
      serials: plan.serials,
      kind: 'received',
      supplierName: supplier?.display_name,
      operation: 'stock_receipt',
      override,
    });
  });
}

export interface ReceivedStock extends Author {
  outletId: string;
  productId: string;
  /**
   * Must be above zero already; nothing here checks it again.
   */
  quantity: Fixed;
  /** With four decimals; null leaves the average cost as it is. */
  averageUnitCost: string | null;
  /** The cost as the movement keeps it. */
  movementUnitCost: string | null;
  supplierId: string | null;
  note: string | null;
  lotNumber?: string | null | undefined;
  expiryDate?: string | null | undefined;
}

/** The receipt proper, inside the transaction of a caller who has checked everything but the lot. */
export function receiveStockInTx(
  ctx: Pick<EngineContext, 'db' | 'audit'>,
  received: ReceivedStock,
): MovementRecord {
  const { tenantId, outletId, productId, quantity, lotNumber, expiryDate } = received;
  // One time for the lot, the average and the movement, so the three agree on when the goods came
  // in.
  const at = new Date().toISOString();
  const lotId = lotForReceipt(ctx.db, { tenantId, outletId, productId, lotNumber, expiryDate, at });
  // Runs before the movement is written, because the average is weighed against the stock there
  // was before this receipt. Afterwards the new goods would count twice: 10 at 6 on top of 10 at 5
  // would be weighed against 20 and not 10.
  if (received.averageUnitCost !== null) {
    const unitCost = received.averageUnitCost;
    applyReceiptToAverage(ctx.db, {
      tenantId,
      outletId,
      productId,
      unitCost,
      at,
      quantity: quantity.toString(),
    });
  }
  return insertStockMovement(ctx, {
    tenantId,
    outletId,
    productId,
    lotId,
    occurredAt: at,
    deviceId: received.deviceId,
    staffId: received.staffId,
    quantityDelta: quantity,
    reason: 'receipt',
    unitCost: received.movementUnitCost,
    supplierId: received.supplierId,
    note: received.note,
  });
}
