/*
 * Serves the writing side of the café menu: groups, combos, product settings, kitchen stations and
 * sold-out marks. Each route first runs the café pack check, then reads its body, and passes the
 * result to the engine together with the acting staff member. Only the sold-out mark is open to
 * staff who are not managers.
 */
import type { ComboInput } from '@kavru/checkout-engine/cafe-menu/combo-rules';
import type { ModifierGroupInput } from '@kavru/checkout-engine/cafe-menu/option-group-rules';
import { needsCafePack } from '../cafe/pack-check.ts';
import { unread } from '../http/declared-fields.ts';
import { judgedByEngine, requiredFlag } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { parseCombo, parseGroup, parseGroupIds } from './menu-fields.ts';

/**
 * Used for fields that may be text, null or absent; whether a value will do is left to the engine.
 */
const setting = judgedByEngine<string | null | undefined>();

/** Writing the café's menu, and saying what has run out today. */
export const cafeMenuRoutes = (till: Till) => {
  const { engine } = till;
  const first = needsCafePack(till);

  return [
    route(
      'POST /api/cafe/modifier-groups',
      'manager',
      { first, body: unread<ModifierGroupInput>() },
      ({ actor, body }) => engine.saveModifierGroup({ ...actor, group: parseGroup(body) }),
    ),

    route('POST /api/cafe/combos', 'manager', { first, body: unread<ComboInput>() }, ({ actor, body }) =>
      engine.saveCombo({ ...actor, combo: parseCombo(body) }),
    ),

    route(
      'POST /api/cafe/products/:productId',
      'manager',
      {
        first,
        body: { groupIds: parseGroupIds, allergensFr: setting, allergensAr: setting, station: setting },
      },
      ({ actor, params, body }) => engine.saveCafeProductSettings({ ...actor, ...params, ...body }),
    ),

    route(
      'POST /api/cafe/categories/:categoryId/station',
      'manager',
      { first, body: { station: setting } },
      ({ actor, params, body }) => {
        // An absent station counts as null. The answer then still shows the station, as JSON would
        // drop an undefined one.
        const routing = { ...params, station: body.station ?? null };
        engine.setCafeCategoryStation({ ...actor, ...routing });
        return routing;
      },
    ),

    route(
      'POST /api/cafe/products/:productId/sold-out',
      'auth',
      { first, body: { soldOut: requiredFlag } },
      ({ actor, params, body }) => {
        // Kept apart from the actor and the business date, so that the answer repeats only the
        // product and its flag. The mark is made for the current business date.
        const mark = { ...params, ...body };
        engine.setProductSoldOut({ ...actor, ...mark, businessDate: till.businessDate() });
        return mark;
      },
    ),
  ];
};
