/*
 * Checks the options chosen on each basket line and returns what the line remembers of them, one
 * list for each line in basket order. The menu is read once for the whole basket, as active groups
 * by product and chosen options by id, and each line is then judged against that. Every line must
 * be well formed and name known options; only newly ordered lines must also respect what is on
 * offer now, the sold-out marks and the number of choices in each group. The first fault is
 * thrown.
 */
import { groupBy } from '@kavru/domain/group-by';
import { OPTION_QUANTITY_MAX } from '@kavru/domain/input-limits';
import { isWholeNumber } from '@kavru/domain/json-values';
import { storedAmount } from '@kavru/domain/money';
import { type ChosenOption, optionUnits } from '../../basket/option-keys.ts';
import type { OptionSnapshot } from '../../cafe-menu/line-snapshot.ts';
import { CafeOptionSoldOutError } from '../../recipes/errors.ts';
import type { Db } from '../../store/db.ts';
import { type BasketLine, lineName, productList } from './candidates.ts';

export type OptionFault = 'line_kind' | 'duplicate' | 'inactive' | 'quantity' | 'unlinked' | 'min' | 'max';

export class ModifierSelectionError extends Error {
  readonly lineIndex: number;
  /**
   * Null when no group can be named: for an unknown option, or a line that takes no options at
   * all.
   */
  readonly groupId: string | null;
  readonly reason: OptionFault;

  constructor(lineIndex: number, groupId: string | null, reason: OptionFault, message: string) {
    super(message);
    this.lineIndex = lineIndex;
    this.groupId = groupId;
    this.reason = reason;
  }
}

/**
 * Declared `never`, so that after `if (!option) refuse(...)` the compiler knows that `option` is
 * set.
 */
function refuse(line: BasketLine, groupId: string | null, reason: OptionFault, what: string): never {
  throw new ModifierSelectionError(line.index, groupId, reason, `${lineName(line)}: ${what}`);
}

/** An active group of a product. */
interface LinkedGroup {
  productId: string;
  groupId: string;
  nameFr: string;
  minChoices: number;
  maxChoices: number;
}

/**
 * In SQLite, CROSS JOIN fixes the join order, so the short list of asked products drives the
 * lookup. The sort settles which group is checked first, and so which fault is reported when a
 * line breaks the rules of two groups.
 */
const LINKED_GROUPS = `SELECT l.product_id AS productId, g.group_id AS groupId, g.name_fr AS nameFr,
    g.min_choices AS minChoices, g.max_choices AS maxChoices
  FROM json_each(?) asked CROSS JOIN product_modifier_group l ON l.product_id = asked.value
  CROSS JOIN modifier_group g ON g.group_id = l.group_id
  WHERE l.tenant_id = ? AND g.active = 1 ORDER BY l.sort_order, l.rowid`;

interface MenuOption extends Omit<OptionSnapshot, 'quantity' | 'station'> {
  station: string | null;
  /**
   * How many units of this option one line may choose; 1 when the menu sets no limit.
   */
  maxQuantity: number;
  /** 1 when the option and its group are both active. */
  offered: number;
  soldOutOn: string | null;
}

/**
 * Options that are switched off are not filtered out here, unlike the groups above. A line ordered
 * earlier still needs the names and price of its option, so `offered` carries the state instead.
 */
const CHOSEN_OPTIONS = `SELECT g.group_id AS groupId, g.name_fr AS groupNameFr, g.name_ar AS groupNameAr,
    o.option_id AS optionId, o.name_fr AS nameFr, o.name_ar AS nameAr, o.price_delta AS priceDelta, o.station,
    COALESCE(o.max_quantity, 1) AS maxQuantity, o.active AND g.active AS offered, o.sold_out_business_date AS soldOutOn
  FROM json_each(?) asked CROSS JOIN modifier_option o ON o.option_id = asked.value
  CROSS JOIN modifier_group g ON g.group_id = o.group_id
  WHERE o.tenant_id = ?`;

/** What the menu says about the options of one basket. */
interface OptionMenu {
  groupsOfProduct: ReadonlyMap<string, readonly LinkedGroup[]>;
  options: ReadonlyMap<string, MenuOption>;
  businessDate: string | null;
  scale: number;
}

/** Checks the options of every line against the menu, and gives what each line remembers of them. */
export function chooseOptions(
  db: Db,
  p: { tenantId: string; lines: readonly BasketLine[]; businessDate: string | null; scale: number },
): OptionSnapshot[][] {
  const { tenantId, lines, businessDate, scale } = p;
  // Collecting the ids also runs the shape check of chosenOn over every line, so a malformed list
  // throws before the menu is read.
  const optionIds = new Set(lines.flatMap((line) => chosenOn(line).map((chosen) => chosen.optionId)));
  const options =
    optionIds.size === 0 ? [] : db.all<MenuOption>(CHOSEN_OPTIONS, JSON.stringify([...optionIds]), tenantId);
  // The groups are read even when no option was chosen, since a line without options may be
  // missing a required one.
  const menu: OptionMenu = {
    groupsOfProduct: groupBy(
      db.all<LinkedGroup>(LINKED_GROUPS, productList(lines), tenantId),
      (group) => group.productId,
    ),
    options: new Map(options.map((option) => [option.optionId, option])),
    businessDate,
    scale,
  };
  return lines.map((line) => optionsOfLine(line, menu));
}

