import type { CloudCombo, CloudMenu, CloudOptionGroup } from '@kavru/domain/cloud-menu/document';
import { storedAmount } from '@kavru/domain/money';
import { type Component, productsOf, readComponents } from '../../cafe-menu/combos.ts';
import { routingValues } from '../../cafe-menu/stations.ts';
import { categoryKey, listCategories } from '../../catalogue/categories.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import { isSellable } from '../menu.ts';
import { type EntryChanges, foreignIdsIn, type MenuPlan, planMenu } from './menu-rows.ts';

// The back office writes one menu for all tills. What does not fit this one is left out and reported, never refused:
// a refusal would come again at every round, and the menu would never arrive.

type Counts = Record<'added' | 'updated' | 'deactivated', number>;

export interface CloudMenuSummary {
  groups: Counts;
  options: Counts;
  /** `keptInactive` holds the ids of those that the back office offers and this till cannot sell. */
  combos: Counts & { keptInactive: string[] };
  products: { updated: number; cleared: number; skipped: number };
  categories: { set: number; skipped: string[] };
  unknownStations: string[];
  foreignIds: number;
}

/** Gives a station that is in service here, else null. */
type Routing = (station: string | null) => string | null;

export function planCloudMenu(
  db: Db,
  tenantId: string,
  menu: CloudMenu,
): { plan: MenuPlan; summary: CloudMenuSummary } {
  const inService = routingValues(db, tenantId);
  const unknownStations = new Set<string>();
  const routed: Routing = (station) => {
    if (station === null || inService.includes(station)) return station;
    unknownStations.add(station);
    return null;
  };
  const named = [
    ...productsOf(menu.combos.flatMap(({ slots }) => slots)),
    ...menu.products.map((it) => it.productId),
  ];
  const listed = new Map([...readComponents(db, tenantId, named)].filter(([, product]) => product.listed));

  const { groups, sparedOptionIds } = ownGroups(db, tenantId, menu.groups, routed);
  const { combos, keptInactive, foreignCombos } = ownCombos(db, tenantId, menu.combos, listed);
  const groupIds = new Set(groups.map(({ groupId }) => groupId));
  const products = menu.products
    .filter(({ productId }) => listed.has(productId))
    .map((it) => ({
      ...it,
      station: routed(it.station),
      groupIds: it.groupIds.filter((id) => groupIds.has(id)),
    }));
  const { categoryStations, skipped } = ownCategories(db, tenantId, menu, routed);

  const plan = planMenu(db, tenantId, { groups, combos, products, categoryStations, sparedOptionIds });
  const summary = {
    groups: countsOf(plan.groups),
    options: countsOf(plan.options),
    combos: { ...countsOf(plan.combos), keptInactive },
    products: {
      updated: products.length,
      cleared: plan.clearedProductIds.length,
      skipped: menu.products.length - products.length,
    },
    categories: { set: categoryStations.length, skipped },
    unknownStations: [...unknownStations],
    foreignIds: menu.groups.length - groups.length + sparedOptionIds.length + foreignCombos,
  };
  return { plan, summary };
}

function countsOf({ added, updated, dropped }: EntryChanges): Counts {
  return { added, updated, deactivated: dropped.length };
}

function ownGroups(db: Db, tenantId: string, all: readonly CloudOptionGroup[], routed: Routing) {
  const isForeign = foreignIdsIn(db, tenantId);
  const sparedOptionIds: string[] = [];
  const groups = all
    .filter(({ groupId }) => !isForeign.group(groupId))
    .map((group) => {
      const options = group.options.flatMap((option) => {
        if (!isForeign.option(option.optionId, group.groupId))
          return { ...option, station: routed(option.station) };
        sparedOptionIds.push(option.optionId);
        return [];
      });
      return { ...group, options };
    });
  return { groups, sparedOptionIds };
}

const COMBO_OF_SLOT = 'SELECT combo_id FROM combo_slot WHERE slot_id = ?';

function ownCombos(
  db: Db,
  tenantId: string,
  all: readonly CloudCombo[],
  listed: ReadonlyMap<string, Component>,
) {
  const isForeign = foreignIdsIn(db, tenantId);
  const scale = moneyScaleIn(db, tenantId);
  const own = all.filter(({ comboId }) => !isForeign.combo(comboId));
  const combos = new Map<string, CloudCombo>();
  const keptInactive: string[] = [];
  for (const combo of own) {
    const { comboId, slots } = combo;
    // A formule that is written before this one has given up the slots that it no longer lists.
    const slotsFree = slots.every(({ slotId }) => {
      const holder = db.get<{ combo_id: string }>(COMBO_OF_SLOT, slotId)?.combo_id ?? comboId;
      return holder === comboId || combos.has(holder);
    });
    const components = productsOf(slots).map((productId) => listed.get(productId));
    const writable = slotsFree && !components.includes(undefined);
    const sellable = writable && components.every(isSellable) && !storedAmount(combo.price, scale).isZero();
    if (writable) combos.set(comboId, { ...combo, active: combo.active && sellable });
    if (combo.active && !sellable) keptInactive.push(comboId);
  }
  return { combos: [...combos.values()], keptInactive, foreignCombos: all.length - own.length };
}

function ownCategories(db: Db, tenantId: string, menu: CloudMenu, routed: Routing) {
  const ids = new Map(listCategories(db, tenantId).map((it) => [categoryKey(it.nameFr), it.categoryId]));
  const skipped: string[] = [];
  const categoryStations = menu.categoryStations.flatMap((entry) => {
    const categoryId = ids.get(categoryKey(entry.categoryName));
    const station = routed(entry.station);
    if (categoryId !== undefined && station !== null) return { categoryId, station };
    skipped.push(entry.categoryName);
    return [];
  });
  return { categoryStations, skipped };
}
