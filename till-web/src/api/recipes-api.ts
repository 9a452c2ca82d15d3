/*
 * Gives the café's stock routes a function each, from ingredients and recipes through waste and
 * counts to preparations and what is produced of them. The functions of `recipesApi` send their
 * request through the one shared `call` and hand back its promise; no answer is kept here. Many
 * requests are typed only as `object`, so their fields are not checked where a caller passes them
 * in. Where a request is spread beside an id, the order decides which of the two wins.
 */
import { tillRequests } from './request.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

/** Ingredients, recipes, waste, counts and preparations of a café. */
export const recipesApi = {
  ingredients: () => call('GET /api/cafe/ingredients'),
  createIngredient: (request: object) => call('POST /api/cafe/ingredients', { ...request }),
  // `productId` follows the spread, so the argument wins over a `productId` inside the request.
  setIngredient: (productId: string, request: object) =>
    call('POST /api/cafe/ingredients/:productId', { ...request, productId }),
  savePacks: (productId: string, packs: readonly object[]) =>
    call('POST /api/cafe/ingredients/:productId/packs', { productId, packs }),
  packs: () => call('GET /api/cafe/packs'),

  margins: () => call('GET /api/cafe/recipes'),
  recipe: (productId: string) => call('GET /api/cafe/recipes/:productId', { productId }),
  saveRecipe: (productId: string, request: object) =>
    call('POST /api/cafe/recipes/:productId', { ...request, productId }),
  // Removal uses the same route as saving, told apart by `remove: true`, which comes last so that
  // the request cannot override it. Here a `productId` in the request would win over the argument.
  removeRecipe: (productId: string, request: object) =>
    call('POST /api/cafe/recipes/:productId', { productId, ...request, remove: true }),
  optionEffects: (optionId: string) => call('GET /api/cafe/options/:optionId/effects', { optionId }),
  saveOptionEffects: (optionId: string, request: object) =>
    call('POST /api/cafe/options/:optionId/effects', { ...request, optionId }),
  setOptionSoldOut: (optionId: string, soldOut: boolean) =>
    call('POST /api/cafe/options/:optionId/sold-out', { optionId, soldOut }),

  postWaste: (request: object) => call('POST /api/cafe/waste', { ...request }),
  waste: (from: string, to: string) => call('GET /api/cafe/waste', { from, to }),
  countSheet: () => call('GET /api/cafe/counts/sheet'),
  postCount: (request: object) => call('POST /api/cafe/counts', { ...request }),
  counts: () => call('GET /api/cafe/counts'),
  variance: (query: { countId: string } | { from: string; to: string }) =>
    call('GET /api/cafe/variance', query),

  preparations: () => call('GET /api/cafe/preparations'),
  producible: () => call('GET /api/cafe/preparations/producible'),
  savePreparation: (productId: string, request: object) =>
    call('POST /api/cafe/preparations/:productId', { ...request, productId }),
  // Goes through the saving route with `remove: true` set last, as `removeRecipe` does.
  removePreparation: (productId: string, request: object) =>
    call('POST /api/cafe/preparations/:productId', { productId, ...request, remove: true }),
  produce: (request: object) => call('POST /api/cafe/productions', { ...request }),
  productions: (from: string, to: string) => call('GET /api/cafe/productions', { from, to }),
};

/** Whether a product's recipe view holds a recipe, not only a draft of one. */
export function hasRecipe(view: { recipe: object | null }): boolean {
  // Only `null` means that there is no recipe; an object without any lines would still count as
  // one.
  return view.recipe !== null;
}
