/*
 * Turns a stored option group into the text fields of a form and back into the body to save.
 * Numbers and amounts stay text while they are typed, and are checked only when the body is built;
 * the first problem found is returned in place of a body. The same form values also feed a trial
 * menu that tells which products could fall below zero, and that path tolerates unfinished typing.
 */
import type { CafeMenuAnswer, MenuGroup } from '../api/records/cafe.ts';
import type { Product } from '../api/records/catalogue.ts';
import type { Body, Item } from '../api/routes.ts';
import { newUuid } from '../base/new-uuid.ts';
import { productsThatCanGoNegative } from '../basket/options.ts';
import { decimalForField } from '../format/money.ts';
import { localizedName, markTranslatable } from '../language/translate.ts';
import { type Checked, refused } from '../recipes/quantities.ts';
import { toMoneyText } from './typed-money.ts';

/**
 * One to three digits, so 0 to 999. An empty field has to fail here, because Number('') is 0 and
 * would pass for a minimum.
 */
const CHOICE_COUNT = /^[0-9]{1,3}$/;

const PROBLEMS = markTranslatable({
  name: 'Le nom du groupe est obligatoire.',
  choices: 'Le maximum doit être au moins égal au minimum, et au moins 1.',
  optionName: 'Chaque option doit avoir un nom.',
  delta:
    'Supplément invalide pour « {name} » : un montant (négatif pour une réduction), 2 décimales au plus.',
  quantity: 'Quantité max invalide pour « {name} » : un nombre de 1 à 9.',
  defaults: "Trop d'options par défaut : au plus {n}.",
  tooFew: 'Il faut au moins {n} option(s) active(s).',
});

export interface OptionForm {
  /**
   * Tells the rows apart on screen: the optionId of a stored option, a fresh uuid for a new one.
   */
  key: string;
  /** Only once it is saved. */
  optionId?: string;
  nameFr: string;
  nameAr: string;
  /**
   * Signed text as typed; a negative amount is a reduction.
   */
  priceDelta: string;
  isDefault: boolean;
  active: boolean;
  maxQuantity: string;
  /** Empty for the product's station. */
  station: string;
}

export interface GroupForm {
  /**
   * Absent while the group is new.
   */
  groupId?: string;
  nameFr: string;
  nameAr: string;
  minChoices: string;
  maxChoices: string;
  active: boolean;
  options: readonly OptionForm[];
}

/**
 * Every default passes the checks of optionToBody except the empty French name, which has to be
 * typed before the group can be saved.
 */
export function newOptionForm(): OptionForm {
  return {
    key: newUuid(),
    nameFr: '',
    nameAr: '',
    priceDelta: '0',
    isDefault: false,
    active: true,
    maxQuantity: '1',
    station: '',
  };
}

/**
 * Null or absent values become text that a field can hold: a missing Arabic name or station is '',
 * a missing maximum quantity '1'. Without a group the form starts as an optional single choice
 * with one blank option.
 */
export function groupToForm(group: MenuGroup | undefined): GroupForm {
  if (!group)
    return {
      nameFr: '',
      nameAr: '',
      minChoices: '0',
      maxChoices: '1',
      active: true,
      options: [newOptionForm()],
    };
  return {
    groupId: group.groupId,
    nameFr: group.nameFr,
    nameAr: group.nameAr ?? '',
    minChoices: String(group.minChoices),
    maxChoices: String(group.maxChoices),
    active: group.active,
    options: group.options.map(({ optionId, nameFr, isDefault, active, ...option }) => ({
      key: optionId,
      optionId,
      nameFr,
      isDefault,
      active,
      nameAr: option.nameAr ?? '',
      priceDelta: decimalForField(option.priceDelta),
      maxQuantity: String(option.maxQuantity ?? 1),
      station: option.station ?? '',
    })),
  };
}

type GroupBody = Body<'POST /api/cafe/modifier-groups'>;

/**
 * Checks run from the name to the counts, then the options in their order, then the rules between
 * them, so one problem is reported at a time.
 */
