import { useEffect, useMemo, useState } from 'react';
import { isUnanswered, useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { CafeMenuAnswer, Combo } from '../../api/records/cafe.ts';
import type { Product } from '../../api/records/catalogue.ts';
import { onAnnounced } from '../../base/window-events.ts';
import { optionGroupsOf } from '../../basket/options.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import type { CafeOrderInputs } from '../../selling/cafe/cafe-controller.ts';

/** So long a touched dish waits for the menu. A café whose menu cannot be had still sells what asks nothing. */
const MENU_WAIT_MS = 10_000;

export type OrderMenu = ReturnType<typeof useOrderMenu>;

/** What can be ordered now: the café's menu joined with the catalogue. */
export function useOrderMenu({ me, products, toast }: Pick<CafeOrderInputs, 'me' | 'products' | 'toast'>) {
  // What is sold out is so for one day, and the screen may stay open overnight.
  const { data: menu = null, error, reload, setData } = useApiData(cafeApi.menu, [me.businessDate]);
  useEffect(() => onAnnounced('kavru:cafe-menu', reload), [reload]);
  const isMissing = menu === null;
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    if (!isMissing) return;
    const timer = setTimeout(() => setLate(true), MENU_WAIT_MS);
    return () => clearTimeout(timer);
  }, [isMissing]);
  const delay =
    isMissing && isLate
      ? translate("Le menu du café n'arrive pas : vérifiez les options de chaque article.")
      : null;

  const productById: ReadonlyMap<string, Product> = useMemo(() => byProductId(products), [products]);
  const settings = useMemo(() => byProductId(menu?.products), [menu]);
  const ingredients = useMemo(() => new Set(menu?.ingredientIds), [menu]);
  const combos = useMemo(() => inSortOrder(menu?.combos.filter((combo) => combo.active) ?? []), [menu]);

  const isSoldOut = (productId: string): boolean => settings.get(productId)?.soldOut === true;

  function sellable(productId: string): boolean {
    const product = productById.get(productId);
    return (
      product?.active === true &&
      product.listed !== false &&
      product.unit === 'piece' &&
      !isSoldOut(productId) &&
      !ingredients.has(productId)
    );
  }

  async function toggleSoldOut(product: Product): Promise<void> {
    const soldOut = !isSoldOut(product.productId);
    try {
      await cafeApi.setSoldOut(product.productId, soldOut);
    } catch (failure) {
      return toast(errorMessage(failure), 'bad');
    }
    setData((now) => now && withSoldOut(now, product.productId, soldOut));
    const name = localizedName(product);
    toast(
      soldOut
        ? translate("« {name} » est épuisé pour aujourd'hui", { name })
        : translate('« {name} » est de nouveau en vente', { name }),
    );
  }

  return {
    menu,
    menuError: error === undefined ? delay : errorMessage(error),
    /** It is on its way, and with it what each dish asks. */
    menuAwaited: isMissing && !isLate && (error === undefined || isUnanswered(error)),
    reloadMenu: reload,
    setMenu: setData,
    productById,
    settingsFor: (productId: string) => settings.get(productId),
    groupsFor: (productId: string) => optionGroupsOf(menu, productId),
    isSoldOut,
    isIngredient: (productId: string) => ingredients.has(productId),
    toggleSoldOut,
    sellable,
    combos,
    comboAvailable: ({ slots }: Combo) =>
      slots.length > 0 && slots.every((slot) => slot.choices.some(({ productId }) => sellable(productId))),
  };
}

function byProductId<Entry extends { productId: string }>(
  entries: readonly Entry[] = [],
): Map<string, Entry> {
  return new Map(entries.map((entry) => [entry.productId, entry]));
}

export function inSortOrder<Entry extends { sortOrder: number }>(entries: readonly Entry[]): Entry[] {
  return entries.toSorted((one, other) => one.sortOrder - other.sortOrder);
}

function withSoldOut(menu: CafeMenuAnswer, productId: string, soldOut: boolean): CafeMenuAnswer {
  const plain = { productId, allergensFr: null, allergensAr: null, station: null, groupIds: [] };
  const before = menu.products.find((entry) => entry.productId === productId) ?? plain;
  return {
    ...menu,
    products: [...menu.products.filter((entry) => entry !== before), { ...before, soldOut }],
  };
}
