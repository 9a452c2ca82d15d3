/*
 * Checks what the menu forms send and what they refuse: typed amounts, option groups, reductions
 * that push a price below zero, and formules. Each case starts from a valid draft and overrides
 * only the fields it is about. Refusals of option groups are recognised by a fragment of their
 * French message.
 */
import { expect, it } from 'vitest';
import type { CafeProductSettings } from '../api/records/cafe.ts';
import { problemMessage } from '../ui/forms/problems.ts';
import { comboFormToBody, comboToForm, newStepForm } from './combo-draft.ts';
import {
  groupFormToBody,
  groupToForm,
  namesBelowZero,
  newOptionForm,
  type OptionForm,
} from './option-group-draft.ts';
import { toMoneyText } from './typed-money.ts';

/**
 * `fields` is spread last, so a case can override any default, the name included.
 */
const option = (fields: Partial<OptionForm> = {}) => ({ ...newOptionForm(), nameFr: 'Avoine', ...fields });
const group = { ...groupToForm(undefined), groupId: 'milk', nameFr: 'Lait', options: [option()] };

// A third decimal is refused and not read as a thousands separator, and '500,5' is refused without
// decimals instead of being rounded. Minus zero loses its sign.
it.each([
  ['-3,5', 2, '-3.50'],
  ['007,25', 2, '7.25'],
  ['-0', 2, '0.00'],
  ['+3', 2, null],
  ['1.234', 2, null],
  ['500,00', 0, '500'],
  ['500,5', 0, null],
])('"%s" is sent with %i decimals as %s', (typed, scale, sent) => {
  expect(toMoneyText(typed, scale, { signed: true })).toBe(sent);
});

// The first two rows leave the other limit at its default. In the last row the second default
// option is inactive, so it does not count towards the maximum of 1 and the group passes.
it.each([
  [{ minChoices: '2' }, 'Le maximum doit être'],
  [{ maxChoices: '0' }, 'Le maximum doit être'],
  [{ minChoices: '1', options: [option({ active: false })] }, 'Il faut au moins 1 option(s)'],
  [{ options: [option({ isDefault: true }), option({ isDefault: true })] }, 'au plus 1.'],
  [{ options: [option({ maxQuantity: '0' })] }, 'Quantité max invalide pour « Avoine »'],
  [{ options: [option({ isDefault: true }), option({ isDefault: true, active: false })] }, 'sent'],
])('an option group is checked: %#', (typed, words) => {
  const read = groupFormToBody({ ...group, ...typed }, 2);
  // 'sent' stands for a draft without a problem, so one assertion serves both outcomes.
  expect('problem' in read ? problemMessage(read.problem) : 'sent').toContain(words);
});

it('warns of a price that the reductions being typed could bring below zero', () => {
  // The tea is tied to the group by the id 'milk'. The cast allows a record with just the fields
  // needed here.
  const menu = {
    groups: [],
    products: [{ productId: 'tea', groupIds: ['milk'] } as unknown as CafeProductSettings],
  };
  const products = [{ productId: 'tea', nameFr: 'Thé', nameAr: null, unitPrice: '10.00' }];
  // With two choices allowed, 10 − 6 − 5 = −1 and the tea is named; with one, 10 − 6 = 4 and it is
  // not. The lone '-' is a reduction still being typed, which must not upset the sum.
  const options = ['-6', '-5', '-'].map((priceDelta) => option({ priceDelta }));
  expect(namesBelowZero({ ...group, options, maxChoices: '2' }, menu, products)).toEqual(['Thé']);
  expect(namesBelowZero({ ...group, options }, menu, products)).toEqual([]);
});

it('a formule sends no blank upcharge, and takes neither a negative one nor a price of nothing', () => {
  const typed = (price: string, upcharge: string) =>
    comboFormToBody(
      {
        ...comboToForm(undefined),
        nameFr: 'Matin',
        price,
        slots: [{ ...newStepForm(), nameFr: 'Jus', choices: [{ productId: 'orange', upcharge }] }],
      },
      2,
    );
  // `toEqual` ignores keys that are `undefined` but not an empty text, so a blank upcharge sent as
  // '' would fail here.
  expect(typed('25', '')).toEqual({
    body: {
      nameFr: 'Matin',
      nameAr: null,
      price: '25.00',
      active: true,
      slots: [
        { nameFr: 'Jus', nameAr: null, sortOrder: 0, choices: [{ productId: 'orange', sortOrder: 0 }] },
      ],
    },
  });
  // A supplement may not be negative, and '0,00' is a readable amount that is refused for being
  // zero.
  expect(typed('25', '-1')).toHaveProperty('problem');
  expect(typed('0,00', '')).toHaveProperty('problem');
});
