import { isFilledText } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import { badField, oneOf, optional, textOf } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { parseImeiOverride, parseSerials } from './serial-fields.ts';

/** A serial number has at most 64 characters; whoever searches may also type its separators. */
const MAX_QUERY = 80;

export const serialRoutes = ({ engine, config, businessDate }: Till) => {
  const { tenantId, outletId } = config;

  return [
    route('GET /api/serials/lookup', 'auth', { query: { q: searchOf } }, ({ query }) => {
      const today = businessDate();
      return { results: engine.lookupSerials({ tenantId, query: query.q, today }), today };
    }),

    route(
      'POST /api/serials/check',
      'auth',
      { body: { productId: productOrSerialOf, serial: productOrSerialOf } },
      ({ body }) => engine.checkSerialForSale({ tenantId, outletId, ...body }),
    ),

    route(
      'GET /api/products/:productId/serials',
      'auth',
      { query: { status: optional(oneOf('in_stock', 'sold', 'in_transit', 'gone')) } },
      ({ params: { productId }, query: { status = 'in_stock' } }) => ({
        serials: engine.listSerials({ tenantId, outletId, productId, status }),
        onHand: engine.getStockOnHand(tenantId, outletId, productId),
      }),
    ),

    route(
      'POST /api/products/:productId/serial-count',
      'auth',
      { body: { serials: parseSerials, note: noteOf, imeiOverride: parseImeiOverride } },
      ({ poster, params, body }) => engine.countSerials({ ...poster, ...params, ...body }),
    ),
  ];
};

function searchOf(value: Sent<string>): string {
  const text = textOf(value).trim();
  if (text === '') throw new HttpError(400, 'missing_field', 'q (a serial number) is required');
  if (text.length > MAX_QUERY) throw badField('a serial number has at most 64 characters');
  return text;
}

function productOrSerialOf(value: Sent<string>): string {
  if (isFilledText(value)) return value;
  throw new HttpError(400, 'missing_field', 'productId and serial are required');
}

function noteOf(note: Sent<string | null | undefined>): string | undefined {
  return typeof note === 'string' && note.trim() !== '' ? note : undefined;
}
