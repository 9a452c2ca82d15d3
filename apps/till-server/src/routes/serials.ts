import type { SerialStatus } from '@kavru/checkout-engine/serials/units';
import { badField } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import type { RouteModule } from '../http/route-context.ts';
import { parseImeiOverride, parseSerials } from '../requests/serials.ts';

/** A serial number has at most 64 characters; whoever searches may also type its separators. */
const MAX_QUERY = 80;
const STATUSES: readonly SerialStatus[] = ['in_stock', 'sold', 'in_transit', 'gone'];

export const serialRoutes: RouteModule = (route, { engine, config, businessDate }) => {
  const { tenantId, outletId } = config;

  route('GET', '/api/serials/lookup', 'auth', ({ query }) => {
    const text = query.get('q')?.trim() ?? '';
    if (text === '') throw new HttpError(400, 'missing_field', 'q (a serial number) is required');
    if (text.length > MAX_QUERY) throw badField('a serial number has at most 64 characters');
    const today = businessDate();
    return { results: engine.lookupSerials({ tenantId, query: text, today }), today };
  });

  route('POST', '/api/serials/check', 'auth', ({ body: { productId, serial } }) => {
    if (typeof productId !== 'string' || typeof serial !== 'string' || !productId || !serial) {
      throw new HttpError(400, 'missing_field', 'productId and serial are required');
    }
    return engine.checkSerialForSale({ tenantId, outletId, productId, serial });
  });

  route('GET', '/api/products/:productId/serials', 'auth', ({ params: { productId }, query }) => {
    const asked = query.get('status') ?? 'in_stock';
    const status = STATUSES.find((known) => known === asked);
    if (!status) throw badField('status must be in_stock, sold, in_transit or gone');
    return {
      serials: engine.listSerials({ tenantId, outletId, productId, status }),
      onHand: engine.getStockOnHand(tenantId, outletId, productId),
    };
  });

  route('POST', '/api/products/:productId/serial-count', 'auth', ({ poster, params, body }) =>
    engine.countSerials({
      ...poster,
      ...params,
      serials: parseSerials(body.serials),
      note: typeof body.note === 'string' && body.note.trim() !== '' ? body.note : undefined,
      ...parseImeiOverride(body),
    }),
  );
};
