/*
 * Builds the house the other modules play in: a shop with catalogue, promotions, menu, recipes,
 * customers and tables, and a running till. The tables of articles, rates and promotions are
 * exported, so what is written into the shop can also be reckoned with outside it. The order of
 * writing matters, since the menu needs the products and the recipes need the option ids the menu
 * gives. What `openHouse` returns is shared by the steps: the seeded throws, and `get` and `post`,
 * which go through one `ask` that checks the answer.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct, addPromotion, addTax } from '@kavru/tests/support/catalogue';
import { dice } from '@kavru/tests/support/dice';
import { insertRow } from '@kavru/tests/support/rows';
import type { Answer } from '@kavru/tests/support/screen';
import { addCustomer, openSellingShop, type SellingShop, usePoints } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { ROUTE_MODULES } from '@kavru/till-server/route-modules';
import { written } from './arithmetic.ts';

// A restaurant that also sells over the counter. Prices are in its smallest coin, and chosen to divide badly.

export type Json = Answer['body'];
/**
 * By ingredient, in thousandths: `written(18n, 3)` makes the beans of a coffee 0.018 kg.
 */
export type Quantities = Record<string, bigint>;

/**
 * `price` is in coins, not in hundredths. Without `course` the category gets course 0, and without
 * `recipe` no recipe is saved.
 */
interface Article {
  price: bigint;
  tax: 'meals' | 'goods' | 'books';
  course?: number;
  recipe?: Quantities;
}

export const ARTICLES: Record<string, Article> = {
  coffee: { price: 1233n, tax: 'meals', course: 0, recipe: { beans: 18n, milk: 200n } },
  salad: { price: 3599n, tax: 'meals', course: 1, recipe: { sauce: 35n } },
  tajine: { price: 8551n, tax: 'meals', course: 2, recipe: { lamb: 333n, sauce: 70n } },
  cake: { price: 2997n, tax: 'goods', course: 3 },
  soda: { price: 777n, tax: 'goods' },
  olives: { price: 4999n, tax: 'goods' },
  cookbook: { price: 14_995n, tax: 'books' },
};
export const WEIGHED = 'olives';
export const BY_LOT = 'cake';
/**
 * Sauce is not among them: it is made from milk and lamb.
 */
export const BOUGHT = ['beans', 'milk', 'oat', 'lamb', 'cake', 'soda', 'olives', 'cookbook'];
export const INGREDIENTS = ['beans', 'milk', 'oat', 'lamb', 'sauce'];
/** One batch, for a litre. */
export const SAUCE: Quantities = { milk: 700n, lamb: 125n };
export const CUSTOMERS = ['awa', 'omar'];
export const FIRST_POINTS = 10_000_000n;

export const RATES = { meals: '10', goods: '20', books: '7' };
/** Where prices include the tax. */
export const MEAL_RATES: Record<string, string> = { emporter: '5.5', livraison: '14' };
/**
 * Bigints are coins and strings are percentages. Three sodas cost 2000 coins instead of 3 * 777 =
 * 2331.
 */
export const PROMOTIONS = {
  saladPercent: '33.33',
  threeSodas: 2000n,
  basketFrom: 60_000n,
  basketPercent: '7',
};
/**
 * The upcharge is for the tajine, which brings the set to 4199 + 301 = 4500 coins.
 */
export const FORMULE = { price: 4199n, upcharge: 301n };
/** Of the coffee. `shot` adds 9 g of beans, and `oat` takes the place of the milk. */
export const OPTIONS = { shot: 251n, oat: 0n, small: -199n };
export type Option = keyof typeof OPTIONS;

export interface Setting {
  currency: string;
  taxIncluded: boolean;
  seed: number;
}

/**
 * A body with one of these ids can be sent twice, as the till knows the repeat by it.
 */
const OWN_IDS = [
  'requestId',
  'checkoutId',
  'returnId',
  'expenseId',
  'movementId',
  'receiptId',
  'paymentId',
  'invoiceId',
];

export type House = Awaited<ReturnType<typeof openHouse>>;

