import { canonicalJson } from '../canonical-json.ts';
import { ALLERGEN_MAX, OPTION_QUANTITY_MAX } from '../input-limits.ts';
import { isRecord, isWholeNumber, type JsonRecord } from '../json-values.ts';
import { isPlainAmount, isPriceDelta } from '../money.ts';
import { CLOUD_MENU_LIMITS, type CloudMenu, NAME_MAX, pickMenu } from './document.ts';

const CATEGORY_NAME_MAX = 120;
const CHOICES_MAX = 99;
const SORT_ORDER_MAX = 1_000_000;

const ID = /^[A-Za-z0-9_-]{1,64}$/;
const STATION = /^(?:cuisine|bar|poste_[c-z])$/;

/** Names the first value in a menu that breaks a rule. */
export class CloudMenuInvalidError extends Error {
  readonly path: string;

  constructor(path: string, reason: string) {
    super(`${path}: ${reason}`);
    this.path = path;
  }
}

/** What earlier entries of the document have taken. */
interface Taken {
  /** Whether each group is active. */
  groups: Map<string, boolean>;
  activeGroupNames: Set<string>;
  options: Set<string>;
  combos: Set<string>;
  slots: Set<string>;
  products: Set<string>;
  categories: Set<string>;
}

/** Checks a whole menu before any of it is used. The first rule broken is a `CloudMenuInvalidError`. */
export function validateCloudMenu(raw: unknown): CloudMenu {
  const menu = fieldsOf(raw, 'menu');
  if (!hasExactly(menu, ['groups', 'combos', 'products', 'categoryStations'])) {
    fail('menu', 'must hold exactly groups, combos, products and categoryStations');
  }
  if (canonicalJson(menu).length > CLOUD_MENU_LIMITS.bytes) fail('menu', 'larger than 1 MB');

  const groups = listOf(menu, 'groups', CLOUD_MENU_LIMITS.groups);
  const combos = listOf(menu, 'combos', CLOUD_MENU_LIMITS.combos);
  const products = listOf(menu, 'products', CLOUD_MENU_LIMITS.products);
  const categoryStations = listOf(menu, 'categoryStations', CLOUD_MENU_LIMITS.categories);

  const taken: Taken = {
    groups: new Map(),
    activeGroupNames: new Set(),
    options: new Set(),
    combos: new Set(),
    slots: new Set(),
    products: new Set(),
    categories: new Set(),
  };
  groups.forEach((group, i) => {
    checkGroup(group, `groups[${i}]`, taken);
  });
  combos.forEach((combo, i) => {
    checkCombo(combo, `combos[${i}]`, taken);
  });
  products.forEach((product, i) => {
    checkProduct(product, `products[${i}]`, taken);
  });
  categoryStations.forEach((entry, i) => {
    checkCategoryStation(entry, `categoryStations[${i}]`, taken);
  });
  return pickMenu(raw as CloudMenu);
}

function checkGroup(raw: unknown, at: string, taken: Taken): void {
  const group = fieldsOf(raw, at);
  const { nameFr, minChoices, maxChoices, active, options } = group;
  const groupId = untakenId(group, 'groupId', at, taken.groups);
  if (!isName(nameFr, NAME_MAX)) fail(`${at}.nameFr`, 'a French name of 1 to 80 characters is required');
  checkArabicName(group, at);
  if (
    !isWholeNumber(minChoices, 0, CHOICES_MAX) ||
    !isWholeNumber(maxChoices, 1, CHOICES_MAX) ||
    maxChoices < minChoices
  ) {
    fail(at, 'choices must satisfy 0 ≤ min and max ≥ max(min, 1)');
  }
  checkSortOrder(group, at);
  checkActive(group, at);
  if (!Array.isArray(options) || options.length > CLOUD_MENU_LIMITS.optionsPerGroup) {
    fail(`${at}.options`, `must be a list of at most ${CLOUD_MENU_LIMITS.optionsPerGroup}`);
  }

  const checked = options.map((option, j) => checkOption(option, `${at}.options[${j}]`, taken));
  const activeOptions = checked.filter((option) => option.active);
  if (activeOptions.filter((option) => option.isDefault).length > maxChoices) {
    fail(at, `at most ${maxChoices} default option(s)`);
  }
  if (activeOptions.length < minChoices) {
    fail(at, `requires ${minChoices} choice(s) but has ${activeOptions.length} active option(s)`);
  }
  if (active) {
    const name = nameFr.trim();
    if (taken.activeGroupNames.has(name)) fail(at, `two active groups named « ${name} »`);
    taken.activeGroupNames.add(name);
  }
  taken.groups.set(groupId, active === true);
}

