import { useApiData } from '../api/api-data.ts';
import { recipesApi } from '../api/calls/recipes-api.ts';
import { useSession } from '../api/session.ts';
import { useCafeMenu } from '../cafe-menu/use-cafe-menu.ts';

export type CafeCatalogue = ReturnType<typeof useCafeCatalogue>;

/** What a café knows of its products besides. What cannot be read, for want of a right too, is simply not shown. */
export function useCafeCatalogue() {
  const isCafe = useSession().me.cafe?.enabled === true;
  const menu = useCafeMenu();
  const recipes = useApiData(async () => (isCafe ? readRecipes() : undefined), [isCafe]);
  return { menu: menu.data, reloadMenu: menu.reload, recipes: recipes.data, reloadRecipes: recipes.reload };
}

async function readRecipes() {
  const [margins, ingredients] = await Promise.all([recipesApi.margins(), recipesApi.ingredients()]);
  return { margins: byProduct(margins), ingredients: byProduct(ingredients) };
}

function byProduct<Row extends { productId: string }>(rows: readonly Row[]): ReadonlyMap<string, Row> {
  return new Map(rows.map((row) => [row.productId, row]));
}
