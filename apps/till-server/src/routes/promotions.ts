import type { PromotionInput } from '@kavru/checkout-engine/promotions/promotion-editor';
import type { JsonRecord } from '@kavru/domain/json-values';
import { decimalOf, numberOf, opt, textOf } from '../http/fields.ts';
import type { RouteModule } from '../http/route-context.ts';

export const promotionRoutes: RouteModule = (route, { engine, config }) => {
  const { tenantId } = config;

  route('GET', '/api/promotions', 'manager', () => ({
    promotions: engine.listPromotions(tenantId),
    outlets: engine.promotionOutletChoices(tenantId),
  }));

  route('POST', '/api/promotions', 'manager', ({ actor, body }) =>
    engine.savePromotion({ ...actor, promotion: parsePromotion(body) }),
  );

  route('POST', '/api/promotions/:promotionId', 'manager', ({ actor, params, body }) =>
    engine.savePromotion({ ...actor, ...params, promotion: parsePromotion(body) }),
  );
};

/** Brings the fields of the form into their types. Whether they make a promotion is for the engine to say. */
function parsePromotion(body: JsonRecord): PromotionInput {
  return {
    name: textOf(body.name),
    kind: textOf(body.kind),
    targetKind: oneOf(body.targetKind, 'product', 'category') ?? 'all',
    targetId: opt(body.targetId) ?? null,
    value: decimalOf(body.value),
    buyQty: numberOf(body.buyQty),
    getQty: numberOf(body.getQty),
    threshold: decimalOf(body.threshold) || null,
    basketKind: oneOf(body.basketKind, 'percent', 'amount'),
    startsAt: opt(body.startsAt) ?? null,
    endsAt: opt(body.endsAt) ?? null,
    priority: numberOf(body.priority) ?? 0,
    active: body.active !== false,
    // Null means every outlet; without the field the promotion keeps those it has.
    outletIds: body.outletIds,
  };
}

function oneOf<Choice extends string>(value: unknown, ...choices: Choice[]): Choice | null {
  return choices.find((choice) => choice === value) ?? null;
}
