import { readFields, type SentFields, unread } from '../http/declared-fields.ts';
import { oneOf, optional, optionalText, requiredText } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { parseImeiOverride, parseSerials } from '../serials/serial-fields.ts';

const MOVEMENTS_SHOWN = 200;

/** Which units came or went, of a product that is followed by serial number. */
const UNITS = { serials: optional(parseSerials), imeiOverride: parseImeiOverride };

const RECEIPT = {
  productId: requiredText,
  quantity: requiredText,
  unitCost: optionalText,
  supplierId: optionalText,
  note: optionalText,
  lotNumber: optionalText,
  expiryDate: optionalText,
  ...UNITS,
};

const ADJUSTED = { reason: oneOf('count', 'waste', 'damage'), productId: requiredText };
const ADJUSTMENT = {
  ...ADJUSTED,
  quantityDelta: requiredText,
  note: optionalText,
  lotId: optionalText,
  ...UNITS,
};

export const stockRoutes = ({ engine, config }: Till) => {
  const { tenantId, outletId } = config;

  return [
    route('GET /api/stock/alerts', 'auth', () => ({
      belowThreshold: engine.listProductsBelowReorderThreshold(tenantId, outletId),
      negative: engine.listNegativeStockProducts(tenantId, outletId),
    })),

    route('GET /api/stock/:productId/movements', 'auth', ({ params: { productId } }) => ({
      onHand: engine.getStockOnHand(tenantId, outletId, productId),
      movements: engine.listStockMovements(tenantId, outletId, productId, MOVEMENTS_SHOWN),
    })),

    route('POST /api/stock/receive', 'auth', { body: RECEIPT }, ({ poster, body }) =>
      engine.receiveStock({ ...poster, ...body }),
    ),

    route(
      'POST /api/stock/adjust',
      'auth',
      { body: unread<SentFields<typeof ADJUSTMENT>>() },
      ({ poster, body }) => {
        // Who counts an ingredient learns where that is done, whatever else the request lacks.
        const { reason, productId } = readFields(ADJUSTED, body);
        if (reason === 'count') engine.assertNotIngredientCount(tenantId, productId);
        return engine.adjustStock({ ...poster, ...readFields(ADJUSTMENT, body) });
      },
    ),
  ];
};
