import { type CloudMenu, cloudMenuContentHash, pickMenu } from '@kavru/domain/cloud-menu/document';
import { CloudMenuInvalidError, validateCloudMenu } from '@kavru/domain/cloud-menu/validation';
import { storedAmount } from '@kavru/domain/money';
import { listCombos } from '../../cafe-menu/combos.ts';
import { listGroups } from '../../cafe-menu/option-groups.ts';
import {
  type CategoryStation,
  listCategoryStations,
  listProductSettings,
} from '../../cafe-menu/product-settings.ts';
import { type NamedCategory, withCategoryNames } from '../../catalogue/categories.ts';
import { sellablePrice } from '../../catalogue/cloud/cloud-price.ts';
import { businessDateNow } from '../../locale/settings.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';

/** A menu between two tills: like the cloud's, but its categories have their ids too. */
export interface TravellingMenu extends Omit<CloudMenu, 'categoryStations'> {
  categoryStations: (CategoryStation & NamedCategory)[];
}

/**
 * The menu as it may leave the till: without sold-out marks, and without those inactive leftovers that a receiver
 * would refuse. Nothing is lost by that, since a receiver archives what is not listed.
 */
export function travellingMenu(db: Db, tenantId: string): TravellingMenu {
  const scale = moneyScaleIn(db, tenantId);
  const groups = listGroups(db, tenantId)
    .filter(
      ({ active, minChoices, options }) => active || options.filter((it) => it.active).length >= minChoices,
    )
    .map((group) => ({
      ...group,
      options: group.options.map((it) => ({
        ...it,
        maxQuantity: it.maxQuantity ?? null,
        station: it.station ?? null,
      })),
    }));
  const combos = listCombos(db, tenantId)
    .filter(({ active, price }) => active || !storedAmount(price, scale).isZero())
    .map((combo) => ({ ...combo, price: sellablePrice(combo.price, scale) }));
  const activeGroups = new Set(groups.filter((group) => group.active).map((group) => group.groupId));
  const products = listProductSettings(db, tenantId, businessDateNow(db, tenantId)).map((product) => ({
    ...product,
    groupIds: product.groupIds.filter((groupId) => activeGroups.has(groupId)),
  }));
  const menu = pickMenu({ groups, combos, products, categoryStations: [] });
  return { ...menu, categoryStations: withCategoryNames(db, tenantId, listCategoryStations(db, tenantId)) };
}

export function hasCafeSettings(product: TravellingMenu['products'][number]): boolean {
  return (
    Boolean(product.station || product.allergensFr || product.allergensAr) || product.groupIds.length > 0
  );
}

/** The till's own menu for the back office to show; null when the cloud would refuse it. */
export function cloudMenuSnapshot(db: Db, tenantId: string): { menu: CloudMenu; contentHash: string } | null {
  const own = travellingMenu(db, tenantId);
  const categoryStations = own.categoryStations.flatMap(({ categoryName, station }) =>
    categoryName === undefined ? [] : { categoryName, station },
  );
  const menu = { ...own, products: own.products.filter(hasCafeSettings), categoryStations };
  return isCloudMenu(menu) ? { menu, contentHash: cloudMenuContentHash(menu) } : null;
}

export function isCloudMenu(menu: unknown): menu is CloudMenu {
  try {
    validateCloudMenu(menu);
    return true;
  } catch (error) {
    if (error instanceof CloudMenuInvalidError) return false;
    throw error;
  }
}
