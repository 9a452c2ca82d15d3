/*
 * Sets up a café on a till and deals out random dishes whose price and ingredient use are known
 * without asking that till. The menu is written twice: as plain numbers in dirhams, grams and
 * millilitres, and as products, options and recipes that the engine gets in kilograms and litres.
 * The two must be changed together, since the first is what the till's answers are held against.
 * Names join them: a dish's product and options lead through the returned map to the till's ids.
 */
import { randomInt } from 'node:crypto';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { ReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import {
  DEFAULT_KITCHEN_SETTINGS,
  parseKitchenSettings,
  saveKitchenSettings,
} from '@kavru/till-server/printing/settings/kitchen-settings';
import { addProduct, type TillData } from './till-to-kill.ts';

/**
 * Each name is also the ingredient's id in recipes, effects and stock queries, so renaming one
 * here means renaming it there.
 */
export const INGREDIENTS = ['beans', 'milk', 'oatMilk', 'flour'] as const;
type Ingredient = (typeof INGREDIENTS)[number];
/** Kilograms or litres of each. */
export const OPENING_STOCK = 10_000;

export interface Dish {
  product: 'Latte' | 'Msemen';
  options: string[];
  dirhams: number;
  /** Grams and millilitres. */
  takes: Partial<Record<Ingredient, number>>;
}

/** What the guests order, with price and ingredients worked out by hand from the menu below. */
const DISHES: Dish[] = [
  { product: 'Latte', options: [], dirhams: 12, takes: { beans: 18, milk: 200 } },
  { product: 'Latte', options: ['Grand'], dirhams: 16, takes: { beans: 18, milk: 300 } },
  { product: 'Latte', options: ['Avoine'], dirhams: 13, takes: { beans: 18, oatMilk: 200 } },
  { product: 'Latte', options: ['Grand', 'Dose'], dirhams: 18, takes: { beans: 27, milk: 300 } },
  { product: 'Msemen', options: [], dirhams: 7, takes: { flour: 90, milk: 15 } },
];

/**
 * The upper bound of randomInt is exclusive, so the index stays within the list.
 */
export const someDish = (): Dish => DISHES[randomInt(DISHES.length)]!;

/** The ids of products and options, by their names. */
export type Menu = ReadonlyMap<string, string>;

/** Makes a café of the till: the bar makes the latte and the kitchen the msemen, and both print on one printer. */
export function openCafe(data: TillData, { host, port }: ReceiptPrinter): Menu {
  const { engine, config, owner } = data;
  engine.setCafeSetting({ ...owner, enabled: true });
  engine.openShift({ ...owner, scope: config, openingFloat: '100' });
  const printer = { enabled: true, host, port };
  const stations = { bar: printer, cuisine: printer };
  saveKitchenSettings(config.dbPath, parseKitchenSettings({ stations }, DEFAULT_KITCHEN_SETTINGS));

  for (const name of INGREDIENTS) {
    const opening = { quantity: String(OPENING_STOCK), unitCost: '10' };
    // The pattern ignores case so that "oatMilk" is measured in litres too.
    const unit = /milk/i.test(name) ? 'litre' : 'kg';
    engine.createIngredient({ ...owner, requestId: name, nameFr: name, unit, opening });
  }
  const options = [
    { nameFr: 'Grand', priceDelta: '4' },
    { nameFr: 'Dose', priceDelta: '2' },
    { nameFr: 'Avoine', priceDelta: '1' },
  ];
  const group = engine.saveModifierGroup({
    ...owner,
    group: { nameFr: 'Façon', minChoices: 0, maxChoices: 3, options },
  });
  // Starts with the options alone, because the effects below look up their ids in it. Products
  // join at the end, so a product must not share a name with an option.
  const menu = new Map(group.options.map(({ nameFr, optionId }) => [nameFr, optionId]));
  const effectOf = (option: string) => ({ effectId: newId(), optionId: menu.get(option)! });

  const latte = addProduct(data, 'Latte', '12.00');
  engine.saveCafeProductSettings({ ...owner, productId: latte, station: 'bar', groupIds: [group.groupId] });
  // With Grand and Dose the milk is 0.2 x 1.5 = 0.3 litres and the beans 0.018 + 0.009 = 0.027 kg,
  // at 12 + 4 + 2 = 18 dirhams, as the list of dishes says.
  engine.saveRecipe({
    ...recipeOf(data, latte, { beans: '0.018', milk: '0.2' }),
    effects: [
      { ...effectOf('Grand'), kind: 'scale', targetIngredientId: 'milk', factor: '1.5' },
      { ...effectOf('Dose'), kind: 'add', ingredientId: 'beans', quantity: '0.009' },
      { ...effectOf('Avoine'), kind: 'replace', targetIngredientId: 'milk', ingredientId: 'oatMilk' },
    ],
  });
  const msemen = addProduct(data, 'Msemen', '7.00');
  engine.saveRecipe({ ...recipeOf(data, msemen, { flour: '0.09', milk: '0.015' }), effects: [] });
  return menu.set('Latte', latte).set('Msemen', msemen);
}

/**
 * Base version 0 fits only a product that has no recipe yet. The effects are left to the caller.
 */
function recipeOf({ owner }: TillData, productId: string, takes: Partial<Record<Ingredient, string>>) {
  const lines = Object.entries(takes).map(([ingredientId, quantity]) => ({
    recipeLineId: newId(),
    ingredientId,
    quantity,
  }));
  return { ...owner, requestId: newId(), productId, baseVersion: 0, lines };
}
