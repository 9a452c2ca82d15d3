/*
 * Sends a café's requests about what it stocks, what its products consume and what it produces.
 * Recipes and preparations follow the same pattern: saving and removing share one address, and the
 * field `remove` tells them apart. Products and options are named by an id that fills the path.
 * `hasRecipe` helps a page to read the answers, since a view may come with `recipe: null`.
 */
import { tillRequests } from '../request.ts';
import type { Body } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

type RecipeChange = Body<'POST /api/cafe/recipes/:productId'>;
type FormulaChange = Body<'POST /api/cafe/preparations/:productId'>;
/**
 * What a removal must carry besides the product: an id for the request and the version that the
 * change is based on.
 */
type Removal = { requestId: string; baseVersion: number };

/** Ingredients, recipes, waste, counts and preparations of a café. */
export const recipesApi = {
  ingredients: () => call('GET /api/cafe/ingredients'),
  createIngredient: (request: Body<'POST /api/cafe/ingredients'>) =>
    call('POST /api/cafe/ingredients', request),
  // `productId` comes after the spread, so the argument decides which product is meant, whatever
  // the request holds.
  setIngredient: (productId: string, request: Body<'POST /api/cafe/ingredients/:productId'>) =>
    call('POST /api/cafe/ingredients/:productId', { ...request, productId }),
  savePacks: (productId: string, packs: Body<'POST /api/cafe/ingredients/:productId/packs'>['packs']) =>
    call('POST /api/cafe/ingredients/:productId/packs', { productId, packs }),
  packs: () => call('GET /api/cafe/packs'),

  margins: () => call('GET /api/cafe/recipes'),
  recipe: (productId: string) => call('GET /api/cafe/recipes/:productId', { productId }),
  // The type shuts out the removing variant of the body, so that a save cannot turn into a removal
  // by a stray `remove: true`.
  saveRecipe: (productId: string, request: Exclude<RecipeChange, { remove: true }>) =>
    call('POST /api/cafe/recipes/:productId', { ...request, productId }),
  // Posts to the address that `saveRecipe` uses. `remove: true` stands last so that nothing in
  // `request` can override it.
  removeRecipe: (productId: string, request: Removal) =>
    call('POST /api/cafe/recipes/:productId', { productId, ...request, remove: true }),
  optionEffects: (optionId: string) => call('GET /api/cafe/options/:optionId/effects', { optionId }),
  saveOptionEffects: (optionId: string, request: Body<'POST /api/cafe/options/:optionId/effects'>) =>
    call('POST /api/cafe/options/:optionId/effects', { ...request, optionId }),
  setOptionSoldOut: (optionId: string, soldOut: boolean) =>
    call('POST /api/cafe/options/:optionId/sold-out', { optionId, soldOut }),

  postWaste: (request: Body<'POST /api/cafe/waste'>) => call('POST /api/cafe/waste', request),
  waste: (from: string, to: string) => call('GET /api/cafe/waste', { from, to }),
  countSheet: () => call('GET /api/cafe/counts/sheet'),
  postCount: (request: Body<'POST /api/cafe/counts'>) => call('POST /api/cafe/counts', request),
  counts: () => call('GET /api/cafe/counts'),
  /** Without a count or a period, the latest count against the one before it. */
  variance: (query: { countId?: string } | { from: string; to: string }) =>
    call('GET /api/cafe/variance', query),

  preparations: () => call('GET /api/cafe/preparations'),
  producible: () => call('GET /api/cafe/preparations/producible'),
  savePreparation: (productId: string, request: Exclude<FormulaChange, { remove: true }>) =>
    call('POST /api/cafe/preparations/:productId', { ...request, productId }),
  // The counterpart of `removeRecipe` for preparations, with the same `Removal` fields.
  removePreparation: (productId: string, request: Removal) =>
    call('POST /api/cafe/preparations/:productId', { productId, ...request, remove: true }),
  produce: (request: Body<'POST /api/cafe/productions'>) => call('POST /api/cafe/productions', request),
  productions: (from: string, to: string) => call('GET /api/cafe/productions', { from, to }),
};

/** Whether the answer for a product is its recipe, not only the draft of one. */
export function hasRecipe<View extends object>(view: View): view is Exclude<View, { recipe: null }> {
  // A view without the key `recipe` passes, and so does one with a recipe in it; only `recipe:
  // null` fails. The key is looked for first because some views do not have it.
  return !('recipe' in view) || view.recipe !== null;
}
