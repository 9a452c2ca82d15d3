import { reads, readsWithPauses, writes } from '../contexts.ts';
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
  listIngredients: reads(listIngredients),
  createIngredient: writes(createIngredient),
  setIngredient: writes(setIngredient),
  listActivePacks: reads(listActivePacks),
  saveIngredientPacks: writes(saveIngredientPacks),
  ingredientUnitCost: reads(unitCostFor),

  listRecipeCosts: reads(listRecipeCosts),
  getRecipe: reads(getRecipe),
  getRecipeDraft: reads(getRecipeDraft),
  saveRecipe: writes(saveRecipe),
  removeRecipe: writes(removeRecipe),
  getOptionEffects: reads(getOptionEffects),
  saveOptionEffects: writes(saveOptionEffects),

  cafeOptionState: reads(optionState),
  isOptionSoldOut: reads(isOptionSoldOut),
  setOptionSoldOut: writes(setOptionSoldOut),

  listIngredientWaste: readsWithPauses(listIngredientWaste),
  postIngredientWaste: writes(postIngredientWaste),

  getCountSheet: reads(getCountSheet),
  listIngredientCounts: reads(listIngredientCounts),
  postIngredientCount: writes(postIngredientCount),
  assertNotIngredientCount: reads(assertNotIngredientCount),
  getVariance: readsWithPauses(getVariance),

  listPreparations: reads(listPreparations),
  getPreparation: reads(getPreparation),
  savePreparation: writes(savePreparation),
  removePreparation: writes(removePreparation),
  listProductions: readsWithPauses(listProductions),
  postProduction: writes(postProduction),
};
