import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { refusalOf } from '@kavru/tests/support/refusals';
import { everyRow } from '@kavru/tests/support/rows';
import { describe, expect, it } from 'vitest';
import type { ModifierGroupInput } from './option-group-rules.ts';

const oat = { nameFr: 'Avoine', priceDelta: '3' };
const milk: ModifierGroupInput = { nameFr: 'Lait', minChoices: 0, maxChoices: 1, options: [oat] };

describe('a group of options that is refused', () => {
  const { engine, db, owner, sizes, option } = openBreakfastCafe();
  const { optionId } = option('Petit');

  it.each<[string, Partial<ModifierGroupInput>]>([
    ['name', { nameFr: ' ' }],
    ['name', { options: [{ ...oat, nameFr: '' }] }],
    ['name_taken', { nameFr: ' Taille ' }],
    ['min_max', { minChoices: 2 }],
    ['min_max', { maxChoices: 0 }],
    ['min_max', { maxChoices: 1e300 }],
    ['delta', { options: [{ ...oat, priceDelta: '1.234' }] }],
    ['delta', { options: [{ ...oat, priceDelta: '--1' }] }],
    ['max_quantity', { options: [{ ...oat, maxQuantity: 10 }] }],
    ['station', { options: [{ ...oat, station: 'poste_c' }] }],
    ['defaults', { options: [oat, oat].map((each) => ({ ...each, isDefault: true })) }],
    ['too_few_options', { minChoices: 1, options: [{ ...oat, active: false }] }],
    ['unknown_group', { groupId: 'nobody' }],
    ['unknown_option', { options: [oat, { ...oat, optionId }] }],
    [
      'unknown_option',
      { groupId: sizes.groupId, options: [oat, oat].map((each) => ({ ...each, optionId })) },
    ],
  ])('for %s changes nothing: %j', (reason, change) => {
    const before = everyRow(db).modifier_option;
    const save = () => engine.saveModifierGroup({ ...owner, group: { ...milk, ...change } });
    expect(refusalOf(save)).toMatchObject({ reason });
    expect(db.all('SELECT * FROM modifier_option')).toEqual(before);
    expect(db.all('SELECT name_fr FROM modifier_group ORDER BY rowid')).toEqual([
      { name_fr: 'Taille' },
      { name_fr: 'Extras' },
    ]);
  });
});

it('keeps what a save does not mention, and deactivates the options that it leaves out', () => {
  const { engine, db, owner, tenantId, extras, option } = openBreakfastCafe();
  db.run("UPDATE modifier_option SET sold_out_business_date = '2026-01-15'");
  const shot = { ...option('Dose'), nameFr: ' Double ', nameAr: ' ', priceDelta: '-0.5' };
  const save = (more: object) =>
    engine.saveModifierGroup({ ...owner, group: { ...extras, options: [{ ...shot, ...more }] } }).options;

  expect(save({})).toMatchObject([
    { nameFr: 'Double', nameAr: null, priceDelta: '-0.50', maxQuantity: 3, station: 'bar', active: true },
    { nameFr: 'Offert', active: false },
  ]);
  expect(JSON.stringify(engine.listAuditEvents(tenantId))).toMatch(/deactivated\\?":1/);
  const [cleared] = save({ maxQuantity: 1, station: null });
  expect(cleared).not.toHaveProperty('maxQuantity');
  expect(cleared).not.toHaveProperty('station');
  expect(db.get('SELECT 1 FROM modifier_option WHERE sold_out_business_date IS NULL')).toBeUndefined();
});

it('frees the name of an inactive group, which then cannot come back under it', () => {
  const { engine, owner, sizes } = openBreakfastCafe();
  engine.saveModifierGroup({ ...owner, group: { ...sizes, active: false } });
  engine.saveModifierGroup({ ...owner, group: { ...milk, nameFr: 'Taille' } });
  expect(refusalOf(() => engine.saveModifierGroup({ ...owner, group: sizes }))).toMatchObject({
    reason: 'name_taken',
  });
});

it('writes every amount without decimals where the currency has none', () => {
  const { engine, owner, sizes, breakfast } = openBreakfastCafe('XOF');
  expect(sizes.options.map((size) => size.priceDelta)).toEqual(['0', '4']);
  expect([breakfast.price, breakfast.slots[1]!.choices[0]!.upcharge]).toEqual(['25', '0']);
  const group = { ...milk, options: [{ ...oat, priceDelta: '1.5' }] };
  expect(() => engine.saveModifierGroup({ ...owner, group })).toThrow(RangeError);
});
