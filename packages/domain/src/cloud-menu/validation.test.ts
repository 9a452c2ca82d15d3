/*
 * Starts from one valid menu, spoils a single thing in it and expects the exact message that names
 * the place and the rule. The small builders make the parts of that menu, `put` writes a wrong
 * value past the type checker, and `problemOf` turns the outcome of a validation into text to
 * compare. The remaining tests cover what is accepted: unknown fields that are dropped, names at
 * their longest, and a document at its largest size.
 */
import { describe, expect, it } from 'vitest';
import { canonicalJson } from '../canonical-json.ts';
import { type CloudMenu, cloudMenuContentHash } from './document.ts';
import { CloudMenuInvalidError, validateCloudMenu } from './validation.ts';

/**
 * The price has one decimal and is negative, so the valid menu also shows that both are accepted.
 */
const option = (optionId: string) => ({
  optionId,
  nameFr: 'Sans sucre',
  nameAr: null,
  priceDelta: '-5.5',
  isDefault: false,
  sortOrder: 0,
  active: true,
  maxQuantity: null,
  station: null,
});

/**
 * The option id is derived from the group id because option ids must differ across the whole menu,
 * not just within a group. The single option is active and no default, which the rows on required
 * and default choices build on.
 */
const group = (groupId: string, nameFr: string) => ({
  groupId,
  nameFr,
  nameAr: null,
  minChoices: 0,
  maxChoices: 1,
  sortOrder: 0,
  active: true,
  options: [option(`${groupId}-1`)],
});

/**
 * Both slots of the combo offer the same product. That is valid, as a product may not be repeated
 * within one slot but may return in another.
 */
const slot = (slotId: string) => ({
  slotId,
  nameFr: 'Boisson',
  nameAr: null,
  sortOrder: 0,
  choices: [{ productId: 'the', upcharge: '0', sortOrder: 0 }],
});

/** A valid menu whose parts a test may spoil. */
function menu() {
  // Built anew on each call, so a spoilt menu does not leak into the next test. Some values sit at
  // the edge of what is valid: a negative sort order, a blank Arabic allergen text, and group ids
  // in another order than the groups themselves.
  return {
    groups: [group('sucre', 'Sucre'), group('lait', 'Lait')],
    combos: [
      {
        comboId: 'matin',
        nameFr: 'Petit déjeuner',
        nameAr: 'فطور',
        price: '35.00',
        sortOrder: -5,
        active: true,
        slots: [slot('s1'), slot('s2')],
      },
    ],
    products: [
      {
        productId: 'the',
        allergensFr: null,
        allergensAr: ' ',
        station: 'poste_c',
        groupIds: ['lait', 'sucre'],
      },
    ],
    categoryStations: [{ categoryName: 'Boissons', station: 'none' }],
  };
}

/**
 * Inferred from the literal, this type is narrower than the real menu: a group's `nameAr` can be
 * nothing but null here. That is why the rows write through `put` instead of assigning.
 */
type Menu = ReturnType<typeof menu>;

/** Puts a value, of whatever type, where a test wants it. */
const put = (target: object, fields: Record<string, unknown>) => Object.assign(target, fields);

/**
 * Gives the message of a refusal, or 'valid', so that one string comparison covers both outcomes.
 */
function problemOf(document: unknown): string {
  try {
    validateCloudMenu(document);
  } catch (error) {
    if (error instanceof CloudMenuInvalidError) return error.message;
    // Any other error is passed on. A validator that crashes on odd input must fail the test, not
    // count as having refused the menu.
    throw error;
  }
  return 'valid';
}

