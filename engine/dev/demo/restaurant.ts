/*
 * Turns a new till into a restaurant by HTTP requests alone, one after another. The order matters:
 * the till's answers give the ids that later steps refer to, so ingredients come before options,
 * options before the menu, and the menu before the set meal and the lunch. These ids travel in
 * maps keyed by French name, whose lookup throws on an unknown name. Two sessions are at work, the
 * owner's for the setup and the cashier's for the lunch. A request that fails ends the furnishing,
 * except while the ingredients are taken off sale, which is tried again.
 */
import { createServer } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { SAMPLE_PRODUCTS } from '@kavru/checkout-cli/provisioning/starter-catalogue';
import { IMPLICIT_STATIONS } from '@kavru/domain/cafe/kitchen-stations';
import { newId } from '@kavru/domain/ids-and-hashes';
import { listenNear } from '@kavru/till-server/http/listen';
import { serveLunch } from './restaurant-lunch.ts';
import { AREAS, FORMULE, INGREDIENTS, MENU, OPTION_GROUPS } from './restaurant-menu.ts';
import { addVatRate, IdsByName } from './selling.ts';
import { type Furnished, hireCashier, ownerMovesIn } from './staff.ts';
import { type TillClient, tillClient } from './till-client.ts';

/**
 * 300 tries with 100 ms between them: 299 pauses, so about 30 seconds of waiting on top of the
 * requests themselves.
 */
const CATALOGUE_SYNC_TRIES = 300;
const CATALOGUE_SYNC_PAUSE_MS = 100;

/** A restaurant between lunch and dinner. */
export async function furnishRestaurant(
  tillUrl: string,
  ownerPin: string,
  wantedKitchenPort: number,
): Promise<Furnished> {
  // One client holds one session cookie. With two, the owner stays signed in on the first while
  // the cashier signs in on the second.
  const [call, waiter] = [tillClient(tillUrl), tillClient(tillUrl)];
  // Comes before the other requests because it signs the owner in: they go out with the cookie
  // that this client keeps from here on.
  const ownerSecret = await ownerMovesIn(call, ownerPin, '7, derb des Jasmins, Marrakech');
  await call('POST /api/cafe', { enabled: true });
  await call('POST /api/restaurant', { enabled: true });
  const taxCategoryName = await addVatRate(call, '10');
  await retireSamples(call, taxCategoryName);

  // Options add ingredients and dishes use both, so these three calls cannot change places.
  const ingredients = await stockIngredients(call);
  const groups = await addOptions(call, ingredients);
  const menu = await writeMenu(call, { taxCategoryName, ingredients, groups });
  await addFormule(call, menu);
  await drawFloor(call);

  // Only the ingredients go off sale here. The dishes keep the price that the menu gave them.
  await takeOffSale(call, ingredients);

  const cashier = await hireCashier(call, waiter, 'Karim');
  // Lunch is called out to the kitchen: tickets that no screen has seen would ring the till's alarm.
  await routeStations(call, 'none');
  await serveLunch(waiter, menu);
  // There is no printer here, so kitchen and bar work from the screen.
  const kitchenPort = await freePortNear(wantedKitchenPort);
  // The till is given a definite port, and the caller gets the same number to print as the address
  // of the kitchen screen.
  await call('POST /api/kds/settings', { enabled: true, port: kitchenPort });
  await routeStations(call, 'screen');
  for (const person of [call, waiter]) await person('POST /api/logout', {});
  return { ownerSecret, cashier, kitchenPort };
}

/** A new shop comes with a grocer's articles. */
async function retireSamples(call: TillClient, taxCategoryName: string): Promise<void> {
  // No id is kept from these answers: each article is sent whole under its own sku, with the
  // restaurant's VAT name and active set to false.
  for (const { sku, nameFr, nameAr, unit, unitPrice } of SAMPLE_PRODUCTS) {
    await call('POST /api/products', {
      sku,
      nameFr,
      nameAr,
      unit,
      unitPrice,
      taxCategoryName,
      active: false,
    });
  }
}

/** The till's setting takes no "any port". */
export async function freePortNear(wanted: number): Promise<number> {
  // Binds a throwaway server to learn a port that can be had. The number returned is the one
  // really bound, which may differ from the wanted one.
  const probe = createServer();
  const port = await listenNear(probe, wanted);
  // Waits until the probe has closed, as the till could not listen on the port while the probe
  // still holds it.
  await new Promise((resolve) => probe.close(resolve));
  return port;
}

async function routeStations(call: TillClient, route: 'none' | 'screen'): Promise<void> {
  for (const station of IMPLICIT_STATIONS) await call('POST /api/kds/routes', { station, route });
}

/**
 * Creates the ingredients with their opening stock and cost. The map is keyed by French name, so
 * two ingredients of one name would leave only the later id to recipes and options.
 */
async function stockIngredients(call: TillClient): Promise<IdsByName> {
  const ingredients = new IdsByName();
  for (const [nameFr, nameAr, unit, quantity, unitCost] of INGREDIENTS) {
    const { productId } = await call('POST /api/cafe/ingredients', {
      requestId: newId(),
      nameFr,
      nameAr,
      unit,
      opening: { quantity, unitCost },
    });
    ingredients.set(nameFr, productId);
  }
  return ingredients;
}