export async function openHouse({ currency, taxIncluded, seed }: Setting) {
  const shop = openSellingShop({}, currency);
  // Amounts are in hundredths. The CFA franc has no smaller coin, so one coin is 100 there: a
  // coffee of 1233 coins is 12.33 MAD or 1233 XOF.
  const coin = currency === 'XOF' ? 100n : 1n;
  const price = (coins: bigint) => written(coins * coin);
  writeCatalogue(shop, taxIncluded, price);
  const menu = writeMenu(shop, taxIncluded, price);
  writeRecipes(shop, menu.optionIds);
  for (const customer of CUSTOMERS) {
    // Tenders draw on credit and points without asking what is left, so both start high.
    addCustomer(shop, customer, { credit_ceiling: '100000000' });
    usePoints(shop, customer, Number(FIRST_POINTS));
  }
  const { areaId } = shop.engine.listFloor(shop.tenantId).areas[0]!;
  const table = { ...shop.owner, areaId, seats: 4, shape: 'square', y: 0, w: 1, h: 1 } as const;
  // Side by side in one row, each one wide, so that none overlap.
  const tables = [0, 1, 2, 3, 4, 5].map(
    (x) => shop.engine.saveTable({ ...table, label: `T${x}`, x }).tableId,
  );

  const till = await openTill(shop, ROUTE_MODULES);
  // The same seed gives the same throws as long as the steps throw in the same order; an extra
  // throw shifts what comes after.
  const throws = dice(seed);
  const staff = [shop.owner, shop.addStaff('admin')];
  /** Null when it is refused with one of the given codes. */
  const ask = async (route: string, body?: object, mayRefuse: readonly string[] = []): Promise<Json> => {
    // Either of the two may post, while reading is left to the owner.
    const caller = body ? throws.oneOf(staff) : shop.owner;
    const answer = await till.call(caller, route, body);
    // Now and then the answer is lost, and what carries an id is sent again.
    if (answer.status === 200 && OWN_IDS.some((id) => body && id in body) && throws.chance(15)) {
      // The repeat must succeed, but the first answer is the one returned. Callers book once, so a
      // repeat that counted twice would make the till and the ledger differ.
      const again = await till.call(caller, route, body);
      if (again.status !== 200) throw new Error(`${route}, sent again: ${JSON.stringify(again.body)}`);
    }
    if (answer.status === 200) return answer.body;
    // A refusal the caller did not name is an error and stops the run.
    if (mayRefuse.includes(answer.body.error)) return null;
    throw new Error(`${route} ${JSON.stringify(body)}: ${answer.status} ${JSON.stringify(answer.body)}`);
  };
  return {
    shop,
    till,
    throws,
    coin,
    taxIncluded,
    tables,
    ...menu,
    hasMobileMoney: currency === 'XOF',
    get: (path: string, ...mayRefuse: string[]) => ask(`GET ${path}`, undefined, mayRefuse),
    post: (path: string, body: object, ...mayRefuse: string[]) => ask(`POST ${path}`, body, mayRefuse),
    /** Some money that the drawer can hold. */
    someMoney: (mostCoins: number) => BigInt(throws.whole(1, mostCoins)) * coin,
    /** Casablanca is an hour ahead in January, Dakar is not. */
    today: () => new Date(Date.now() + (currency === 'MAD' ? 3_600_000 : 0)).toISOString().slice(0, 10),
  };
}

