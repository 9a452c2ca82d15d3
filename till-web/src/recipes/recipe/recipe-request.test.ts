/*
 * Checks the path from a stored recipe to a draft, and from the draft to a request, a cost or a
 * refusal. The cases share a small set of ingredients and a latte of two lines, so the expected
 * amounts can be worked out by hand. Refusals are compared by a part of their French message.
 */
import { expect, it } from 'vitest';
import type { OptionEffect, Recipe, RecipeOption } from '../../api/records/recipes.ts';
import type { IngredientUnit } from '../../format/units.ts';
import { problemMessage } from '../../ui/forms/problems.ts';
import { computeRecipeCost, recipeMargin } from './recipe-cost.ts';
import { type EffectDraft, newEffectDraft, recipeToDraft } from './recipe-draft.ts';
import { type IngredientRefs, parseRecipeDraft } from './recipe-request.ts';

/**
 * Syrup is the one ingredient without a cost, and oat the one with a declared cost; the cases on
 * `missing` and `declared` rely on this.
 */
const INGREDIENTS: IngredientRefs = new Map([
  ['coffee', { nameFr: 'Café', unit: 'kg', content: null, cost: { cost: '200.0000', source: 'average' } }],
  ['milk', { nameFr: 'Lait', unit: 'litre', content: null, cost: { cost: '12.0000', source: 'average' } }],
  ['oat', { nameFr: 'Avoine', unit: 'litre', content: null, cost: { cost: '30.0000', source: 'declared' } }],
  ['syrup', { nameFr: 'Sirop', unit: 'litre', content: null, cost: { cost: null, source: null } }],
]);
/**
 * Costs 3.2000 without effects: 0.007 kg of coffee at 200 is 1.4, and 0.150 litre of milk at 12 is
 * 1.8.
 */
const lines = [
  { recipeLineId: '1', ingredientId: 'coffee', quantity: '7' },
  { recipeLineId: '2', ingredientId: 'milk', quantity: '150' },
];
/**
 * Starts from a blank draft, whose kind is `replace`, so a case names just the fields that matter
 * to it.
 */
const effect = (fields: Partial<EffectDraft>) => ({ ...newEffectDraft(), ...fields });
const times = (factor: string, targetIngredientId = 'coffee') =>
  effect({ kind: 'scale', targetIngredientId, factor });
/**
 * Has no quantity, so the oat takes over the 150 ml of the milk line.
 */
const oat = effect({ targetIngredientId: 'milk', ingredientId: 'oat' });

const storedLine = (quantity: string, unit: IngredientUnit) =>
  ({ recipeLineId: '1', ingredientId: 'coffee', quantity, unit }) as Recipe['lines'][number];

it('a recipe saved again after an ingredient has changed its unit takes the same number out of stock', () => {
  // Stored while coffee was counted in pieces; in INGREDIENTS it is now in kg.
  const effect = {
    effectId: 'e',
    optionId: 'shot',
    kind: 'add',
    ingredientId: 'coffee',
    ingredientUnit: 'piece',
  };
  const draft = recipeToDraft(
    {
      lines: [storedLine('0.250', 'piece')],
      effects: [{ ...effect, quantity: '0.007' } as OptionEffect],
      options: [{ optionId: 'shot' } as RecipeOption],
    },
    INGREDIENTS,
  );
  // The stored 0.250 pieces become 250 in the field, now read as grams, and parsing gives 0.250
  // again. The number survives although its unit has changed.
  expect(draft.lines[0]?.quantity).toBe('250');
  expect(parseRecipeDraft(draft, INGREDIENTS)).toMatchObject({
    lines: [{ quantity: '0.250' }],
    effects: [{ quantity: '0.007' }],
  });
});

