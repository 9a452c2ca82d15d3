import { withContext, withDb, withDbAndPauses } from '../contexts.ts';
import { getCountSheet, listIngredientCounts } from './counts/count-views.ts';
import { assertNotIngredientCount, postIngredientCount } from './counts/ingredient-count.ts';
import { getVariance } from './counts/variance.ts';
import { getOptionEffects, saveOptionEffects } from './dishes/option-effects.ts';
import { getRecipe, getRecipeDraft } from './dishes/recipe-view.ts';
import { removeRecipe, saveRecipe } from './dishes/save-recipe.ts';
import { createIngredient } from './ingredients/create-ingredient.ts';
import { setIngredient } from './ingredients/ingredient-flag.ts';
import { listIngredients } from './ingredients/ingredient-view.ts';
import { listActivePacks, saveIngredientPacks } from './ingredients/purchase-packs.ts';
import { postIngredientWaste } from './losses/declared-waste.ts';
import { listIngredientWaste } from './losses/waste-document.ts';
import { getPreparation, listPreparations } from './preparations/preparation-view.ts';
import { postProduction } from './preparations/production.ts';
import { listProductions } from './preparations/production-view.ts';
import { removePreparation, savePreparation } from './preparations/save-formula.ts';
import { listRecipeCosts } from './recipe-costs.ts';
import { isOptionSoldOut, optionState, setOptionSoldOut } from './sold-out-options.ts';
import { unitCostFor } from './unit-costs.ts';

export const recipeMethods = {
  listIngredients: withDb(listIngredients),
  createIngredient: withContext(createIngredient),
  setIngredient: withContext(setIngredient),
  listActivePacks: withDb(listActivePacks),
  saveIngredientPacks: withContext(saveIngredientPacks),
  ingredientUnitCost: withDb(unitCostFor),

  listRecipeCosts: withDb(listRecipeCosts),
  getRecipe: withDb(getRecipe),
  getRecipeDraft: withDb(getRecipeDraft),
  saveRecipe: withContext(saveRecipe),
  removeRecipe: withContext(removeRecipe),
  getOptionEffects: withDb(getOptionEffects),
  saveOptionEffects: withContext(saveOptionEffects),

  cafeOptionState: withDb(optionState),
  isOptionSoldOut: withDb(isOptionSoldOut),
  setOptionSoldOut: withContext(setOptionSoldOut),

  listIngredientWaste: withDbAndPauses(listIngredientWaste),
  postIngredientWaste: withContext(postIngredientWaste),

  getCountSheet: withDb(getCountSheet),
  listIngredientCounts: withDb(listIngredientCounts),
  postIngredientCount: withContext(postIngredientCount),
  assertNotIngredientCount: withDb(assertNotIngredientCount),
  getVariance: withDbAndPauses(getVariance),

  listPreparations: withDb(listPreparations),
  getPreparation: withDb(getPreparation),
  savePreparation: withContext(savePreparation),
  removePreparation: withContext(removePreparation),
  listProductions: withDbAndPauses(listProductions),
  postProduction: withContext(postProduction),
};
