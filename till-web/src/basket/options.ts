import { OPTION_QUANTITY_MAX } from '@kavru/domain/input-limits';
import { formatScaled, parseScaled } from '../format/exact-numbers.ts';
import type { BasketLine, LineModifier } from './basket.ts';

/** One thing that can be added to a product or chosen for it: "Lait d'avoine", "Grande". */
export interface MenuOption {
  optionId: string;
  nameFr: string;
  nameAr: string | null;
  active: boolean;
  sortOrder?: number;
  /** May be negative. */
  priceDelta: string;
  isDefault: boolean;
  soldOut?: boolean;
  /** How many units of it one product may take; one when absent. */
  maxQuantity?: number;
}

export interface OptionGroup {
  groupId: string;
  nameFr: string;
  nameAr: string | null;
  active: boolean;
  minChoices: number;
  maxChoices: number;
  options: readonly MenuOption[];
}

/** What the rules below read of the café menu. */
export interface OptionMenu {
  products: readonly { productId: string; groupIds: readonly string[] }[];
  groups: readonly OptionGroup[];
}

/** For each group the ids of the chosen options; one chosen three times is listed three times. */
export type OptionSelection = ReadonlyMap<string, readonly string[]>;

const CENTS = 2;

export function activeOptions(group: OptionGroup): MenuOption[] {
  return group.options.filter((option) => option.active);
}

/** The questions that a product asks, in its own order. None without a menu. */
export function optionGroupsOf(menu: OptionMenu | null | undefined, productId: string): OptionGroup[] {
  const product = menu?.products.find((entry) => entry.productId === productId);
  return (product?.groupIds ?? []).flatMap((groupId) => {
    const group = menu?.groups.find((entry) => entry.groupId === groupId);
    if (!group?.active) return [];
    const options = inSortOrder(activeOptions(group));
    return options.length === 0 ? [] : [{ ...group, options }];
  });
}

function inSortOrder(options: readonly MenuOption[]): MenuOption[] {
  return options.toSorted((one, other) => (one.sortOrder ?? 0) - (other.sortOrder ?? 0));
}

export function needsOptionsPicker(
  menu: OptionMenu | null | undefined,
  product: { productId: string; unit: string },
): boolean {
  return product.unit === 'piece' && optionGroupsOf(menu, product.productId).length > 0;
}

// Choosing

export function defaultSelection(groups: readonly OptionGroup[]): OptionSelection {
  return new Map(
    groups.map((group) => [
      group.groupId,
      activeOptions(group)
        .filter((option) => option.isDefault && !option.soldOut)
        .map((option) => option.optionId),
    ]),
  );
}

/** Two units of one option are one choice. */
export function distinctChoiceCount(group: OptionGroup, chosen: readonly string[]): number {
  return activeOptions(group).filter((option) => chosen.includes(option.optionId)).length;
}

export function selectionValid(groups: readonly OptionGroup[], selection: OptionSelection): boolean {
  return groups.every((group) => {
    const choices = distinctChoiceCount(group, selection.get(group.groupId) ?? []);
    return choices >= group.minChoices && choices <= group.maxChoices;
  });
}

export function defaultsValid(groups: readonly OptionGroup[]): boolean {
  return selectionValid(groups, defaultSelection(groups));
}

/** How many units of the option are chosen. */
export function optionCount(chosen: readonly string[], optionId: string): number {
  return chosen.filter((id) => id === optionId).length;
}

export function setOptionQuantity(
  selection: OptionSelection,
  groupId: string,
  option: Pick<MenuOption, 'optionId' | 'maxQuantity'>,
  quantity: number,
): OptionSelection {
  const most = Math.min(OPTION_QUANTITY_MAX, unitsAllowed(option));
  const units = Math.min(most, Math.max(0, Math.floor(quantity)));
  const others = (selection.get(groupId) ?? []).filter((id) => id !== option.optionId);
  return new Map(selection).set(groupId, [...others, ...Array<string>(units).fill(option.optionId)]);
}

function unitsAllowed(option: Pick<MenuOption, 'maxQuantity'>): number {
  return Math.max(1, option.maxQuantity ?? 1);
}

// Between a choice, the basket line and the request

