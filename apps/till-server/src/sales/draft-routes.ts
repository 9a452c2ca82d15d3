import { CAFE_ORDER_MODES } from '@kavru/domain/cafe/order-modes';
import { integer, oneOf, optional, optionalText } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { staffNames } from '../staff/staff-names.ts';
import { parseBasketDiscount, parseLines } from './basket-lines.ts';

/** Baskets that are set aside while somebody else is served. */
export const draftRoutes = (till: Till) => {
  const { engine, config } = till;
  const { tenantId, deviceId } = config;

  return [
    route('GET /api/drafts', 'auth', () => {
      const names = staffNames(till);
      const drafts = engine.listDrafts(tenantId, deviceId);
      return {
        drafts: drafts.map((draft) => ({
          ...draft,
          createdByName: names.get(draft.createdByStaffId) ?? null,
        })),
      };
    }),

    route(
      'POST /api/drafts',
      'auth',
      {
        body: {
          draftId: optionalText,
          label: optionalText,
          orderMode: optional(oneOf(...CAFE_ORDER_MODES)),
          tableId: optionalText,
          covers: optional(integer),
          customerId: optionalText,
          lines: parseLines,
          basketDiscount: parseBasketDiscount,
        },
      },
      ({ actor, body }) => engine.parkBasket({ ...actor, ...body }),
    ),

    route('POST /api/drafts/:draftId/resume', 'auth', ({ actor, params }) =>
      engine.resumeDraft({ ...actor, ...params }),
    ),

    route(
      'POST /api/drafts/:draftId/cancel',
      'auth',
      { body: { reason: optionalText } },
      ({ actor, params, body }) => engine.cancelDraft({ ...actor, ...params, ...body }),
    ),
  ];
};
