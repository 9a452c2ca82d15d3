/*
 * Prices formules on a breakfast menu fixture and checks the charged total, the refusal each
 * malformed formule gets, and how long an order placed earlier escapes the menu checks. The
 * refusal cases share one fixture because a refused basket is all they need, while the other tests
 * open their own, as they depend on a currency or change the menu.
 */
import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { refusalOf } from '@kavru/tests/support/refusals';
import { describe, expect, it } from 'vitest';
import { sumOfStored } from '../../amounts.ts';

it.each([
  ['MAD', 2, '56.00', '29.00'],
  ['XOF', 0, '56', '29'],
])(
  'sells a formule in %s at its price, with upcharges and options on top',
  (currency, scale, twice, large) => {
    const { price, inSlot, option } = openBreakfastCafe(currency);
    // The cake comes first although its slot is 1, and one quantity reads '2.000' and the other
    // '2': slots may come in either order, and quantities are compared as numbers. The two
    // formules come to 28.00 each.
    const withJuice = price([inSlot(1, 'cake', '2.000'), inSlot(0, 'juice', '2')]).lines;
    expect(sumOfStored(withJuice, 'lineTotal', scale).toString()).toBe(twice);
    expect(withJuice[1]!.combo).toMatchObject({ nameFr: 'Matin', slotNameFr: 'Boisson', quantity: '2' });

    const withCoffee = price([
      inSlot(0, 'coffee', '1', { modifiers: [option('Grand')] }),
      inSlot(1, 'cake'),
    ]).lines;
    expect(sumOfStored(withCoffee, 'lineTotal', scale).toString()).toBe(large);
  },
);

describe('the lines of a formule', () => {
  const { price, inSlot } = openBreakfastCafe();
  const [juice, cake] = [inSlot(0, 'juice'), inSlot(1, 'cake')];
  // Only the comboId differs, so beside the juice this line is a mixed instance, and alone it is
  // an unknown formule.
  const ofAnother = { ...cake, combo: { ...cake.combo!, comboId: 'nobody' } };

  // The number is the index of the line that gets the blame, null when a slot has no line at all.
  // With 1.5 on both lines the quantities agree but are not whole, so the first line is blamed.
  it.each([
    ['mixed_instance', 1, [juice, ofAnother]],
    ['unknown_combo', 0, [ofAnother]],
    ['money_fields', 1, [juice, { ...cake, unitPriceOverride: '1.00' }]],
    ['quantity', 1, [juice, inSlot(1, 'cake', '2')]],
    ['quantity', 0, [inSlot(0, 'juice', '1.5'), inSlot(1, 'cake', '1.5')]],
    ['quantity', 0, [inSlot(0, 'juice', '-1'), inSlot(1, 'cake', '-1')]],
    ['unknown_slot', 1, [juice, inSlot(2, 'cake')]],
    ['duplicate_slot', 2, [juice, cake, cake]],
    ['missing_slot', null, [juice]],
    ['wrong_choice', 1, [juice, inSlot(1, 'juice')]],
  ])('are refused for %s', (reason, lineIndex, lines) => {
    expect(refusalOf(() => price(lines))).toMatchObject({ reason, lineIndex, instanceId: 'i1' });
  });
});

it.each([
  ['inactive', 'UPDATE combo SET active = 0'],
  ['tax_exclusive', "UPDATE product SET tax_category_id = 'plus20' WHERE product_id = 'cake'"],
  ['not_piece', "UPDATE product SET unit = 'kg' WHERE product_id = 'cake'"],
])(
  'keeps an ordered formule that is now refused for %s, until one of its lines changes',
  (reason, change) => {
    const { db, price, inSlot, option } = openBreakfastCafe();
    const cake = inSlot(1, 'cake', '1', { cafeLineId: 'l2' });
    const baseLines = [inSlot(0, 'juice', '1', { cafeLineId: 'l1' }), cake];
    const revising = { validateAvailability: 'added-only', baseLines } as const;
    db.run(change);

    // Unchanged lines still price after the menu change. Swapping only the juice for a coffee gets
    // the formule checked as a whole, so even a fault of the untouched cake refuses it.
    expect(price(baseLines, null, revising).lines).toHaveLength(2);
    const coffee = inSlot(0, 'coffee', '1', { cafeLineId: 'l1', modifiers: [option('Petit')] });
    expect(refusalOf(() => price([coffee, cake], null, revising))).toMatchObject({ reason });
  },
);
