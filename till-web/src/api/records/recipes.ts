/*
 * Derives the café's ingredient, recipe, waste, count and production shapes from the route table;
 * the smaller types are cut out of the larger answers, so they change together.
 */
import type { Answer, Body, Item } from '../routes.ts';

export type Ingredient = Item<Answer<'GET /api/cafe/ingredients'>>;
export type Pack = Item<Ingredient['packs']>;
export type NewIngredient = Body<'POST /api/cafe/ingredients'>;

export type MarginRow = Item<Answer<'GET /api/cafe/recipes'>>;
/** A product's recipe, or what a first one starts from. */
export type RecipeView = Answer<'GET /api/cafe/recipes/:productId'>;
/**
 * Drops the answer whose `recipe` is null from the union, so that `options` and `effects` below
 * can be read without a null check.
 */
export type Recipe = Exclude<RecipeView, { recipe: null }>;
export type RecipeOption = Item<Recipe['options']>;
export type OptionEffect = Item<Recipe['effects']>;

export type WasteDocument = Item<Answer<'GET /api/cafe/waste'>>;
export type CountSheetRow = Item<Answer<'GET /api/cafe/counts/sheet'>>;
export type IngredientCount = Item<Answer<'GET /api/cafe/counts'>>;
export type Variance = Answer<'GET /api/cafe/variance'>;
export type VarianceRow = Item<Variance['rows']>;

export type Preparation = Item<Answer<'GET /api/cafe/preparations'>>;
export type Production = Item<Answer<'GET /api/cafe/productions'>>;
