/*
 * Checks the warnings that come with the café menu, on a breakfast formule with a drink step and a
 * sweet step. Each test makes products unavailable in its own way and compares the exact warnings.
 */
import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';

it('warns of categories without a station and of formules that cannot be sold whole', () => {
  const { engine, db, owner, tenantId, breakfast, sizes } = openBreakfastCafe();
  const menu = () => engine.getCafeMenu({ tenantId, businessDate: '2026-01-15', defaultStation: 'cuisine' });
  insertRow(db, 'category', { category_id: 'all', tenant_id: tenantId, name_fr: 'Tout' });
  db.run("UPDATE product SET category_id = 'all'");
  db.run("UPDATE product SET active = 0 WHERE product_id = 'cake'");
  insertRow(db, 'outlet_product_override', { tenant_id: tenantId, product_id: 'juice', listed: 0 });
  insertRow(db, 'product_modifier_group', {
    tenant_id: tenantId,
    product_id: 'beans',
    group_id: sizes.groupId,
  });
  engine.saveCafeProductSettings({ ...owner, productId: 'mug', station: 'none' });

  const { comboId } = breakfast;
  const [drink, sweet] = breakfast.slots.map(({ slotId }) => ({ comboId, slotId }));
  // Coffee, mug and beans remain on sale, but the mug has a station setting of its own, so two
  // products count as unrouted. The drink step loses only the juice and can still be served; the
  // sweet step loses the cake, its last choice, and so appears in both lists.
  expect(menu().warnings).toEqual({
    unroutedCategories: [{ categoryId: 'all', name: 'Tout', productCount: 2 }],
    combosWithUnavailableChoices: [
      { ...drink, productId: 'juice' },
      { ...sweet, productId: 'cake' },
    ],
    slotsWithNoAvailableChoice: [sweet],
  });
  expect(menu().products.map((product) => product.productId)).toEqual(['coffee', 'mug', 'beans']);

  // 'none' is a decision, unlike no station at all, so the category's warning goes. An inactive
  // formule is not checked.
  engine.setCafeCategoryStation({ ...owner, categoryId: 'all', station: 'none' });
  engine.saveCombo({ ...owner, combo: { ...breakfast, active: false } });
  expect(Object.values(menu().warnings)).toEqual([[], [], []]);
});

it('warns of a formule whose step offers only what has become an ingredient', () => {
  const { engine, owner, tenantId, device, breakfast } = openBreakfastCafe();
  const [, sweet] = breakfast.slots;
  // The products stay active; being ingredients is enough to empty the step.
  for (const { productId } of sweet!.choices) engine.setIngredient({ ...owner, productId, ingredient: true });
  const { warnings } = engine.getCafeMenu({
    tenantId,
    outletId: device.outletId,
    businessDate: '2026-01-15',
    defaultStation: 'cuisine',
  });
  expect(warnings.slotsWithNoAvailableChoice).toEqual([
    { comboId: breakfast.comboId, slotId: sweet!.slotId },
  ]);
});
