import type { AdjustmentReason } from '@kavru/checkout-engine/stock/adjustments';
import type { JsonRecord } from '@kavru/domain/json-values';
import { badField, isPresent, opt, required, str } from '../http/fields.ts';
import type { RouteModule } from '../http/route-context.ts';
import { parseImeiOverride, parseSerials } from '../requests/serials.ts';

const MOVEMENTS_SHOWN = 200;
const ADJUSTMENT_REASONS: readonly AdjustmentReason[] = ['count', 'waste', 'damage'];

export const stockRoutes: RouteModule = (route, { engine, config }) => {
  const { tenantId, outletId } = config;

  route('GET', '/api/stock/alerts', 'auth', () => ({
    belowThreshold: engine.listProductsBelowReorderThreshold(tenantId, outletId),
    negative: engine.listNegativeStockProducts(tenantId, outletId),
  }));

  route('GET', '/api/stock/:productId/movements', 'auth', ({ params: { productId } }) => ({
    onHand: engine.getStockOnHand(tenantId, outletId, productId),
    movements: engine.listStockMovements(tenantId, outletId, productId, MOVEMENTS_SHOWN),
  }));

  route('POST', '/api/stock/receive', 'auth', ({ poster, body }) =>
    engine.receiveStock({
      ...poster,
      ...required(body, 'productId', 'quantity'),
      unitCost: opt(body.unitCost),
      supplierId: opt(body.supplierId),
      note: opt(body.note),
      lotNumber: opt(body.lotNumber),
      expiryDate: opt(body.expiryDate),
      ...parseUnits(body),
    }),
  );

  route('POST', '/api/stock/adjust', 'auth', ({ poster, body }) => {
    const reason = ADJUSTMENT_REASONS.find((known) => known === body.reason);
    if (!reason) throw badField('reason must be count, waste or damage');
    const productId = str(body.productId, 'productId');
    if (reason === 'count') engine.assertNotIngredientCount(tenantId, productId);
    return engine.adjustStock({
      ...poster,
      productId,
      ...required(body, 'quantityDelta'),
      reason,
      note: opt(body.note),
      lotId: opt(body.lotId),
      ...parseUnits(body),
    });
  });
};

/** Which units came or went, of a product that is followed by serial number. */
function parseUnits(body: JsonRecord) {
  return {
    serials: isPresent(body.serials) ? parseSerials(body.serials) : undefined,
    ...parseImeiOverride(body),
  };
}
