import { needsCafePack } from '../cafe/pack-check.ts';
import { unread } from '../http/declared-fields.ts';
import { requiredFlag, whenSent } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import {
  effectList,
  type NewIngredientBody,
  packList,
  type RecipeBody,
  type RecipeRemovalBody,
  readNewIngredient,
  readRecipeChange,
} from './recipe-requests.ts';

/** What a café's dishes are made of: ingredients and their packs, recipes, and what options change in them. */
export const recipeRoutes = (till: Till) => {
  const { engine, config, businessDate } = till;
  const { tenantId, outletId } = config;
  const first = needsCafePack(till);

  return [
    route('GET /api/cafe/ingredients', 'manager', () => engine.listIngredients(tenantId, outletId)),

    route(
      'POST /api/cafe/ingredients',
      'manager',
      { first, body: unread<NewIngredientBody>() },
      ({ actor, body }) => engine.createIngredient({ ...actor, ...readNewIngredient(body) }),
    ),

    route(
      'POST /api/cafe/ingredients/:productId',
      'manager',
      { first, body: { ingredient: requiredFlag, sellable: whenSent(requiredFlag) } },
      ({ actor, params, body }) => engine.setIngredient({ ...actor, ...params, ...body }),
    ),

    route(
      'POST /api/cafe/ingredients/:productId/packs',
      'manager',
      { first, body: { packs: packList } },
      ({ actor, params, body }) => engine.saveIngredientPacks({ ...actor, ...params, ...body }),
    ),

    route('GET /api/cafe/packs', 'auth', () => engine.listActivePacks(tenantId)),

    route('GET /api/cafe/recipes', 'manager', () => engine.listRecipeCosts(tenantId)),

    route('GET /api/cafe/recipes/:productId', 'manager', ({ params: { productId } }) => {
      const view =
        engine.getRecipe(tenantId, outletId, productId) ??
        engine.getRecipeDraft(tenantId, outletId, productId);
      if (!view) throw new HttpError(404, 'product_not_found', `product ${productId} not found`);
      return view;
    }),

    route(
      'POST /api/cafe/recipes/:productId',
      'manager',
      { first, body: unread<RecipeBody | RecipeRemovalBody>() },
      ({ actor, params, body }) => {
        const { change, recipe } = readRecipeChange(body);
        const request = { ...actor, ...params, ...change };
        return recipe ? engine.saveRecipe({ ...request, ...recipe }) : engine.removeRecipe(request);
      },
    ),

    route('GET /api/cafe/options/:optionId/effects', 'manager', ({ params }) =>
      engine.getOptionEffects(tenantId, params.optionId),
    ),

    route(
      'POST /api/cafe/options/:optionId/effects',
      'manager',
      { first, body: { effects: effectList } },
      ({ actor, params, body }) =>
        engine.saveOptionEffects({ ...actor, ...params, effects: body.effects ?? [] }),
    ),

    route(
      'POST /api/cafe/options/:optionId/sold-out',
      'auth',
      { first, body: { soldOut: requiredFlag } },
      ({ actor, params: { optionId }, body }) => {
        if (engine.cafeOptionState(tenantId, optionId) === 'unknown') {
          throw new HttpError(404, 'cafe_option_not_found', `option ${optionId} not found`);
        }
        engine.setOptionSoldOut({ ...actor, ...body, optionId, businessDate: businessDate() });
      },
    ),
  ];
};