function chosenOn({ input }: BasketLine): readonly ChosenOption[] {
  const chosen = input.modifiers ?? [];
  // The `?.` turns a null entry into a refusal with a clear message rather than a TypeError.
  if (Array.isArray(chosen) && chosen.every((option) => typeof option?.optionId === 'string')) return chosen;
  throw new RangeError('modifiers must be a list of { optionId }');
}

function optionsOfLine(line: BasketLine, menu: OptionMenu): OptionSnapshot[] {
  const { input, product } = line;
  const chosenOptions = chosenOn(line);
  // Such a line returns before the groups are looked at, so it is never asked for a required
  // choice. Choosing an option on it is refused even if it was ordered earlier.
  if (input.labelPrice || input.cartonBreakdown || product.unit !== 'piece') {
    if (chosenOptions.length === 0) return [];
    refuse(
      line,
      null,
      'line_kind',
      'options are only for products sold by the piece, without a label price or carton breakdown',
    );
  }

  const groups = menu.groupsOfProduct.get(input.productId) ?? [];
  const snapshots = new Map<string, OptionSnapshot>();
  for (const chosen of chosenOptions) {
    const { optionId, quantity } = chosen;
    const option = menu.options.get(optionId);
    // This holds for earlier lines too: without the menu's row there is nothing to make a snapshot
    // from.
    if (!option) refuse(line, null, 'inactive', `unknown option ${optionId}`);
    // Taking an option more than once is said with its quantity. A second entry would otherwise
    // overwrite the first in the map, and its units would be lost.
    if (snapshots.has(optionId))
      refuse(line, option.groupId, 'duplicate', `option ${optionId} is chosen twice`);
    // This general limit holds for every line; the option's own maximum is checked in
    // assertOffered, for new lines only.
    if (quantity != null && !isWholeNumber(quantity, 1, OPTION_QUANTITY_MAX)) {
      refuse(
        line,
        option.groupId,
        'quantity',
        `the quantity of option « ${option.nameFr} » must be a whole number from 1 to ${OPTION_QUANTITY_MAX}`,
      );
    }
    const units = optionUnits(chosen);
    if (line.checked) {
      assertOffered(line, option, units, groups);
      // Compared for equality, so a mark left from an earlier business day does not stop the sale.
      if (option.soldOutOn === menu.businessDate) {
        throw new CafeOptionSoldOutError(optionId, line.index, line.checked);
      }
    }
    // The names and the price come from the menu as it is now, for earlier lines as well.
    snapshots.set(optionId, snapshotOf(option, units, menu.scale));
  }

  const options = [...snapshots.values()];
  // Runs once all the options are known, over the groups of the product rather than those chosen
  // from, so that a group with no choice at all is caught by its minimum.
  if (line.checked) for (const group of groups) assertChoiceCount(line, group, options);
  return options;
}

function assertOffered(
  line: BasketLine,
  option: MenuOption,
  units: number,
  groups: readonly LinkedGroup[],
): void {
  const { groupId, maxQuantity } = option;
  const named = `option « ${option.nameFr} »`;
  if (units > maxQuantity) {
    refuse(line, groupId, 'quantity', `${named} can be chosen at most ${maxQuantity} time(s)`);
  }
  // Must come before the link check: a group that is switched off is absent from `groups`, so its
  // options would be reported as unlinked instead of inactive.
  if (!option.offered) refuse(line, groupId, 'inactive', `${named} is no longer offered`);
  if (!groups.some((group) => group.groupId === groupId)) {
    refuse(line, groupId, 'unlinked', `${named} is not offered with ${line.product.nameFr}`);
  }
}

/** An option that is taken three times is one choice. */
function assertChoiceCount(line: BasketLine, group: LinkedGroup, options: readonly OptionSnapshot[]): void {
  const { groupId, nameFr, minChoices, maxChoices } = group;
  // Counts the different options of this group. Where one size is allowed, Petit and Grand
  // together count 2 and are refused.
  const count = options.filter((option) => option.groupId === groupId).length;
  if (count < minChoices)
    refuse(line, groupId, 'min', `« ${nameFr} » needs at least ${minChoices} choice(s)`);
  if (count > maxChoices)
    refuse(line, groupId, 'max', `« ${nameFr} » allows at most ${maxChoices} choice(s)`);
}

// Snapshots are compared and hashed as text, so the order of their fields counts.
function snapshotOf(option: MenuOption, units: number, scale: number): OptionSnapshot {
  // The price change is for one unit, not multiplied by the quantity. Quantity and station are
  // left out rather than stored as 1 or null, because an extra field would change the text that is
  // compared.
  return {
    groupId: option.groupId,
    groupNameFr: option.groupNameFr,
    groupNameAr: option.groupNameAr,
    optionId: option.optionId,
    nameFr: option.nameFr,
    nameAr: option.nameAr,
    priceDelta: storedAmount(option.priceDelta, scale).toString(),
    ...(units > 1 && { quantity: units }),
    ...(option.station !== null && { station: option.station }),
  };
}