function checkOption(raw: unknown, at: string, taken: Taken): JsonRecord {
  const option = fieldsOf(raw, at);
  const { priceDelta, isDefault, active, maxQuantity, station } = option;
  taken.options.add(untakenId(option, 'optionId', at, taken.options));
  checkNames(option, at);
  if (!isPriceDelta(priceDelta)) {
    fail(`${at}.priceDelta`, 'an amount (negative for a reduction) with at most 2 decimals');
  }
  if (typeof isDefault !== 'boolean' || typeof active !== 'boolean') {
    fail(at, 'isDefault and active must be true or false');
  }
  checkSortOrder(option, at);
  if (maxQuantity !== null && !isWholeNumber(maxQuantity, 1, OPTION_QUANTITY_MAX)) {
    fail(`${at}.maxQuantity`, `null or a whole number from 1 to ${OPTION_QUANTITY_MAX}`);
  }
  if (station !== null && !isRouting(station)) fail(`${at}.station`, 'null, none or a station id');
  return option;
}

function checkCombo(raw: unknown, at: string, taken: Taken): void {
  const combo = fieldsOf(raw, at);
  const { price, slots } = combo;
  taken.combos.add(untakenId(combo, 'comboId', at, taken.combos));
  checkNames(combo, at);
  if (!isPlainAmount(price) || !/[1-9]/.test(price)) {
    fail(`${at}.price`, 'an amount > 0 with at most 2 decimals');
  }
  checkSortOrder(combo, at);
  checkActive(combo, at);
  if (!isFilledList(slots, CLOUD_MENU_LIMITS.slotsPerCombo)) fail(`${at}.slots`, 'one slot at least');
  slots.forEach((slot, j) => {
    checkSlot(slot, `${at}.slots[${j}]`, taken);
  });
}

function checkSlot(raw: unknown, at: string, taken: Taken): void {
  const slot = fieldsOf(raw, at);
  const { choices } = slot;
  taken.slots.add(untakenId(slot, 'slotId', at, taken.slots));
  checkNames(slot, at);
  checkSortOrder(slot, at);
  if (!isFilledList(choices, CLOUD_MENU_LIMITS.choicesPerSlot)) {
    fail(`${at}.choices`, 'one product at least');
  }
  const listed = new Set<string>();
  choices.forEach((choice, k) => {
    checkChoice(choice, `${at}.choices[${k}]`, listed);
  });
}

function checkChoice(choice: unknown, at: string, listed: Set<string>): void {
  if (!isRecord(choice) || !isId(choice.productId)) fail(at, 'a product is required');
  if (listed.has(choice.productId)) fail(at, 'the slot lists a product twice');
  listed.add(choice.productId);
  if (!isPlainAmount(choice.upcharge)) {
    fail(`${at}.upcharge`, 'an amount ≥ 0 with at most 2 decimals');
  }
  checkSortOrder(choice, at);
}