it('a recipe is saved without the effects of an option that has left the menu', () => {
  const stored = (optionId: string, kind: string) =>
    ({ effectId: optionId, optionId, kind, targetIngredientId: 'coffee', factor: '2.000' }) as OptionEffect;
  // Of the four stored effects, `retired` and `unlinked` have no option in the list and are
  // dropped. `inheriting` is the reverse, an option without effects, and must not gain an
  // override.
  const draft = recipeToDraft(
    {
      lines: [storedLine('0.007', 'kg')],
      effects: [
        stored('double', 'scale'),
        stored('retired', 'scale'),
        stored('plain', 'none'),
        stored('unlinked', 'none'),
      ],
      options: ['double', 'plain', 'inheriting'].map((optionId) => ({ optionId }) as RecipeOption),
    },
    INGREDIENTS,
  );
  // The mark of no effect keeps its stored id and carries neither target nor factor. toEqual also
  // fails on an extra effect, which toMatchObject would accept inside an object but this case must
  // not let through.
  expect(parseRecipeDraft(draft, INGREDIENTS)).toEqual({
    lines: [{ recipeLineId: '1', ingredientId: 'coffee', quantity: '0.007' }],
    effects: [
      {
        effectId: 'double',
        optionId: 'double',
        kind: 'scale',
        targetIngredientId: 'coffee',
        factor: '2.000',
      },
      { effectId: 'plain', optionId: 'plain', kind: 'none' },
    ],
  });
});

// Two factors of 1.5 make 7 g into 15.75 g, rounded once to 16 g: 3.2 + 1.8 = 5.0. Rounding after
// each step would give 11 g, then 17 g, and 5.2. In the last case 150 ml of oat doubled to 300 ml
// costs 9, plus 1.4 for the coffee: 10.4.
it.each([
  ['its defaults, which add what has no cost', {}, { cost: null, missing: ['syrup'] }],
  ['no effect', { a: { none: 'n' } }, { cost: '3.2000', declared: false }],
  ['two factors, rounded once', { a: [times('1,5')], b: [times('1.5')] }, { cost: '5.0000' }],
  [
    'a replacement that is then multiplied',
    { a: [oat], b: [times('2', 'milk')] },
    { cost: '10.4000', declared: true },
  ],
])('the cost of a latte whose default option has %s', (_, overrides, cost) => {
  // Option `c` is not a default one. Its kilogram of coffee would add 200 to the cost, so counting
  // it by mistake could not go unnoticed.
  const options = [
    {
      optionId: 'a',
      isDefault: true,
      defaults: [{ kind: 'add' as const, ingredientId: 'syrup', quantity: '0.010' }],
    },
    { optionId: 'b', isDefault: true, defaults: [] },
    {
      optionId: 'c',
      isDefault: false,
      defaults: [{ kind: 'add' as const, ingredientId: 'coffee', quantity: '1.000' }],
    },
  ];
  expect(computeRecipeCost({ lines, overrides }, INGREDIENTS, options)).toMatchObject(cost);
});

// In order: a factor just above the maximum, a target that is a known ingredient but not a line,
// two factors on the same target, a replacement by the ingredient itself, and an addition without
// a quantity.
it.each([
  [[times('10.001')], 'un facteur entre 0 et 10'],
  [[times('2', 'oat')], 'doit être une ligne de la recette'],
  [[times('2'), times('3')], 'Effet en double'],
  [[{ ...oat, ingredientId: 'milk' }], 'un autre ingrédient'],
  [[effect({ kind: 'add', ingredientId: 'syrup' })], 'Effet « ajoute » : Quantité invalide.'],
])('effects are refused: %#', (effects, words) => {
  const read = parseRecipeDraft({ lines, overrides: { a: effects } }, INGREDIENTS);
  // If the draft were accepted, the expression would be false and the assertion would fail too.
  expect('problem' in read && problemMessage(read.problem)).toContain(words);
});

// The first case rounds away from zero, from -1.4567 to -1.46; the second would divide by zero if
// a percentage were computed.
it('a margin may be negative, and has no percent of a price of nothing', () => {
  expect(recipeMargin('12.00', '13.4567')).toEqual({ margin: '-1.46', marginPercent: '-12.2' });
  expect(recipeMargin('0.00', '1.0000')).toEqual({ margin: '-1.00', marginPercent: null });
});