export function selectionToModifiers(
  groups: readonly OptionGroup[],
  selection: OptionSelection,
): LineModifier[] {
  return groups.flatMap((group) =>
    inSortOrder(activeOptions(group)).flatMap((option) => {
      const quantity = optionCount(selection.get(group.groupId) ?? [], option.optionId);
      if (quantity === 0) return [];
      const { optionId, nameFr, nameAr, priceDelta } = option;
      const modifier: LineModifier = {
        optionId,
        groupId: group.groupId,
        nameFr,
        nameAr,
        groupNameFr: group.nameFr,
        groupNameAr: group.nameAr,
        priceDelta,
        ...(quantity > 1 && { quantity }),
      };
      return [modifier];
    }),
  );
}

export function modifiersToSelection(modifiers: readonly LineModifier[]): OptionSelection {
  const selection = new Map<string, string[]>();
  for (const modifier of modifiers) {
    const units = Array<string>(modifierQuantity(modifier)).fill(modifier.optionId);
    selection.set(modifier.groupId, [...(selection.get(modifier.groupId) ?? []), ...units]);
  }
  return selection;
}

export function modifierQuantity(modifier: { quantity?: number }): number {
  const { quantity } = modifier;
  return typeof quantity === 'number' && quantity > 1 ? quantity : 1;
}

export function modifiersToRequest(
  modifiers: readonly { optionId: string; quantity?: number }[],
): { optionId: string; quantity?: number }[] {
  return modifiers.map((modifier) => {
    const quantity = modifierQuantity(modifier);
    return quantity > 1 ? { optionId: modifier.optionId, quantity } : { optionId: modifier.optionId };
  });
}

/** What the option changes in the price, for the reader only: the engine prices. `null` when it changes nothing. */
export function modifierPriceText(modifier: { priceDelta: string; quantity?: number }): string | null {
  const cents = parseScaled(modifier.priceDelta, CENTS) * BigInt(modifierQuantity(modifier));
  return cents === 0n ? null : formatScaled(cents, CENTS);
}

// Lines with options

export function kitchenNoteOf(line: Pick<BasketLine, 'kitchenNote'>): string {
  return line.kitchenNote?.trim() ?? '';
}

/** Equal for lines with the same options, in whatever order these were touched. */
export function modifierSignature(line: Pick<BasketLine, 'modifiers'>): string {
  return (line.modifiers ?? [])
    .map((modifier) => {
      const quantity = modifierQuantity(modifier);
      return quantity > 1 ? `${modifier.optionId}*${quantity}` : modifier.optionId;
    })
    .sort()
    .join('|');
}

export function hasCafeFields(line: Pick<BasketLine, 'modifiers' | 'kitchenNote' | 'combo'>): boolean {
  return Boolean(line.modifiers?.length) || kitchenNoteOf(line) !== '' || Boolean(line.combo);
}

/** A new article of an exchange: it has no discounts and no price of its own. */
export function toRequestLine(line: {
  product: { productId: string };
  quantity: string;
  modifiers?: readonly LineModifier[];
  serials?: readonly string[];
  labelPrice?: string;
}) {
  return {
    productId: line.product.productId,
    quantity: line.quantity,
    ...(line.labelPrice && { labelPrice: line.labelPrice }),
    ...(line.modifiers?.length && { modifiers: modifiersToRequest(line.modifiers) }),
    ...(line.serials?.length && { serials: line.serials }),
  };
}

/** The names of products that a customer could bring below zero by choosing every reduction. */
export function productsThatCanGoNegative(
  groups: readonly OptionGroup[],
  products: readonly { unitPrice: string; groupIds: readonly string[]; name: string }[],
): string[] {
  const reductions = new Map(groups.map((group) => [group.groupId, worstReduction(group)]));
  return products
    .filter(({ unitPrice, groupIds }) => {
      const lowest = groupIds.reduce(
        (price, groupId) => price + (reductions.get(groupId) ?? 0n),
        parseScaled(unitPrice, CENTS),
      );
      return lowest < 0n;
    })
    .map(({ name }) => name);
}

function worstReduction(group: OptionGroup): bigint {
  return activeOptions(group)
    .map((option) => parseScaled(option.priceDelta, CENTS) * BigInt(unitsAllowed(option)))
    .filter((cents) => cents < 0n)
    .sort((one, other) => (one < other ? -1 : one > other ? 1 : 0))
    .slice(0, group.maxChoices)
    .reduce((sum, cents) => sum + cents, 0n);
}
