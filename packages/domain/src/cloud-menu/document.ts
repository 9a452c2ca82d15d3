import { payloadHash } from '../ids-and-hashes.ts';

/** The café menu as the cloud back office and the tills exchange it. */
export interface CloudMenu {
  groups: CloudOptionGroup[];
  combos: CloudCombo[];
  products: CloudMenuProduct[];
  categoryStations: CloudCategoryStation[];
}

export interface CloudOptionGroup {
  groupId: string;
  nameFr: string;
  nameAr: string | null;
  minChoices: number;
  maxChoices: number;
  sortOrder: number;
  active: boolean;
  options: CloudOption[];
}

interface CloudOption {
  optionId: string;
  nameFr: string;
  nameAr: string | null;
  /** Decimal text at scale 2, negative for a reduction. */
  priceDelta: string;
  isDefault: boolean;
  sortOrder: number;
  active: boolean;
  /** The most that one item may take of the option; null is one. */
  maxQuantity: number | null;
  /** A station id, "none" for no kitchen station, or null for the product's own. */
  station: string | null;
}

export interface CloudCombo {
  comboId: string;
  nameFr: string;
  nameAr: string | null;
  /** Decimal text at scale 2, tax included. */
  price: string;
  sortOrder: number;
  active: boolean;
  slots: CloudSlot[];
}

interface CloudSlot {
  slotId: string;
  nameFr: string;
  nameAr: string | null;
  sortOrder: number;
  choices: CloudChoice[];
}

interface CloudChoice {
  productId: string;
  upcharge: string;
  sortOrder: number;
}

export interface CloudMenuProduct {
  productId: string;
  allergensFr: string | null;
  allergensAr: string | null;
  station: string | null;
  groupIds: string[];
}

interface CloudCategoryStation {
  /** The category's French name. */
  categoryName: string;
  station: string;
}

export const CLOUD_MENU_LIMITS = {
  /** Length of the canonical JSON text in UTF-16 code units. */
  bytes: 1_048_576,
  groups: 500,
  optionsPerGroup: 100,
  combos: 500,
  slotsPerCombo: 20,
  choicesPerSlot: 100,
  products: 20_000,
  categories: 2_000,
} as const;
/** Texts are counted in Unicode code points. */
export const NAME_MAX = 80;

/** Stands in front of a menu token's payload when its signature is made and checked. */
export const CLOUD_MENU_SIGNING_CONTEXT = 'kavru-cloud-cafe-menu/1\n';

/** Binds a token to its menu. */
export function cloudMenuContentHash(menu: CloudMenu): string {
  return payloadHash(menu);
}

/** A menu reduced to the known fields. */
export function pickMenu(m: CloudMenu): CloudMenu {
  return {
    groups: m.groups.map((g) => ({
      groupId: g.groupId,
      nameFr: g.nameFr,
      nameAr: g.nameAr,
      minChoices: g.minChoices,
      maxChoices: g.maxChoices,
      sortOrder: g.sortOrder,
      active: g.active,
      options: g.options.map((o) => ({
        optionId: o.optionId,
        nameFr: o.nameFr,
        nameAr: o.nameAr,
        priceDelta: o.priceDelta,
        isDefault: o.isDefault,
        sortOrder: o.sortOrder,
        active: o.active,
        maxQuantity: o.maxQuantity,
        station: o.station,
      })),
    })),
    combos: m.combos.map((c) => ({
      comboId: c.comboId,
      nameFr: c.nameFr,
      nameAr: c.nameAr,
      price: c.price,
      sortOrder: c.sortOrder,
      active: c.active,
      slots: c.slots.map((s) => ({
        slotId: s.slotId,
        nameFr: s.nameFr,
        nameAr: s.nameAr,
        sortOrder: s.sortOrder,
        choices: s.choices.map(({ productId, upcharge, sortOrder }) => ({ productId, upcharge, sortOrder })),
      })),
    })),
    products: m.products.map((p) => ({
      productId: p.productId,
      allergensFr: p.allergensFr,
      allergensAr: p.allergensAr,
      station: p.station,
      groupIds: [...p.groupIds],
    })),
    categoryStations: m.categoryStations.map(({ categoryName, station }) => ({ categoryName, station })),
  };
}