function checkProduct(raw: unknown, at: string, taken: Taken): void {
  const product = fieldsOf(raw, at);
  if (!hasExactly(product, ['productId', 'allergensFr', 'allergensAr', 'station', 'groupIds'])) {
    fail(at, 'unexpected fields');
  }
  const { allergensFr, allergensAr, station, groupIds } = product;
  taken.products.add(untakenId(product, 'productId', at, taken.products));
  if (!isOptionalText(allergensFr, ALLERGEN_MAX) || !isOptionalText(allergensAr, ALLERGEN_MAX)) {
    fail(at, `allergens: text of at most ${ALLERGEN_MAX} characters, or null`);
  }
  if (station !== null && !isRouting(station)) fail(`${at}.station`, 'null, none or a station id');
  if (
    !Array.isArray(groupIds) ||
    new Set(groupIds).size !== groupIds.length ||
    !groupIds.every((id) => taken.groups.has(id))
  ) {
    fail(`${at}.groupIds`, 'known option groups, each once');
  }
  const inactive = groupIds.find((id) => !taken.groups.get(id));
  if (inactive !== undefined) fail(`${at}.groupIds`, `the option group ${inactive} is inactive`);
}

function checkCategoryStation(entry: unknown, at: string, taken: Taken): void {
  if (!isRecord(entry) || !isName(entry.categoryName, CATEGORY_NAME_MAX)) {
    fail(`${at}.categoryName`, 'a category name is required');
  }
  const name = entry.categoryName.trim().toLocaleLowerCase('fr');
  if (taken.categories.has(name)) fail(at, 'the category is listed twice');
  taken.categories.add(name);
  if (!isRouting(entry.station)) fail(`${at}.station`, 'none or a station id');
}

function checkNames(fields: JsonRecord, at: string): void {
  if (!isName(fields.nameFr, NAME_MAX)) fail(`${at}.nameFr`, 'a French name is required');
  checkArabicName(fields, at);
}

function checkArabicName(fields: JsonRecord, at: string): void {
  if (!isOptionalText(fields.nameAr, NAME_MAX)) fail(`${at}.nameAr`, 'must be text or null');
}

function checkSortOrder(fields: JsonRecord, at: string): void {
  if (!isWholeNumber(fields.sortOrder, -SORT_ORDER_MAX, SORT_ORDER_MAX)) {
    fail(`${at}.sortOrder`, 'must be a whole number');
  }
}

function checkActive(fields: JsonRecord, at: string): void {
  if (typeof fields.active !== 'boolean') fail(`${at}.active`, 'must be true or false');
}

/** The id of an entry, which no earlier entry of its sort may have. */
function untakenId(
  fields: JsonRecord,
  name: string,
  at: string,
  taken: { has(id: string): boolean },
): string {
  const id = fields[name];
  if (!isId(id) || taken.has(id)) fail(`${at}.${name}`, 'missing, malformed or duplicated');
  return id;
}

function listOf(menu: JsonRecord, field: string, limit: number): unknown[] {
  const list = menu[field];
  if (!Array.isArray(list)) fail(field, 'must be a list');
  if (list.length > limit) fail(field, `at most ${limit}`);
  return list;
}

function fieldsOf(value: unknown, at: string): JsonRecord {
  if (!isRecord(value)) fail(at, 'must be an object');
  return value;
}

function fail(path: string, reason: string): never {
  throw new CloudMenuInvalidError(path, reason);
}

function hasExactly(fields: JsonRecord, names: readonly string[]): boolean {
  return Object.keys(fields).length === names.length && names.every((name) => Object.hasOwn(fields, name));
}

function isFilledList(value: unknown, limit: number): value is unknown[] {
  return Array.isArray(value) && value.length > 0 && value.length <= limit;
}

function isId(value: unknown): value is string {
  return typeof value === 'string' && ID.test(value);
}

function isRouting(value: unknown): boolean {
  return typeof value === 'string' && (value === 'none' || STATION.test(value));
}

function isName(value: unknown, limit: number): value is string {
  return typeof value === 'string' && value.trim() !== '' && codePoints(value.trim()) <= limit;
}

function isOptionalText(value: unknown, limit: number): boolean {
  return value === null || (typeof value === 'string' && codePoints(value) <= limit);
}

function codePoints(text: string): number {
  return [...text].length;
}
