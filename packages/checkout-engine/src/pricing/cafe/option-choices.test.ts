/*
 * Prices single products with options on the breakfast menu fixture. The tests cover what options
 * add to a price, the reason given for each refused choice, and how an option that is switched off
 * or sold out affects new and earlier orders.
 */
import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { of } from '@kavru/tests/support/catalogue';
import { refusalOf } from '@kavru/tests/support/refusals';
import { insertRow } from '@kavru/tests/support/rows';
import { describe, expect, it } from 'vitest';
import { CafeOptionSoldOutError, IngredientNotSellableError } from '../../recipes/errors.ts';

describe('the options of a line', () => {
  const { price, option, sizes, extras } = openBreakfastCafe();
  const small = option('Petit');

  it('change its price, never below zero, and stay with it', () => {
    // Grand adds 4.00 and each Dose 2.00, so the first coffee costs 10.00 + 3 × 2.00 + 4.00 =
    // 20.00, and two of them 40.00. Offert takes off more than the second coffee costs, which
    // stops at 0.00.
    const { lines } = price([
      of('coffee', '2', { modifiers: [option('Dose', 3), option('Grand', 1)] }),
      of('coffee', '1', { modifiers: [small, option('Offert')] }),
    ]);
    expect(lines).toMatchObject([
      { baseUnitPrice: '10.00', unitPrice: '20.00', lineTotal: '40.00' },
      { unitPrice: '0.00' },
    ]);
    const named = ['groupId', 'groupNameFr', 'groupNameAr', 'optionId', 'nameFr', 'nameAr', 'priceDelta'];
    // Compares the order of the keys as well as their names. A quantity of 1 and a missing station
    // leave no key behind, so Grand has only the seven named fields.
    expect(lines[0]!.modifiers!.map(Object.keys)).toEqual([[...named, 'quantity', 'station'], named]);
  });

  // The second column is the group that the refusal must name, null where no group is to blame.
  it.each([
    ['min', sizes, 'coffee', []],
    ['max', sizes, 'coffee', [small, option('Grand')]],
    ['duplicate', sizes, 'coffee', [small, small]],
    ['quantity', sizes, 'coffee', [option('Petit', 2)]],
    ['quantity', extras, 'coffee', [small, option('Dose', 4)]],
    ['quantity', extras, 'coffee', [small, option('Dose', 1.5)]],
    ['unlinked', sizes, 'juice', [small]],
    ['inactive', null, 'coffee', [option('unknown')]],
    ['line_kind', null, 'beans', [small]],
  ])('are refused for %s', (reason, group, productId, modifiers) => {
    // The valid cake comes first, so that the refused line has index 1 and a wrong default of 0
    // would show.
    const refusal = refusalOf(() => price([of('cake', '1'), of(productId, '1', { modifiers })]));
    expect(refusal).toMatchObject({ reason, lineIndex: 1, groupId: group?.groupId ?? null });
  });
});

it('asks for no choice from a group that is switched off, and takes none', () => {
  const { engine, owner, price, option, sizes } = openBreakfastCafe();
  // Sizes normally demand a choice, as the 'min' case above shows, so a coffee without one passes
  // only because the group is off.
  engine.saveModifierGroup({ ...owner, group: { ...sizes, active: false } });
  expect(price([of('coffee', '1')]).lines).toHaveLength(1);
  expect(() => price([of('coffee', '1', { modifiers: [option('Grand')] })])).toThrow('is no longer offered');
});

it('leaves a guest what was ordered before it ran out, but sells no more of it', () => {
  const { db, tenantId, price, option } = openBreakfastCafe();
  const ordered = of('coffee', '2', { cafeLineId: 'l1', modifiers: [option('Grand')] });
  // The base line has the same cafeLineId, so only the quantity tells the revision from what was
  // ordered, which was 2.
  const revise = (quantity: string) =>
    price([{ ...ordered, quantity }], null, { validateAvailability: 'added-only', baseLines: [ordered] });

  // The mark of the 14th no longer counts and that of the 15th does: being sold out lasts for one
  // business day.
  db.run("UPDATE modifier_option SET sold_out_business_date = '2026-01-14'");
  expect(revise('3').lines).toHaveLength(1);
  db.run("UPDATE modifier_option SET sold_out_business_date = '2026-01-15'");
  expect(() => revise('3')).toThrow(CafeOptionSoldOutError);
  expect(refusalOf(() => revise('3'))).toMatchObject({ reason: 'more_than_sent' });
  // The option is still sold out at this point, so this also shows that the ingredient error wins.
  insertRow(db, 'cafe_ingredient', { tenant_id: tenantId, product_id: 'coffee', sellable: 0 });
  expect(() => revise('3')).toThrow(IngredientNotSellableError);

  // With the option now switched off as well, the ordered 2 and a reduction to 1 still sell, at
  // 14.00 each.
  db.run('UPDATE modifier_option SET active = 0');
  expect(['2', '1'].map((quantity) => revise(quantity).lines[0]!.lineTotal)).toEqual(['28.00', '14.00']);
});
