/*
 * Lists promotions and saves them for a manager. Creating and changing share one set of field
 * readers and one engine call; the promotionId from the path is what sets a change apart. Since
 * the readers fill in defaults, a change that leaves out the priority sends 0, whereas outlets
 * left out stay undefined and are kept.
 */
import type { Sent } from '../http/declared-fields.ts';
import {
  decimalOf,
  decimalOrNull,
  judgedByEngine,
  numberOf,
  numberOr,
  onUnlessFalse,
  textOf,
  textOrNull,
} from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/** Only brings the fields of the form into their types. Whether they make a promotion is for the engine to say. */
const PROMOTION = {
  name: textOf,
  kind: textOf,
  targetKind: targetKindOf,
  targetId: textOrNull,
  value: decimalOf,
  buyQty: numberOf,
  getQty: numberOf,
  threshold: decimalOrNull,
  basketKind: basketKindOf,
  startsAt: textOrNull,
  endsAt: textOrNull,
  priority: numberOr(0),
  active: onUnlessFalse,
  // Null means every outlet; without the field the promotion keeps those it has.
  outletIds: judgedByEngine<readonly string[] | null | undefined>(),
};

export const promotionRoutes = ({ engine, config }: Till) => {
  const { tenantId } = config;

  return [
    route('GET /api/promotions', 'manager', () => ({
      promotions: engine.listPromotions(tenantId),
      outlets: engine.promotionOutletChoices(tenantId),
    })),

    route('POST /api/promotions', 'manager', { body: PROMOTION }, ({ actor, body }) =>
      engine.savePromotion({ ...actor, promotion: body }),
    ),

    route('POST /api/promotions/:promotionId', 'manager', { body: PROMOTION }, ({ actor, params, body }) =>
      engine.savePromotion({ ...actor, ...params, promotion: body }),
    ),
  ];
};

type TargetKind = 'product' | 'category' | 'all';
type BasketKind = 'percent' | 'amount' | null;

/**
 * Whatever is not listed here, a missing field included, becomes 'all': 'brand' does, for example.
 * A new kind must be added here too, or its promotion would cover everything.
 */
function targetKindOf(kind: Sent<TargetKind | undefined>): TargetKind {
  return kind === 'product' || kind === 'category' ? kind : 'all';
}

/**
 * Here the fallback is null, so an unknown kind is dropped without an error.
 */
function basketKindOf(kind: Sent<BasketKind | undefined>): BasketKind {
  return kind === 'percent' || kind === 'amount' ? kind : null;
}
