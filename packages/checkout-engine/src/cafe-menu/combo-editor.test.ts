import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { addProduct } from '@kavru/tests/support/catalogue';
import { refusalOf } from '@kavru/tests/support/refusals';
import { describe, expect, it } from 'vitest';
import { writeComboInTx } from './combo-editor.ts';
import type { ComboInput } from './combo-rules.ts';
import { listCombos } from './combos.ts';

const slotOf = (...productIds: string[]) => ({
  nameFr: 'Plat',
  choices: productIds.map((productId) => ({ productId })),
});

describe('a formule that is refused', () => {
  const shop = openBreakfastCafe();
  const { engine, db, owner, tenantId, breakfast } = shop;
  addProduct(shop, 'old', { unitPrice: '5', active: 0 });
  addProduct(shop, 'foreign', { unitPrice: '5', tenant_id: 'another' });
  const drink = breakfast.slots[0]!;

  it.each<[string, Partial<ComboInput>]>([
    ['name', { nameFr: '' }],
    ['price', { price: '0.00' }],
    ['price', { price: '-5' }],
    ['no_slot', { slots: [] }],
    ['empty_slot', { slots: [slotOf()] }],
    ['duplicate_choice', { slots: [slotOf('cake', 'cake')] }],
    ['upcharge', { slots: [{ nameFr: 'Plat', choices: [{ productId: 'cake', upcharge: '-1' }] }] }],
    ['component_unknown', { active: false, slots: [slotOf('foreign')] }],
    ['component_inactive', { slots: [slotOf('old')] }],
    ['component_not_piece', { slots: [slotOf('beans')] }],
    ['component_tax_exclusive', { slots: [slotOf('mug')] }],
    ['unknown_combo', { comboId: 'nobody' }],
    ['unknown_slot', { price: '99', slots: [drink, drink] }],
    ['unknown_slot', { comboId: undefined }],
  ])('for %s changes nothing', (reason, change) => {
    const save = () => engine.saveCombo({ ...owner, combo: { ...breakfast, ...change } });
    expect(refusalOf(save)).toMatchObject({ reason });
    expect(listCombos(db, tenantId)).toEqual([breakfast]);
  });
});

it('keeps the ids of the slots that a save names, and deletes the others with their choices', () => {
  const { engine, db, owner, breakfast } = openBreakfastCafe();
  const { slotId } = breakfast.slots[0]!;
  const slots = [slotOf('juice'), { ...slotOf('juice', 'beans'), slotId }];
  expect(
    engine.saveCombo({ ...owner, combo: { ...breakfast, price: '12.5', active: false, slots } }),
  ).toMatchObject({
    price: '12.50',
    active: false,
    slots: [
      { choices: [{ productId: 'juice', upcharge: '0.00' }] },
      { slotId, choices: [{ productId: 'juice', upcharge: '0.00' }, { productId: 'beans' }] },
    ],
  });
  expect(db.all('SELECT 1 FROM combo_slot_choice')).toHaveLength(3);
});

it("takes a formule from elsewhere with its ids, but never another formule's slot", () => {
  const { db, tenantId, breakfast } = openBreakfastCafe();
  const write = (slotId: string) => {
    const combo = { comboId: 'noon', nameFr: 'Midi', price: '30', slots: [{ ...slotOf('cake'), slotId }] };
    return writeComboInTx(db, { tenantId, combo, now: '2026-01-15T11:00:00.000Z', keepSlotIds: true });
  };
  expect(write('dish')).toMatchObject({ comboId: 'noon', slots: [{ slotId: 'dish' }] });
  expect(() => write(breakfast.slots[0]!.slotId)).toThrow('belongs to another formule');
});
