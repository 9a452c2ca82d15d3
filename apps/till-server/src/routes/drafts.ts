import { opt } from '../http/fields.ts';
import type { RouteModule } from '../http/route-context.ts';
import { staffNames } from '../printing/documents.ts';
import { parseBasketDiscount, parseLines } from '../requests/basket-lines.ts';

/** Baskets that are set aside while somebody else is served. */
export const draftRoutes: RouteModule = (route, till) => {
  const { engine, config } = till;
  const { tenantId, deviceId } = config;

  route('GET', '/api/drafts', 'auth', () => {
    const names = staffNames(till);
    const drafts = engine.listDrafts(tenantId, deviceId);
    return {
      drafts: drafts.map((draft) => ({
        ...draft,
        createdByName: names.get(draft.createdByStaffId) ?? null,
      })),
    };
  });

  route('POST', '/api/drafts', 'auth', ({ actor, body }) =>
    engine.parkBasket({
      ...actor,
      draftId: opt(body.draftId),
      label: opt(body.label),
      customerId: opt(body.customerId),
      lines: parseLines(body.lines),
      basketDiscount: parseBasketDiscount(body.basketDiscount),
    }),
  );

  route('POST', '/api/drafts/:draftId/resume', 'auth', ({ actor, params }) =>
    engine.resumeDraft({ ...actor, ...params }),
  );

  route('POST', '/api/drafts/:draftId/cancel', 'auth', ({ actor, params, body }) =>
    engine.cancelDraft({ ...actor, ...params, reason: opt(body.reason) }),
  );
};
