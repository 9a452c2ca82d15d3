import { cafeOn } from '../cafe/pack-switch.ts';
import { cafeTillRole } from '../cafe/till-role.ts';
import { type Combo, type Component, listCombos, productsOf, readComponents } from '../cafe-menu/combos.ts';
import { listGroups, type ModifierGroup, type ModifierOption } from '../cafe-menu/option-groups.ts';
import {
  type CafeProductSettings,
  type CategoryStation,
  listCategoryStations,
  listProductSettings,
} from '../cafe-menu/product-settings.ts';
import { assertDefaultStationShape } from '../cafe-menu/stations.ts';
import { type CafeMenuRecipeState, cafeMenuRecipeState } from '../recipes/depletion.ts';
import type { Db } from '../store/db.ts';

/** All that the till needs to draw its café screen. Inactive groups, options and formules are in it too. */
export interface CafeMenu extends Partial<Omit<CafeMenuRecipeState, 'soldOutOptionIds'>> {
  defaultStation: string;
  groups: (Omit<ModifierGroup, 'options'> & { options: (ModifierOption & { soldOut?: boolean })[] })[];
  combos: Combo[];
  products: CafeProductSettings[];
  categoryStations: CategoryStation[];
  warnings: MenuWarnings;
  /** The main till has the recipes, so this one cannot tell a dish from an article that has run out. */
  recipesElsewhere?: true;
}

/** What a manager should look at before the rush. */
interface MenuWarnings {
  /** Categories with products that go to the default station because nobody said where they go. */
  unroutedCategories: UnroutedCategory[];
  combosWithUnavailableChoices: { comboId: string; slotId: string; productId: string }[];
  slotsWithNoAvailableChoice: { comboId: string; slotId: string }[];
}

interface UnroutedCategory {
  categoryId: string;
  name: string;
  productCount: number;
}

export interface CafeMenuQuery {
  tenantId: string;
  /** Whose sold-out marks count. */
  businessDate: string;
  defaultStation: string;
  /** With it, the menu of a café also tells what has run out there. */
  outletId?: string | undefined;
}

const UNROUTED_CATEGORIES = `SELECT c.category_id AS categoryId, c.name_fr AS name, COUNT(*) AS productCount
  FROM product p JOIN category c ON c.category_id = p.category_id
  LEFT JOIN cafe_category_station routed ON routed.category_id = c.category_id
  LEFT JOIN cafe_product own ON own.product_id = p.product_id
  LEFT JOIN outlet_product_override o ON o.product_id = p.product_id
  WHERE p.tenant_id = ? AND p.active = 1 AND COALESCE(o.listed, 1) = 1
    AND routed.station IS NULL AND own.station IS NULL
  GROUP BY c.category_id ORDER BY c.sort_order, c.name_fr`;

/** Takes the same few statements however long the menu is. */
export function getCafeMenu(
  db: Db,
  { tenantId, businessDate, defaultStation, outletId }: CafeMenuQuery,
): CafeMenu {
  assertDefaultStationShape(defaultStation);
  const combos = listCombos(db, tenantId);
  const groups = listGroups(db, tenantId);
  const optionIds = groups.flatMap((group) => group.options.map((option) => option.optionId));
  const stock =
    outletId !== undefined && cafeOn(db, tenantId)
      ? cafeMenuRecipeState(db, tenantId, outletId, businessDate, optionIds)
      : null;
  const menu = {
    defaultStation,
    groups,
    combos,
    products: listProductSettings(db, tenantId, businessDate),
    categoryStations: listCategoryStations(db, tenantId),
    warnings: {
      unroutedCategories: db.all<UnroutedCategory>(UNROUTED_CATEGORIES, tenantId),
      ...comboWarnings(db, tenantId, combos, stock?.ingredientIds),
    },
  };
  if (!stock) return menu;

  const { soldOutOptionIds, ...shown } = stock;
  const markedGroups = groups.map((group) => ({
    ...group,
    options: group.options.map((option) => ({ ...option, soldOut: soldOutOptionIds.has(option.optionId) })),
  }));
  const elsewhere = cafeTillRole(db, tenantId) === 'secondary' && { recipesElsewhere: true as const };
  return { ...menu, groups: markedGroups, ...shown, ...elsewhere };
}

function comboWarnings(
  db: Db,
  tenantId: string,
  combos: readonly Combo[],
  unsoldIngredients: readonly string[] = [],
): Omit<MenuWarnings, 'unroutedCategories'> {
  const slots = combos
    .filter((combo) => combo.active)
    .flatMap(({ comboId, slots }) => slots.map((slot) => ({ ...slot, comboId })));
  const components = readComponents(db, tenantId, productsOf(slots));
  const unavailable = ({ productId }: { productId: string }): boolean =>
    !isSellable(components.get(productId)) || unsoldIngredients.includes(productId);
  return {
    combosWithUnavailableChoices: slots.flatMap(({ comboId, slotId, choices }) =>
      choices.filter(unavailable).map(({ productId }) => ({ comboId, slotId, productId })),
    ),
    slotsWithNoAvailableChoice: slots
      .filter((slot) => slot.choices.every(unavailable))
      .map(({ comboId, slotId }) => ({ comboId, slotId })),
  };
}

export function isSellable(component: Component | undefined): boolean {
  return Boolean(component?.active && component.listed && component.byPiece && component.taxInclusive);
}
