/*
 * Turns the bodies sent for modifier groups and combos into the inputs that the engine saves. A
 * group reads its options and a combo its slots, which in turn read their choices; groups,
 * options, combos and slots share the reader for names and sort order. A missing or malformed list
 * is refused here, while several other values go on unchecked for the engine to judge.
 */
import type {
  ComboChoiceInput,
  ComboInput,
  ComboSlotInput,
} from '@kavru/checkout-engine/cafe-menu/combo-rules';
import type { MenuEntryInput } from '@kavru/checkout-engine/cafe-menu/menu-entries';
import type {
  ModifierGroupInput,
  ModifierOptionInput,
} from '@kavru/checkout-engine/cafe-menu/option-group-rules';
import { isTextList, type JsonRecord, membersOf } from '@kavru/domain/json-values';
import type { Sent, Unread } from '../http/declared-fields.ts';
import {
  badField,
  decimalOf,
  decimalOrNull,
  numberOf,
  numberOr,
  offUnlessTrue,
  onUnlessFalse,
  textIfSet,
  textOf,
} from '../http/fields.ts';

// Only the shape is looked at here. What reads as no number goes on as NaN: the engine refuses it with its reason.

const count = numberOr(Number.NaN);

/**
 * A body without options is refused, since the list is required; an empty list passes.
 */
export function parseGroup(body: Unread<ModifierGroupInput>): ModifierGroupInput {
  return {
    ...entryOf(body),
    groupId: textIfSet(body.groupId),
    minChoices: count(body.minChoices, 'minChoices'),
    maxChoices: count(body.maxChoices, 'maxChoices'),
    active: onUnlessFalse(body.active),
    options: listOf(body.options, 'options').map(optionOf),
  };
}

function optionOf(option: Unread<ModifierOptionInput>): ModifierOptionInput {
  // The loose comparison below catches both null and undefined and hands on whichever was sent.
  // Turning one into the other would clear a stored limit or keep one that should go.
  const { maxQuantity } = option;
  return {
    ...entryOf(option),
    optionId: textIfSet(option.optionId),
    priceDelta: decimalOf(option.priceDelta),
    isDefault: offUnlessTrue(option.isDefault),
    active: onUnlessFalse(option.active),
    // For these two, absent keeps what is stored and null clears it.
    maxQuantity: maxQuantity == null ? maxQuantity : count(maxQuantity, 'maxQuantity'),
    station: option.station as ModifierOptionInput['station'],
  };
}

export function parseCombo(body: Unread<ComboInput>): ComboInput {
  return {
    ...entryOf(body),
    comboId: textIfSet(body.comboId),
    price: decimalOf(body.price),
    active: onUnlessFalse(body.active),
    slots: listOf(body.slots, 'slots').map(slotOf),
  };
}

/**
 * An error in the choices is reported as "slot choices", without saying which slot it was in.
 */
function slotOf(slot: Unread<ComboSlotInput>): ComboSlotInput {
  return {
    ...entryOf(slot),
    slotId: textIfSet(slot.slotId),
    choices: listOf(slot.choices, 'slot choices').map(choiceOf),
  };
}

function choiceOf(choice: Unread<ComboChoiceInput>): ComboChoiceInput {
  return {
    productId: textOf(choice.productId),
    upcharge: decimalOrNull(choice.upcharge),
    sortOrder: numberOf(choice.sortOrder) ?? undefined,
  };
}

/**
 * The Arabic name passes as sent: the cast tells the compiler its type but checks nothing. A sort
 * order that reads as null becomes undefined, the form the input has for none.
 */
function entryOf(entry: Unread<MenuEntryInput>): MenuEntryInput {
  return {
    nameFr: textOf(entry.nameFr),
    nameAr: entry.nameAr as MenuEntryInput['nameAr'],
    sortOrder: numberOf(entry.sortOrder) ?? undefined,
  };
}

function listOf(value: unknown, name: string): JsonRecord[] {
  if (!Array.isArray(value)) throw badField(`${name} must be a list`);
  return value.map(membersOf);
}

/**
 * Absent stays undefined and is not turned into an empty list, so the engine can tell "not sent"
 * from "no groups".
 */
export function parseGroupIds(value: Sent<readonly string[] | undefined>): string[] | undefined {
  if (value === undefined || isTextList(value)) return value;
  throw badField('groupIds must be a list of group ids');
}
