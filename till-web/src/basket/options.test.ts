/*
 * Checks the option rules as pure functions: hand-made groups and selections go in, and the
 * returned maps, modifiers or names are compared. A quantity is written as a repeated id, so ['a',
 * 'a'] means two units of one option. The last test does the same for the grouping of combo lines
 * on a ticket.
 */
import { expect, it } from 'vitest';
import type { Product } from '../api/records/catalogue.ts';
import { newLine } from './basket.ts';
import { groupComboLines } from './combos.ts';
import {
  defaultSelection,
  defaultsValid,
  type MenuOption,
  modifierPriceText,
  modifiersToSelection,
  type OptionGroup,
  productsThatCanGoNegative,
  selectionToModifiers,
  selectionValid,
  setOptionQuantity,
} from './options.ts';

const option = (optionId: string, change: Partial<MenuOption> = {}): MenuOption => ({
  optionId,
  nameFr: optionId,
  nameAr: null,
  active: true,
  priceDelta: '0.00',
  isDefault: false,
  ...change,
});
const group = (options: MenuOption[], minChoices = 1, maxChoices = 2): OptionGroup => ({
  groupId: 'g',
  nameFr: 'G',
  nameAr: null,
  active: true,
  minChoices,
  maxChoices,
  options,
});
/**
 * The key must equal the id that `group` sets, or the rules would find no choice for the group.
 */
const choose = (...ids: string[]) => new Map([['g', ids]]);

it('counts choices, not units', () => {
  const groups = [group([option('a'), option('b'), option('c')])];
  // Three units of 'a' are one choice, within 1 to 2; none is too few, and three different options
  // are too many.
  expect([['a', 'a', 'a'], [], ['a', 'b', 'c']].map((ids) => selectionValid(groups, choose(...ids)))).toEqual(
    [true, false, false],
  );
});

// An allowance of 20 still ends at the general ceiling of 9, a missing one means a single unit,
// and a negative request becomes 0.
it.each([
  [12, 20, 9],
  [2, undefined, 1],
  [-3, 5, 0],
])('asked for %i units of an option that allows %s, takes %i', (asked, maxQuantity, taken) => {
  const selection = setOptionQuantity(
    choose('b', 'a'),
    'g',
    { optionId: 'a', ...(maxQuantity && { maxQuantity }) },
    asked,
  );
  expect(selection.get('g')).toEqual(['b', ...Array(taken).fill('a')]);
});

it('asks again when the usual choice is sold out', () => {
  // The sold-out default is not preselected, which leaves 0 choices where 1 is required, although
  // 'b' could still be had.
  const groups = [group([option('a', { isDefault: true, soldOut: true }), option('b')])];
  expect(defaultSelection(groups).get('g')).toEqual([]);
  expect(defaultsValid(groups)).toBe(false);
});

it('keeps the units of an option on the way to the ticket and back', () => {
  const modifiers = selectionToModifiers(
    [group([option('b', { sortOrder: 2 }), option('a')])],
    choose('b', 'a', 'b'),
  );
  // Without a sort order 'a' counts as 0 and comes before 'b'; a single unit leaves its quantity
  // out.
  expect(modifiers.map(({ optionId, quantity }) => [optionId, quantity])).toEqual([
    ['a', undefined],
    ['b', 2],
  ]);
  expect(modifiersToSelection(modifiers)).toEqual(choose('a', 'b', 'b'));
});

it('says what options do to a price, and warns before one falls below zero', () => {
  expect(modifierPriceText({ priceDelta: '-0.50', quantity: 3 })).toBe('-1.50');
  expect(modifierPriceText({ priceDelta: '0.00' })).toBeNull();
  // The worst case takes both units, −3.00: Thé ends at −1.00, while Café ends at exactly 0.00 and
  // is not named.
  const groups = [group([option('less', { priceDelta: '-1.50', maxQuantity: 2 })])];
  const products = [
    { name: 'Thé', unitPrice: '2.00', groupIds: ['g'] },
    { name: 'Café', unitPrice: '3.00', groupIds: ['g'] },
  ];
  expect(productsThatCanGoNegative(groups, products)).toEqual(['Thé']);
});

it('shows a combo once, where its first article is', () => {
  const combo = {
    comboId: 'c',
    instanceId: 'i',
    slotId: 's',
    nameFr: 'Midi',
    nameAr: null,
    slotNameFr: 'Plat',
  };
  const product = { productId: 'p', unit: 'piece' } as Product;
  const basket = [
    newLine(product),
    { ...newLine(product), combo },
    newLine(product),
    { ...newLine(product), combo },
  ];
  const entries = groupComboLines(basket);
  expect(
    entries.map((entry) => (entry.kind === 'combo' ? entry.items.map((item) => item.index) : entry.index)),
  ).toEqual([0, [1, 3], 2]);
});
