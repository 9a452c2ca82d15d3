import { ALLERGEN_MAX } from '@kavru/domain/input-limits';
import { asText, isTextList, type JsonRecord, membersOf, recordsIn } from '@kavru/domain/json-values';
import { type ComboInput, ComboInvalidError, validateCombo } from '../../cafe-menu/combo-rules.ts';
import { type MenuEntryInput, namesOf, sortOrderOf } from '../../cafe-menu/menu-entries.ts';
import { ModifierGroupInvalidError, validateGroup } from '../../cafe-menu/option-group-rules.ts';
import type { Db } from '../../store/db.ts';
import { type ReceivedMenu, refuseFile } from './menu-file.ts';
import type { IncomingGroup, IncomingMenu } from './menu-rows.ts';

/** What a file's menu is held against. */
export interface ReceivingTill {
  tenantId: string;
  /** Whatever their state. */
  productIds: ReadonlySet<unknown>;
  /** Where something may be sent once the file's stations are in place. */
  routing: readonly string[];
}

/**
 * Refuses a file's menu at its first fault. The result lacks the inactive formules with a product that is unknown
 * here, which cannot be checked or written.
 */
export function validateMenu(db: Db, till: ReceivingTill, menu: ReceivedMenu): IncomingMenu {
  const groups = checkedGroups(menu.groups, till.routing);
  const comboIds = new Set<string>();
  const combos = menu.combos.filter((combo) => isWritableCombo(db, till, membersOf(combo), comboIds));
  const groupIsActive = new Map(groups.map(({ groupId, active }) => [groupId, active !== false]));
  for (const product of menu.products) checkProduct(membersOf(product), till.routing, groupIsActive);
  for (const { categoryId, station } of menu.categoryStations.map(membersOf)) {
    if (!isId(categoryId)) refuseFile('invalid', 'category entry');
    checkRouting(station, till.routing, `category ${categoryId}`);
  }
  return { groups, combos, products: menu.products, categoryStations: menu.categoryStations } as IncomingMenu;
}

function checkedGroups(entries: readonly unknown[], routing: readonly string[]): IncomingGroup[] {
  const groupIds = new Set<string>();
  const optionIds = new Set<string>();
  const activeNames = new Set<string>();
  return entries.map((entry) => {
    const { groupId, options, nameFr } = membersOf(entry);
    takeId(groupId, groupIds, 'group');
    if (Array.isArray(options))
      for (const option of options) takeId(membersOf(option).optionId, optionIds, 'option');
    const group = entry as IncomingGroup;
    byTheEditorsRules(`group « ${asText(nameFr)} »`, () => {
      validateGroup(group, routing);
      checkEntries([group, ...group.options]);
    });
    if (group.active !== false) {
      const name = group.nameFr.trim();
      if (activeNames.has(name)) refuseFile('invalid', `two active groups named « ${name} »`);
      activeNames.add(name);
    }
    return group;
  });
}

function isWritableCombo(db: Db, till: ReceivingTill, fields: JsonRecord, comboIds: Set<string>): boolean {
  takeId(fields.comboId, comboIds, 'formule');
  const named = `formule « ${asText(fields.nameFr)} »`;
  if (!Array.isArray(fields.slots)) refuseFile('invalid', named);
  const slots = recordsIn(fields.slots);
  for (const { slotId } of slots) {
    if (slotId !== undefined && !isId(slotId)) refuseFile('invalid', `slot id ${asText(slotId)}`);
  }
  const choices = slots.flatMap((slot) => recordsIn(slot.choices));
  const missing = choices.find(({ productId }) => !till.productIds.has(productId));
  if (missing && fields.active === false) return false;
  if (missing)
    refuseFile('component_missing', `${named}: product ${asText(missing.productId)} is not on this till`);

  const combo = fields as unknown as ComboInput;
  byTheEditorsRules(named, () => {
    validateCombo(db, till.tenantId, combo);
    checkEntries([combo, ...combo.slots]);
    for (const choice of combo.slots.flatMap((slot) => slot.choices)) sortOrderOf(choice, 0);
  });
  return true;
}

/** What would fail only at the writing: a preview that passes must not be followed by an import that does not. */
function checkEntries(entries: readonly MenuEntryInput[]): void {
  for (const entry of entries) {
    namesOf(entry);
    sortOrderOf(entry, 0);
  }
}

function byTheEditorsRules(named: string, check: () => void): void {
  try {
    check();
  } catch (error) {
    const refused =
      error instanceof ModifierGroupInvalidError ||
      error instanceof ComboInvalidError ||
      error instanceof RangeError;
    if (refused) refuseFile('invalid', `${named}: ${error.message}`);
    throw error;
  }
}

function checkProduct(
  fields: JsonRecord,
  routing: readonly string[],
  groupIsActive: Map<string, boolean>,
): void {
  const { productId, station, allergensFr, allergensAr, groupIds } = fields;
  if (!isId(productId)) refuseFile('invalid', 'product entry');
  const named = `product ${productId}`;
  if (station != null) checkRouting(station, routing, named);
  if (!isAllergenText(allergensFr) || !isAllergenText(allergensAr))
    refuseFile('invalid', `${named}: allergens`);
  if (
    !isTextList(groupIds) ||
    new Set(groupIds).size < groupIds.length ||
    !groupIds.every((id) => groupIsActive.has(id))
  ) {
    refuseFile('invalid', `${named}: option groups`);
  }
  const inactive = groupIds.find((groupId) => !groupIsActive.get(groupId));
  if (inactive) refuseFile('invalid', `${named}: inactive option group ${inactive}`);
}

function isAllergenText(value: unknown): boolean {
  return value == null || (typeof value === 'string' && [...value].length <= ALLERGEN_MAX);
}

function checkRouting(station: unknown, routing: readonly string[], named: string): void {
  if (routing.some((known) => known === station)) return;
  refuseFile(
    'invalid',
    `unknown ${named} station ${JSON.stringify(station)} (expected ${routing.join(', ')})`,
  );
}

/** In the key of a selection a star stands before the count. */
function isId(value: unknown): value is string {
  return typeof value === 'string' && /^[^*]{1,100}$/.test(value);
}

function takeId(id: unknown, taken: Set<string>, what: string): void {
  if (!isId(id) || taken.has(id)) refuseFile('invalid', `${what} id ${asText(id)}`);
  taken.add(id);
}
