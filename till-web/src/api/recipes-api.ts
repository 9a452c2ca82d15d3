import { queryString, tillRequests } from './request.ts';

const { get, post } = tillRequests({ sessionAware: false, announcing: true });
const id = encodeURIComponent;

/**
 * Ingredients, recipes, waste, counts and preparations of a café. The engine answers its own records; the screens
 * that show them name their types.
 */
export const recipesApi = {
  ingredients: <Answer>() => get<Answer>('/api/cafe/ingredients'),
  createIngredient: <Answer>(request: object) => post<Answer>('/api/cafe/ingredients', request),
  setIngredient: <Answer>(productId: string, request: object) =>
    post<Answer>(`/api/cafe/ingredients/${id(productId)}`, request),
  savePacks: <Answer>(productId: string, packs: readonly object[]) =>
    post<Answer>(`/api/cafe/ingredients/${id(productId)}/packs`, { packs }),
  packs: <Answer>() => get<Answer>('/api/cafe/packs'),

  margins: <Answer>() => get<Answer>('/api/cafe/recipes'),
  recipe: <Answer>(productId: string) => get<Answer>(`/api/cafe/recipes/${id(productId)}`),
  saveRecipe: <Answer>(productId: string, request: object) =>
    post<Answer>(`/api/cafe/recipes/${id(productId)}`, request),
  removeRecipe: <Answer>(productId: string, request: object) =>
    post<Answer>(`/api/cafe/recipes/${id(productId)}`, { ...request, remove: true }),
  optionEffects: <Answer>(optionId: string) => get<Answer>(`/api/cafe/options/${id(optionId)}/effects`),
  saveOptionEffects: <Answer>(optionId: string, request: object) =>
    post<Answer>(`/api/cafe/options/${id(optionId)}/effects`, request),
  setOptionSoldOut: <Answer>(optionId: string, soldOut: boolean) =>
    post<Answer>(`/api/cafe/options/${id(optionId)}/sold-out`, { soldOut }),

  postWaste: <Answer>(request: object) => post<Answer>('/api/cafe/waste', request),
  waste: <Answer>(from: string, to: string) => get<Answer>(`/api/cafe/waste${queryString({ from, to })}`),
  countSheet: <Answer>() => get<Answer>('/api/cafe/counts/sheet'),
  postCount: <Answer>(request: object) => post<Answer>('/api/cafe/counts', request),
  counts: <Answer>() => get<Answer>('/api/cafe/counts'),
  variance: <Answer>(query: { countId: string } | { from: string; to: string }) =>
    get<Answer>(`/api/cafe/variance${queryString(query)}`),

  preparations: <Answer>() => get<Answer>('/api/cafe/preparations'),
  producible: <Answer>() => get<Answer>('/api/cafe/preparations/producible'),
  savePreparation: <Answer>(productId: string, request: object) =>
    post<Answer>(`/api/cafe/preparations/${id(productId)}`, request),
  removePreparation: <Answer>(productId: string, request: object) =>
    post<Answer>(`/api/cafe/preparations/${id(productId)}`, { ...request, remove: true }),
  produce: <Answer>(request: object) => post<Answer>('/api/cafe/productions', request),
  productions: <Answer>(from: string, to: string) =>
    get<Answer>(`/api/cafe/productions${queryString({ from, to })}`),
};

/** Whether a product's recipe view holds a recipe, not only a draft of one. */
export function hasRecipe(view: { recipe: object | null }): boolean {
  return view.recipe !== null;
}