export function groupFormToBody(form: GroupForm, scale: number): Checked<{ body: GroupBody }> {
  const { groupId, active } = form;
  const nameFr = form.nameFr.trim();
  if (nameFr === '') return refused(PROBLEMS.name);
  const [minChoices, maxChoices] = [Number(form.minChoices), Number(form.maxChoices)];
  const areCounts = CHOICE_COUNT.test(form.minChoices) && CHOICE_COUNT.test(form.maxChoices);
  // The maximum must reach the larger of the minimum and 1: 0 and 1 pass, 0 and 0 are refused, and
  // so are 2 and 1.
  if (!areCounts || maxChoices < Math.max(minChoices, 1)) return refused(PROBLEMS.choices);

  const options = [];
  // The place in the list becomes sortOrder, from 0, so moving a row is what changes the stored
  // order.
  for (const [sortOrder, typed] of form.options.entries()) {
    const read = optionToBody(typed, scale);
    if ('problem' in read) return read;
    options.push({ ...read.option, sortOrder });
  }
  // Inactive options count neither as defaults nor towards the minimum. With a maximum of 1, two
  // defaults pass if one of them is inactive.
  const offered = form.options.filter((option) => option.active);
  if (offered.filter(({ isDefault }) => isDefault).length > maxChoices)
    return refused(PROBLEMS.defaults, { n: maxChoices });
  if (offered.length < minChoices) return refused(PROBLEMS.tooFew, { n: minChoices });
  const nameAr = form.nameAr.trim() || null;
  return { body: { ...(groupId && { groupId }), nameFr, nameAr, minChoices, maxChoices, active, options } };
}

function optionToBody(
  { optionId, isDefault, active, ...typed }: OptionForm,
  scale: number,
): Checked<{ option: Item<GroupBody['options']> }> {
  const name = typed.nameFr.trim();
  if (name === '') return refused(PROBLEMS.optionName);
  const priceDelta = toMoneyText(typed.priceDelta, scale, { signed: true });
  if (priceDelta === null) return refused(PROBLEMS.delta, { name });
  // A single digit from 1 to 9; '0', '10' and an empty field are refused.
  if (!/^[1-9]$/.test(typed.maxQuantity)) return refused(PROBLEMS.quantity, { name });
  return {
    option: {
      ...(optionId && { optionId }),
      nameFr: name,
      nameAr: typed.nameAr.trim() || null,
      priceDelta,
      isDefault,
      active,
      maxQuantity: Number(typed.maxQuantity),
      station: typed.station || null,
    },
  };
}

/** The products whose price the reductions could bring below zero, were the group saved as it is typed. */
export function namesBelowZero(
  form: GroupForm,
  menu: Pick<CafeMenuAnswer, 'groups' | 'products'>,
  products: readonly Pick<Product, 'productId' | 'nameFr' | 'nameAr' | 'unitPrice'>[],
): string[] {
  // Runs while someone is typing, so unreadable values fall back instead of being refused: a
  // supplement of '-' counts as '0', an empty maximum as 1. The row key serves as the option id,
  // because new options have none.
  const trial = {
    ...form,
    groupId: form.groupId ?? '',
    minChoices: Number(form.minChoices) || 0,
    maxChoices: Number(form.maxChoices) || 1,
    options: form.options.map((option) => ({
      ...option,
      optionId: option.key,
      priceDelta: toMoneyText(option.priceDelta, 2, { signed: true }) ?? '0',
      maxQuantity: Number(option.maxQuantity) || 1,
    })),
  };
  const links = new Map(menu.products.map(({ productId, groupIds }) => [productId, groupIds]));
  const linked = products.flatMap((product) => {
    // Products without an entry on the café menu are left out, as flatMap drops the empty array.
    const groupIds = links.get(product.productId);
    return groupIds ? { name: localizedName(product), unitPrice: product.unitPrice, groupIds } : [];
  });
  // The typed group takes the place of its stored version; with both in the list, the old
  // reductions would still count.
  return productsThatCanGoNegative(
    [...menu.groups.filter(({ groupId }) => groupId !== trial.groupId), trial],
    linked,
  );
}