/** Among what the outlet sells they would stand at no price. The cloud refuses this until it has heard of them. */
async function takeOffSale(call: TillClient, ingredients: IdsByName): Promise<void> {
  const { outletId } = await call('GET /api/multi', {});
  const changes = [...ingredients.values()].map((productId) => ({
    outletId,
    productId,
    unitPrice: null,
    listed: false,
  }));
  // Asked once, before the loop. Its answer is not taken as proof that the cloud knows the
  // ingredients: only an accepted price change ends the wait.
  await call('POST /api/sync/now', {});
  // Has no end condition of its own: it leaves by the return or by the throw. Each try sends the
  // same full list, and any error counts as "not yet", not just the cloud's refusal.
  for (let tries = 1; ; tries += 1) {
    try {
      await call('POST /api/outlet-prices', { changes });
      return;
    } catch (error) {
      // The 300th failure goes to the caller as it came, so the last reason is the one reported.
      if (tries === CATALOGUE_SYNC_TRIES) throw error;
      await pause(CATALOGUE_SYNC_PAUSE_MS);
    }
  }
}

async function addOptions(call: TillClient, ingredients: IdsByName): Promise<IdsByName> {
  const groups = new IdsByName();
  for (const { single, options, ...names } of OPTION_GROUPS) {
    // A single group demands exactly one choice and preselects its first option. Any other allows
    // from none to all: with four options, minChoices is 0 and maxChoices 4, and nothing is
    // preselected.
    const saved = await call('POST /api/cafe/modifier-groups', {
      ...names,
      minChoices: single ? 1 : 0,
      maxChoices: single ? 1 : options.length,
      options: options.map(([nameFr, nameAr, priceDelta], sortOrder) => ({
        nameFr,
        nameAr,
        priceDelta,
        sortOrder,
        isDefault: single && sortOrder === 0,
      })),
    });
    groups.set(names.nameFr, saved.groupId);
    // Saved options are matched to the table by position, so this counts on the answer keeping the
    // order in which they were sent.
    for (const [place, { optionId }] of saved.options.entries()) {
      // The fourth entry of an option, an ingredient and its quantity, may be absent. Such an
      // option changes the price at most and gets no effect.
      const adds = options[place]?.[3];
      if (!adds) continue;
      const effect = { kind: 'add', ingredientId: ingredients.of(adds[0]), quantity: adds[1] };
      await call('POST /api/cafe/options/:optionId/effects', {
        optionId,
        effects: [{ effectId: newId(), optionId, ...effect }],
      });
    }
  }
  return groups;
}

async function writeMenu(
  call: TillClient,
  made: { taxCategoryName: string; ingredients: IdsByName; groups: IdsByName },
): Promise<IdsByName> {
  const { taxCategoryName, ingredients, groups } = made;
  // Serves two ends: it gives dishes their ids by name, and its size numbers the skus.
  const products = new IdsByName();
  for (const [sortOrder, { course, station, dishes, ...names }] of MENU.entries()) {
    const { categoryId } = await call('POST /api/categories', { ...names, sortOrder });
    await call('POST /api/cafe/categories/:categoryId/station', { categoryId, station });
    await call('POST /api/restaurant/categories/:categoryId/course', { categoryId, course });

    for (const [nameFr, nameAr, unitPrice, recipe, options] of dishes) {
      // The first dish finds an empty map and becomes CARTE-1, the next CARTE-2. Dish names must
      // differ over the whole menu: a repeated name would not enlarge the map, and the dish after
      // it would get the same sku again. The category is referred to by its French name, so it has
      // to be created first.
      const { productId } = await call('POST /api/products', {
        sku: `CARTE-${products.size + 1}`,
        nameFr,
        nameAr,
        unit: 'piece',
        unitPrice,
        categoryName: names.nameFr,
        taxCategoryName,
      });
      products.set(nameFr, productId);
      if (options)
        await call('POST /api/cafe/products/:productId', { productId, groupIds: [groups.of(options)] });
      // The product was created a moment ago, so its recipe starts from version 0. Recipe keys are
      // ingredient names, and one that was not stocked throws here.
      await call('POST /api/cafe/recipes/:productId', {
        productId,
        requestId: newId(),
        baseVersion: 0,
        lines: Object.entries(recipe).map(([ingredient, quantity]) => ({
          recipeLineId: newId(),
          ingredientId: ingredients.of(ingredient),
          quantity,
        })),
      });
    }
  }
  return products;
}

/**
 * Replaces the dish names in each slot by product ids, which is why the menu must be written
 * first. The position of a slot in the table becomes its sortOrder.
 */
async function addFormule(call: TillClient, products: IdsByName): Promise<void> {
  await call('POST /api/cafe/combos', {
    ...FORMULE,
    slots: FORMULE.slots.map(({ dishes, ...names }, sortOrder) => ({
      ...names,
      sortOrder,
      choices: dishes.map((dish) => ({ productId: products.of(dish) })),
    })),
  });
}

/** A new restaurant has its first area already. */
async function drawFloor(call: TillClient): Promise<void> {
  const { areas } = await call('GET /api/restaurant/floor', {});
  for (const [sortOrder, { tables, ...names }] of AREAS.entries()) {
    // Where the till already has an area at this position, its id is sent and that area is saved
    // over. Beyond that areaId is undefined, which JSON leaves out, so the till makes a new area.
    // With one area present, the first entry reuses it and the second adds one.
    const area = { areaId: areas[sortOrder]?.areaId, ...names, sortOrder };
    const { saved: areaId } = await call('POST /api/restaurant/areas', area);
    for (const [label, seats, shape, x, y, w, h] of tables) {
      await call('POST /api/restaurant/tables', { areaId, label, seats, shape, x, y, w, h });
    }
  }
}