// A row pairs the expected message, which is also the title of its test, with the change that
// provokes it. Several rows break more than one rule and so fix the order of the checks: 501 zeros
// are no combos, yet the length is reported, and a second choice without an upcharge is reported
// as a repeated product.
describe('a café never works from a menu with a fault in it', () => {
  // Names are compared loosely: ' Sucre ' collides with 'Sucre', and ' boissons ' with 'Boissons'.
  // Length is counted in code points, so it takes 81 cakes to exceed 80, although 41 already fill
  // more than 80 UTF-16 units. A numeric key given to `put` replaces or appends a list element: `{
  // 1: null }` on the groups overwrites the second one.
  it.each<[string, (m: Menu) => unknown]>([
    ['menu: must be an object', () => []],
    ['menu: must hold exactly groups, combos, products and categoryStations', (m) => ({ ...m, extra: [] })],
    ['groups: must be a list', (m) => ({ ...m, groups: null })],
    ['combos: at most 500', (m) => ({ ...m, combos: Array(501).fill(0) })],
    ['groups[1]: must be an object', (m) => put(m.groups, { 1: null })],
    ['groups[1].groupId: missing, malformed or duplicated', (m) => put(m.groups[1]!, { groupId: 'sucre' })],
    ['groups[0].groupId: missing, malformed or duplicated', (m) => put(m.groups[0]!, { groupId: 'a b' })],
    [
      'groups[0].nameFr: a French name of 1 to 80 characters is required',
      (m) => put(m.groups[0]!, { nameFr: '🍰'.repeat(81) }),
    ],
    ['groups[0].nameAr: must be text or null', (m) => put(m.groups[0]!, { nameAr: 5 })],
    [
      'groups[0]: choices must satisfy 0 ≤ min and max ≥ max(min, 1)',
      (m) => put(m.groups[0]!, { minChoices: 2 }),
    ],
    ['groups[0].sortOrder: must be a whole number', (m) => put(m.groups[0]!, { sortOrder: 1_000_001 })],
    ['groups[0].active: must be true or false', (m) => put(m.groups[0]!, { active: 1 })],
    ['groups[0].options: must be a list of at most 100', (m) => put(m.groups[0]!, { options: Array(101) })],
    [
      'groups[0]: at most 1 default option(s)',
      (m) => put(m.groups[0]!, { options: ['a', 'b'].map((id) => ({ ...option(id), isDefault: true })) }),
    ],
    [
      'groups[0]: requires 2 choice(s) but has 1 active option(s)',
      (m) => put(m.groups[0]!, { minChoices: 2, maxChoices: 2 }),
    ],
    ['groups[1]: two active groups named « Sucre »', (m) => put(m.groups[1]!, { nameFr: ' Sucre ' })],
    [
      'groups[1].options[0].optionId: missing, malformed or duplicated',
      (m) => put(m.groups[1]!.options[0]!, { optionId: 'sucre-1' }),
    ],
    [
      'groups[0].options[0].priceDelta: an amount (negative for a reduction) with at most 2 decimals',
      (m) => put(m.groups[0]!.options[0]!, { priceDelta: '5.555' }),
    ],
    [
      'groups[0].options[0]: isDefault and active must be true or false',
      (m) => put(m.groups[0]!.options[0]!, { isDefault: null }),
    ],
    [
      'groups[0].options[0].maxQuantity: null or a whole number from 1 to 9',
      (m) => put(m.groups[0]!.options[0]!, { maxQuantity: undefined }),
    ],
    [
      'groups[0].options[0].maxQuantity: null or a whole number from 1 to 9',
      (m) => put(m.groups[0]!.options[0]!, { maxQuantity: 10 }),
    ],
    [
      'groups[0].options[0].station: null, none or a station id',
      (m) => put(m.groups[0]!.options[0]!, { station: 'poste_b' }),
    ],
    ['combos[0].price: an amount > 0 with at most 2 decimals', (m) => put(m.combos[0]!, { price: '0.00' })],
    ['combos[0].slots: one slot at least', (m) => put(m.combos[0]!, { slots: [] })],
    ['combos[0].slots: one slot at least', (m) => put(m.combos[0]!, { slots: Array(21) })],
    [
      'combos[0].slots[1].slotId: missing, malformed or duplicated',
      (m) => put(m.combos[0]!.slots[1]!, { slotId: 's1' }),
    ],
    [
      'combos[0].slots[0].nameFr: a French name is required',
      (m) => put(m.combos[0]!.slots[0]!, { nameFr: ' ' }),
    ],
    ['combos[0].slots[0].choices: one product at least', (m) => put(m.combos[0]!.slots[0]!, { choices: [] })],
    [
      'combos[0].slots[0].choices[0]: a product is required',
      (m) => put(m.combos[0]!.slots[0]!.choices, { 0: 1 }),
    ],
    [
      'combos[0].slots[0].choices[1]: the slot lists a product twice',
      (m) => put(m.combos[0]!.slots[0]!.choices, { 1: { productId: 'the' } }),
    ],
    [
      'combos[0].slots[0].choices[0].upcharge: an amount ≥ 0 with at most 2 decimals',
      (m) => put(m.combos[0]!.slots[0]!.choices[0]!, { upcharge: '-1' }),
    ],
    ['products[0]: unexpected fields', (m) => put(m.products[0]!, { price: '1' })],
    [
      'products[0]: allergens: text of at most 300 characters, or null',
      (m) => put(m.products[0]!, { allergensAr: 'x'.repeat(301) }),
    ],
    ['products[0].station: null, none or a station id', (m) => put(m.products[0]!, { station: 'poste_za' })],
    [
      'products[0].groupIds: known option groups, each once',
      (m) => put(m.products[0]!, { groupIds: ['lait', 'lait'] }),
    ],
    [
      'products[0].groupIds: known option groups, each once',
      (m) => put(m.products[0]!, { groupIds: ['sel'] }),
    ],
    ['products[0].groupIds: the option group lait is inactive', (m) => put(m.groups[1]!, { active: false })],
    [
      'categoryStations[0].categoryName: a category name is required',
      (m) => put(m.categoryStations, { 0: null }),
    ],
    [
      'categoryStations[1]: the category is listed twice',
      (m) => m.categoryStations.push({ categoryName: ' boissons ', station: 'bar' }),
    ],
    [
      'categoryStations[0].station: none or a station id',
      (m) => put(m.categoryStations[0]!, { station: null }),
    ],
  ])('%s', (problem, spoil) => {
    const document = menu();
    // Most changes are made in place, and their return value is just the part that `put` wrote to,
    // or the new length 2 from `push`.
    const spoilt = spoil(document);
    // A document that is replaced as a whole comes back from `spoil`; otherwise a part of it was changed.
    const isWhole = problem.startsWith('menu') || /^\w+: /.test(problem);
    // 'groups: must be a list' has a bare name before its colon, so the returned document is
    // checked. 'groups[1]: must be an object' has a bracket there, so the changed `document` is. A
    // new row whose message starts with a bare list name must therefore return a whole document.
    expect(problemOf(isWhole ? spoilt : document)).toBe(problem);
  });
});

