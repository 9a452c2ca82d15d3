import { EXPIRY_WINDOW_DAYS } from '@kavru/checkout-engine/stock/lots';
import { isWholeNumber } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import { badField, numberOr, optionalText, textOf } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

const MAX_WINDOW_DAYS = 3650;

const WINDOW = { within: windowOf };

/** Lots with their expiry dates, and who bought of one that is recalled. */
export const lotRoutes = ({ engine, config, businessDate }: Till) => {
  const { tenantId, outletId } = config;

  return [
    route('GET /api/products/:productId/lots', 'auth', { query: WINDOW }, ({ params, query }) => {
      const today = businessDate();
      const lots = engine.listLots({ tenantId, outletId, ...params, today, withinDays: query.within });
      return { today, lots };
    }),

    route('GET /api/stock/expiry', 'auth', { query: WINDOW }, ({ query }) => {
      const window = { today: businessDate(), withinDays: query.within };
      return { ...window, ...engine.expiryAlerts({ tenantId, outletId, ...window }) };
    }),

    route('POST /api/lots/:lotId/recall', 'auth', { body: { reason: textOf } }, ({ actor, params, body }) =>
      engine.recallLot({ ...actor, ...params, ...body }),
    ),

    route(
      'GET /api/lots/recall',
      'manager',
      { query: { lotId: optionalText, lotNumber: optionalText } },
      ({ query }) => {
        if (!query.lotId && !query.lotNumber) {
          throw new HttpError(400, 'missing_field', 'lotId or lotNumber is required');
        }
        return { results: engine.recallLookup({ tenantId, ...query }) };
      },
    ),

    route('GET /api/sales/:saleId/lots', 'auth', ({ params }) => ({
      lots: engine.saleLineLots(params.saleId),
    })),
  ];
};

function windowOf(value: Sent<number | string | undefined>, name: string): number {
  const days = numberOr(EXPIRY_WINDOW_DAYS)(value, name);
  if (isWholeNumber(days, 0, MAX_WINDOW_DAYS)) return days;
  throw badField('within must be a number of days');
}
