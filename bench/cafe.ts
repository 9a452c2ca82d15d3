import type { SaleLineRequest, SaleRequest } from '@kavru/checkout-engine/basket/requests';
import { newId } from '@kavru/domain/ids-and-hashes';
import { type BenchShop, openShop, ownerOf, saleOf } from './shop.ts';

/** A shop that is a café and a restaurant as well, before its first shift. `productIds` stay the goods of its shelves. */
export interface BenchCafe extends BenchShop {
  /** Each has a recipe of two ingredients, and may be ordered with one of the options. */
  dishIds: string[];
  optionIds: string[];
  ingredientIds: string[];
  tableIds: string[];
  customerIds: string[];
  supplierIds: string[];
  /** The kitchen's tablet, which shows both stations. */
  screenId: string;
}

const SIZE = {
  goods: 1000,
  soldOut: 20,
  dishes: 40,
  ingredients: 20,
  tables: 20,
  customers: 500,
  suppliers: 10,
};
const STATIONS = ['bar', 'cuisine'];

export function times<Item>(count: number, make: (index: number) => Item): Item[] {
  return Array.from({ length: count }, (_, index) => make(index));
}

export function anyOf<Item>(items: readonly Item[]): Item {
  return items[Math.floor(Math.random() * items.length)]!;
}

export function openCafe(): BenchCafe {
  const shop = openShop(SIZE.goods + SIZE.dishes);
  const { engine, tenantId, productIds } = shop;
  const owner = ownerOf(shop);
  // In Senegal, since a till has the page of mobile money only where people pay by telephone.
  engine.closeShift({ ...owner, countedCash: '500' });
  const senegal = { outletId: owner.outletId, outletTimeZone: null, outletVersion: 0, tenantCountry: 'SN' };
  engine.applyCloudLocale(tenantId, owner.deviceId, senegal);
  engine.setCafeSetting({ ...owner, enabled: true });
  engine.setRestaurantSetting({ ...owner, enabled: true, coversPrompt: 'optional' });
  engine.setLoyaltyProgram({ ...owner, enabled: true, pointsPerMad: '1' });
  engine.setTipSetting({ ...owner, enabled: true });
  // Both make their defaults when they are first asked.
  engine.listMoneyAccounts(tenantId);
  engine.listExpenseCategories(tenantId);

  const dishIds = productIds.splice(SIZE.goods);
  // A few goods have run out. The others last for the year.
  productIds.splice(0, SIZE.soldOut);
  for (const productId of productIds) {
    engine.receiveStock({ ...owner, productId, quantity: '100000', unitCost: '7' });
  }
  const { areaId } = engine.listFloor(tenantId).areas[0]!;
  const table = { ...owner, areaId, seats: 4, shape: 'square', w: 1, h: 1 } as const;
  return {
    ...shop,
    dishIds,
    ...writeMenu(shop, dishIds),
    tableIds: times(
      SIZE.tables,
      (n) => engine.saveTable({ ...table, label: `T${n}`, x: n % 5, y: Math.floor(n / 5) }).tableId,
    ),
    customerIds: times(SIZE.customers, (n) => {
      const { customerId } = engine.createCustomer({ ...owner, displayName: `Client ${n}` });
      engine.setCreditCeiling({ ...owner, customerId, ceiling: '1000000' });
      return customerId;
    }),
    supplierIds: times(
      SIZE.suppliers,
      (n) => engine.createSupplier({ ...owner, displayName: `Fournisseur ${n}` }).supplierId,
    ),
    screenId: pairScreen(shop),
  };
}

function writeMenu(shop: BenchShop, dishIds: string[]) {
  const { engine } = shop;
  const owner = ownerOf(shop);
  const ingredientIds = times(SIZE.ingredients, (n) => {
    const requestId = newId();
    const opening = { quantity: '100000', unitCost: '20' };
    engine.createIngredient({ ...owner, requestId, nameFr: `Ingrédient ${n}`, unit: 'kg', opening });
    return requestId;
  });
  const options = ['Grand', 'Double', 'Maison'].map((nameFr) => ({ nameFr, priceDelta: '2' }));
  const group = engine.saveModifierGroup({
    ...owner,
    group: { nameFr: 'Au choix', minChoices: 0, maxChoices: 1, options },
  });
  const optionIds = group.options.map(({ optionId }) => optionId);

  for (const [n, productId] of dishIds.entries()) {
    const station = STATIONS[n % STATIONS.length]!;
    engine.saveCafeProductSettings({ ...owner, productId, station, groupIds: [group.groupId] });
    const used = times(2, (place) => ingredientIds[(n + place) % ingredientIds.length]!);
    const more = { kind: 'scale', targetIngredientId: used[0]!, factor: '1.5' };
    engine.saveRecipe({
      ...owner,
      requestId: newId(),
      productId,
      baseVersion: 0,
      lines: used.map((ingredientId) => ({ recipeLineId: newId(), ingredientId, quantity: '0.05' })),
      effects: optionIds.map((optionId) => ({ ...more, effectId: newId(), optionId })),
    });
  }
  return { ingredientIds, optionIds };
}

function pairScreen(shop: BenchShop): string {
  const { engine } = shop;
  const owner = ownerOf(shop);
  engine.setKdsSetting({ ...owner, enabled: true });
  const { code } = engine.issueKdsPairingCode({
    ...owner,
    kind: 'kitchen',
    label: 'Passe',
    stations: STATIONS,
  });
  const { screenId } = engine.pairKdsScreen({ ...owner, code });
  engine.confirmKdsScreen({ ...owner, screenId, addresses: [] });
  for (const station of STATIONS) engine.setKdsStationRoute({ ...owner, station, route: 'screen' });
  return screenId;
}

/** Different dishes for both stations, each with an option. */
export function dishes({ dishIds, optionIds }: BenchCafe, count: number): SaleLineRequest[] {
  const from = Math.floor(Math.random() * (dishIds.length - count));
  return dishIds
    .slice(from, from + count)
    .map((productId) => ({ productId, quantity: '1', modifiers: [{ optionId: anyOf(optionIds) }] }));
}

/** Ordered at the counter and paid now. */
export function orderOf(cafe: BenchCafe, lines = 5): SaleRequest {
  return { ...saleOf(cafe), lines: dishes(cafe, lines), cafeOrder: { mode: 'emporter', requestId: newId() } };
}

/** What the kitchen's tablet gets: all its cards, or those that changed after a cursor. */
export function kitchenFeed({ engine, tenantId, screenId }: BenchCafe, since?: number) {
  return engine.kdsFeed({ screen: { tenantId, screenId }, since, epoch: 'bench', feedEpoch: 'bench' }).feed;
}
