/*
 * Checks when an added article joins a line already on the ticket and what a line looks like when
 * it is sent. Small builders make lines that differ from a plain loaf of bread only in the fields
 * a case is about. The merging cases therefore fail or pass because of that one difference.
 */
import { expect, it } from 'vitest';
import type { Product } from '../api/records/catalogue.ts';
import type { LineModifier } from './basket.ts';
import { addLine, type BasketLine, basketToRequestLines, findMergeableLine, newLine } from './basket.ts';

/**
 * The casts let the products carry just a few fields. The unit matters: only `piece` articles can
 * merge.
 */
const bread = { productId: 'bread', unit: 'piece', unitPrice: '1.20' } as Product;
const tomatoes = { productId: 'tomatoes', unit: 'kg', unitPrice: '8.00' } as Product;
const discount = { kind: 'percent', value: '10', reason: 'Abîmé' } as const;

/**
 * Every call goes through `newLine` and so gets a key of its own; two equal lines still differ by
 * key.
 */
const line = (change: Partial<BasketLine> = {}): BasketLine => ({ ...newLine(bread), ...change });
/**
 * Leaves `quantity` out unless one is given, as a chosen option carries it only when above 1.
 */
const option = (optionId: string, quantity?: number): LineModifier => ({
  optionId,
  groupId: 'g',
  nameFr: optionId,
  nameAr: null,
  groupNameFr: 'G',
  groupNameAr: null,
  priceDelta: '0.00',
  ...(quantity && { quantity }),
});

it('counts the same article once more and keeps its place', () => {
  const first = line();
  // The bread lines hold 1 and 2, so the first becomes 3. It keeps its own key, not that of the
  // added line, and the tomatoes remain the second line.
  const basket = addLine([first, line({ product: tomatoes, quantity: '0.5' })], line({ quantity: '2' }));
  expect(basket.map(({ key, quantity }) => [key, quantity])[0]).toEqual([first.key, '3']);
  expect(basket).toHaveLength(2);
});

// Each row holds the title, what is special about the line on the ticket, what is special about
// the added one, and whether they merge. A discount, a set price or a gift blocks the existing
// line; a label or serial numbers already rule out the added one.
it.each<[string, Partial<BasketLine>, Partial<BasketLine>, boolean]>([
  ['what was reduced stays at its quantity', { discount }, {}, false],
  ['so does a changed price', { override: { price: '1.00', reason: 'x' } }, {}, false],
  ['and what was given away at the table', { comp: { reason: 'Retard' } }, {}, false],
  ['a scale’s label is a line of its own', {}, { fromLabel: true }, false],
  ['a unit with a serial number too', {}, { serials: ['A1'] }, false],
  ['two courses are served apart', { course: 1 }, { course: 2 }, false],
  ['a plain line takes none with options', {}, { modifiers: [option('milk')] }, false],
  ['the kitchen reads another note', { kitchenNote: 'chaud' }, { kitchenNote: 'froid' }, false],
  ['a blank note is no note', { kitchenNote: ' ' }, {}, true],
  [
    'the same options in another order',
    { modifiers: [option('milk'), option('sugar', 2)] },
    { modifiers: [option('sugar', 2), option('milk')] },
    true,
  ],
  [
    'twice the sugar is another drink',
    { modifiers: [option('sugar')] },
    { modifiers: [option('sugar', 2)] },
    false,
  ],
])('%s', (_, existing, added, merges) => {
  // The basket has a single line, so a match can only be at place 0.
  expect(findMergeableLine([line(existing)], line(added))).toBe(merges ? 0 : -1);
});

it('sends what was agreed for a line, and nothing that does not apply', () => {
  const [plain, full] = basketToRequestLines([
    line({ kitchenNote: '  ' }),
    line({
      discount,
      override: { price: '1.00', reason: 'Ami' },
      modifiers: [option('sugar', 2), option('milk')],
      kitchenNote: ' chaud ',
      course: 0,
      serials: ['A1'],
    }),
  ]);
  expect(plain).toEqual({
    productId: 'bread',
    quantity: '1',
    unitPriceOverride: null,
    overrideReason: null,
    discount: null,
  });
  // Course 0 must survive although it is falsy, so the code compares it with undefined. The note
  // arrives trimmed, the options keep their order, and only the doubled sugar states a quantity.
  expect(full).toEqual({
    productId: 'bread',
    quantity: '1',
    unitPriceOverride: '1.00',
    overrideReason: 'Ami',
    discount,
    modifiers: [{ optionId: 'sugar', quantity: 2 }, { optionId: 'milk' }],
    kitchenNote: 'chaud',
    course: 0,
    serials: ['A1'],
  });
});