function writeCatalogue(shop: SellingShop, taxIncluded: boolean, price: (coins: bigint) => string): void {
  const { engine, db, owner, tenantId } = shop;
  engine.setCafeSetting({ ...owner, enabled: true });
  engine.setRestaurantSetting({ ...owner, enabled: true, coversPrompt: 'optional' });
  // The book is always priced the other way, so that baskets mix the two.
  for (const [tax, rate] of Object.entries(RATES)) addTax(shop, tax, rate, taxIncluded !== (tax === 'books'));
  // Eating in keeps the 10 of RATES; taking away is 5.5 and delivery 14.
  if (taxIncluded) engine.setTaxCategoryModeRates({ ...owner, taxCategoryId: 'meals', rates: MEAL_RATES });
  for (const [name, article] of Object.entries(ARTICLES)) {
    insertRow(db, 'category', { category_id: name, tenant_id: tenantId, name_fr: name });
    engine.setCategoryCourse({ ...owner, categoryId: name, course: article.course ?? 0 });
    addProduct(shop, name, {
      unitPrice: price(article.price),
      tax_category_id: article.tax,
      category_id: name,
      track_lots: Number(name === BY_LOT),
      unit: name === WEIGHED ? 'kg' : 'piece',
    });
  }
  addPromotion(shop, { target_kind: 'product', target_id: 'salad', value: PROMOTIONS.saladPercent });
  addPromotion(shop, {
    kind: 'multi_buy',
    target_kind: 'product',
    target_id: 'soda',
    buy_qty: 3,
    value: price(PROMOTIONS.threeSodas),
  });
  addPromotion(shop, {
    kind: 'basket_threshold',
    threshold: price(PROMOTIONS.basketFrom),
    basket_kind: 'percent',
    value: PROMOTIONS.basketPercent,
  });
}

function writeMenu({ engine, owner }: SellingShop, taxIncluded: boolean, price: (coins: bigint) => string) {
  const options = Object.entries(OPTIONS).map(([nameFr, delta]) => ({
    nameFr,
    priceDelta: price(delta),
    maxQuantity: 2,
  }));
  // Three options of at most 2 each make 6, so whatever `someLines` draws fits under maxChoices.
  const group = engine.saveModifierGroup({
    ...owner,
    group: { nameFr: 'Café', minChoices: 0, maxChoices: 6, options },
  });
  engine.saveCafeProductSettings({
    ...owner,
    productId: 'coffee',
    station: 'bar',
    groupIds: [group.groupId],
  });
  const slots = [
    { nameFr: 'Boisson', choices: [{ productId: 'coffee' }, { productId: 'soda' }] },
    {
      nameFr: 'Plat',
      choices: [{ productId: 'salad' }, { productId: 'tajine', upcharge: price(FORMULE.upcharge) }],
    },
  ];
  return {
    optionIds: Object.fromEntries(group.options.map((one) => [one.nameFr, one.optionId])) as Record<
      Option,
      string
    >,
    /** Only prices that include the tax can make one. */
    formule: taxIncluded
      ? engine.saveCombo({ ...owner, combo: { nameFr: 'Midi', price: price(FORMULE.price), slots } })
      : null,
  };
}

function writeRecipes({ engine, owner }: SellingShop, optionIds: Record<Option, string>): void {
  const linesOf = (quantities: Quantities) =>
    Object.entries(quantities).map(([ingredientId, quantity]) => ({
      ingredientId,
      quantity: written(quantity, 3),
    }));
  // A function, because each first save needs a requestId of its own; baseVersion 0 says nothing
  // was saved before.
  const first = () => ({ ...owner, requestId: newId(), baseVersion: 0 });
  for (const name of INGREDIENTS)
    engine.createIngredient({ ...owner, requestId: name, nameFr: name, unit: 'kg' });
  // Comes after the ingredients it is made of and before the recipes that use it.
  engine.savePreparation({ ...first(), productId: 'sauce', yieldQuantity: '1', lines: linesOf(SAUCE) });
  // An `add` brings its own quantity, while the `replace` names a target and gives none.
  const ofCoffee = [
    { effectId: newId(), optionId: optionIds.shot, kind: 'add', ingredientId: 'beans', quantity: '0.009' },
    {
      effectId: newId(),
      optionId: optionIds.oat,
      kind: 'replace',
      targetIngredientId: 'milk',
      ingredientId: 'oat',
    },
  ];
  for (const [productId, { recipe }] of Object.entries(ARTICLES)) {
    if (!recipe) continue;
    const lines = linesOf(recipe).map((line) => ({ ...line, recipeLineId: newId() }));
    engine.saveRecipe({ ...first(), productId, lines, effects: productId === 'coffee' ? ofCoffee : [] });
  }
}
