/*
 * Opens a café shop, stocks it with ingredients, gives its coffee three options and a recipe, and
 * returns helpers that change or read the same shop. The order of the setup counts: the option ids
 * exist only once the modifier group is saved, and both the default effect and the coffee's recipe
 * need them. The helpers share the shop's engine, owner and outlet, so whatever one saves, the
 * next one finds.
 */
import type { EffectInput } from '@kavru/checkout-engine/recipes/dishes/effect-rules';
import type { SaveRecipe } from '@kavru/checkout-engine/recipes/dishes/save-recipe';
import type { CreateIngredient } from '@kavru/checkout-engine/recipes/ingredients/create-ingredient';
import { newId } from '@kavru/domain/ids-and-hashes';
import { openCafeShop } from './cafe-shop.ts';

/** Quantities by ingredient. */
type Quantities = Record<string, string>;

/**
 * A café whose coffee is 18 g of `beans` (1 kg at 120) and 200 ml of `milk` (10 l at 8). The option `large` (4.00)
 * takes half as much milk again, `shot` (2.00) adds 9 g of beans, and `oat` (free) by default takes `oatMilk` (2 l at
 * 20) for milk. There is `sugar` too (5 kg at 6), and no `syrup` yet.
 */
export function openRecipeCafe() {
  const shop = openCafeShop();
  const { engine, owner, tenantId } = shop;
  const { outletId } = shop.device;

  // One string serves as request id and French name, and recipes, effects and `stock` refer to the
  // ingredient by it, so each ingredient needs its own.
  const addIngredient = (productId: string, unit: string, more: Partial<CreateIngredient> = {}) =>
    engine.createIngredient({ ...owner, requestId: productId, nameFr: productId, unit, ...more });
  addIngredient('beans', 'kg', { opening: { quantity: '1', unitCost: '120' } });
  addIngredient('milk', 'litre', { opening: { quantity: '10', unitCost: '8' } });
  addIngredient('oatMilk', 'litre', { opening: { quantity: '2', unitCost: '20' } });
  addIngredient('sugar', 'kg', { opening: { quantity: '5', unitCost: '6' } });
  addIngredient('syrup', 'litre');

  // The order matters: the ids are taken by position below, as large, shot and oat.
  const options = [
    { nameFr: 'Grand', priceDelta: '4' },
    { nameFr: 'Dose', priceDelta: '2', maxQuantity: 3 },
    { nameFr: 'Avoine', priceDelta: '0' },
  ];
  const group = engine.saveModifierGroup({
    ...owner,
    group: { nameFr: 'Café', minChoices: 0, maxChoices: 3, options },
  });
  engine.saveCafeProductSettings({
    ...owner,
    productId: 'coffee',
    station: 'bar',
    groupIds: [group.groupId],
  });
  const [large, shot, oat] = group.options.map((option) => option.optionId) as [string, string, string];

  // `more` is spread last, so a caller can replace the new id with a fixed one, as `oat-default`
  // does.
  const effect = (optionId: string, kind: string, more: Partial<EffectInput> = {}): EffectInput => ({
    effectId: newId(),
    optionId,
    kind,
    ...more,
  });
  const linesOf = (quantities: Quantities) =>
    Object.entries(quantities).map(([ingredientId, quantity]) => ({ ingredientId, quantity }));
  /** At the recipe's current version. */
  const recipeRequest = (productId: string, lines: Quantities, effects: EffectInput[] = []): SaveRecipe => ({
    ...owner,
    requestId: newId(),
    productId,
    effects,
    baseVersion: engine.getRecipe(tenantId, outletId, productId)?.version ?? 0,
    lines: linesOf(lines).map((line) => ({ ...line, recipeLineId: newId() })),
  });
  // The version is read anew on each call, 0 when there is no recipe yet, so a test can save the
  // same product repeatedly. Leaving out the effects sends an empty list.
  const saveRecipe = (...recipe: Parameters<typeof recipeRequest>) =>
    engine.saveRecipe(recipeRequest(...recipe));
  const saveFormula = (productId: string, yieldQuantity: string, lines: Quantities, shelfLifeDays?: number) =>
    engine.savePreparation({
      ...owner,
      requestId: newId(),
      productId,
      yieldQuantity,
      shelfLifeDays,
      baseVersion: engine.getPreparation(tenantId, outletId, productId)?.version ?? 0,
      lines: linesOf(lines),
    });

  // Saved on the option itself, not within the coffee's recipe.
  engine.saveOptionEffects({
    ...owner,
    optionId: oat,
    effects: [
      effect(oat, 'replace', {
        effectId: 'oat-default',
        targetIngredientId: 'milk',
        ingredientId: 'oatMilk',
      }),
    ],
  });
  // Amounts are in the ingredient's own unit, kg or litre: `large` makes 0.2 × 1.5 = 0.3 l of
  // milk, `shot` makes 0.018 + 0.009 = 0.027 kg of beans.
  saveRecipe('coffee', { beans: '0.018', milk: '0.2' }, [
    effect(large, 'scale', { targetIngredientId: 'milk', factor: '1.5' }),
    effect(shot, 'add', { ingredientId: 'beans', quantity: '0.009' }),
  ]);

  // Answers in the order of the ids given.
  const stock = (...productIds: string[]) =>
    productIds.map((id) => engine.getStockOnHand(tenantId, outletId, id));
  return {
    ...shop,
    outletId,
    large,
    shot,
    oat,
    addIngredient,
    effect,
    recipeRequest,
    saveRecipe,
    saveFormula,
    stock,
  };
}