it('a valid menu comes back without what the till does not know', () => {
  const received = menu();
  // Unknown fields are dropped from a group and from an option, whereas an unknown field of a
  // product is refused, as the row with `price` shows.
  put(received.groups[0]!, { colour: 'red' });
  put(received.groups[0]!.options[0]!, { calories: 5 });
  const checked = validateCloudMenu(received);
  expect(checked).toEqual(menu());
  // The hash covers every member that has a value, so one extra field left in would change it.
  // `satisfies` lets the compiler hold the sample menu to the real type.
  expect(cloudMenuContentHash(checked)).toBe(cloudMenuContentHash(menu() satisfies CloudMenu));
});

it('names count characters as people see them, and inactive groups may share one', () => {
  const document = menu();
  // The product refers to both groups, and a reference to an inactive group is refused, so it has
  // to go first.
  put(document, { products: [] });
  // Eighty cakes are 80 code points but 160 UTF-16 units. Both groups get the same name, which
  // active groups could not share.
  for (const g of document.groups) put(g, { nameFr: '🍰'.repeat(80), active: false });
  expect(problemOf(document)).toBe('valid');
});

it('the size of a menu is limited to the character', () => {
  const document = { ...menu(), groups: [], combos: [], products: [] };
  // Fields that are not known count too. "é" is one character and two bytes.
  const room = 1_048_576 - canonicalJson(put(document.categoryStations[0]!, { note: '' }) && document).length;
  // `room` was measured with an empty note in place, so its quotes and name are already counted.
  // Every "é" then adds one unit to the text, which ends at exactly 1,048,576. A limit counted in
  // UTF-8 bytes would refuse this menu.
  put(document.categoryStations[0]!, { note: 'é'.repeat(room) });
  expect(problemOf(document)).toBe('valid');
  // One character more makes 1,048,577, the smallest size that is refused.
  put(document.categoryStations[0]!, { note: 'é'.repeat(room + 1) });
  expect(problemOf(document)).toBe('menu: larger than 1 MB');
});
