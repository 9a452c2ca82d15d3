/*
 * Checks how typed text turns into exact quantities, request bodies and file names, or into the
 * words of a refusal. The functions are called directly, without drawing a form or sending a
 * request. Most cases are tables of input and expected outcome, and `outcome` turns a problem into
 * its message so that both kinds fit in one column. Quantities are compared as strings, so a lost
 * trailing zero fails too.
 */
import { describe, expect, it } from 'vitest';
import type { Preparation } from '../api/records/recipes.ts';
import { problemMessage } from '../ui/forms/problems.ts';
import {
  buildIngredientRequest,
  buildPresetIngredientRequest,
  INGREDIENT_TEMPLATES,
  type IngredientDraft,
} from './ingredients/ingredient-request.ts';
import { buildPreparationRequest, preparationCost } from './preparations/formula-draft.ts';
import { type Checked, parseIngredientQuantity } from './quantities.ts';
import { buildCountRequest } from './stock/count-request.ts';
import { expectedQuantity, productionPreview } from './stock/production-preview.ts';
import { varianceFileName } from './stock/variance-file.ts';
import { buildWasteRequest } from './stock/waste-request.ts';

/** The result, or the words that the form shows in its place. */
const outcome = <Result extends object>(checked: Checked<Result>) =>
  'problem' in checked ? problemMessage(checked.problem) : checked;

/**
 * Holds 330 ml. So 165 ml is 165 * 1000 / 330 = 500 thousandths, or 0.500 pieces, while 100 ml
 * leaves a remainder of 10 and is refused as inexact. Grams are refused before the number is even
 * read, since this content is counted in millilitres.
 */
const CAN = { qty: '0.330', unit: 'L' } as const;

// For kg the typing is in whole grams: 250 becomes 0.250, and 0,250 is refused rather than taken
// for kilograms. For pieces, a fourth decimal passes only when it is a zero.
it.each([
  ['250', 'kg', {}, { qty: '0.250' }],
  ['0,250', 'kg', {}, 'Saisir un nombre entier de g.'],
  ['1.5000', 'piece', {}, { qty: '1.500' }],
  ['1.2345', 'piece', {}, '3 décimales au plus.'],
  ['-1', 'litre', {}, 'Quantité invalide.'],
  ['0', 'kg', {}, 'La quantité doit être supérieure à 0.'],
  ['0', 'kg', { allowZero: true }, { qty: '0.000' }],
  ['165', 'piece', { entry: 'ml', content: CAN }, { qty: '0.500' }],
  ['100', 'piece', { entry: 'ml', content: CAN }, 'Conversion inexacte : saisir en pièces.'],
  ['165', 'piece', { entry: 'g', content: CAN }, 'Saisir en pièces.'],
] as const)('"%s" typed for an ingredient in %s, %o', (text, unit, options, expected) => {
  expect(outcome(parseIngredientQuantity(text, unit, options))).toEqual(expected);
});

describe('a new ingredient', () => {
  const box = { packId: 'box', labelFr: 'Boîte', labelAr: '', contents: '250' };
  // The draft that the rows below change one or two fields of. The spaces around the name are
  // there to be trimmed, and 30 is the price of one box of 250 g, which makes 120 per kg.
  const tea: IngredientDraft = {
    nameFr: ' Thé ',
    nameAr: '',
    unit: 'kg',
    pack: box,
    stockPacks: '',
    stockLoose: '',
    price: '30',
  };
  // What stays the same in each accepted body: blank Arabic names become null, and the 250 g of
  // the box become a factor of 0.250.
  const named = {
    nameFr: 'Thé',
    nameAr: null,
    unit: 'kg',
    pack: { packId: 'box', labelFr: 'Boîte', labelAr: null, factor: '0.250' },
  };

  // Two boxes and 100 g make 2 * 0.250 + 0.100 = 0.600. Without a price the opening stock has a
  // null cost. With a stock of zero there is no opening at all, and the price goes out as a
  // declared cost with two decimals instead of four.
  it.each([
    [{ stockPacks: '2', stockLoose: '100' }, { opening: { quantity: '0.600', unitCost: '120.0000' } }],
    [{ stockPacks: '2', price: '' }, { opening: { quantity: '0.500', unitCost: null } }],
    [{ stockPacks: '0' }, { declaredCost: '120.00' }],
    [{ price: '' }, {}],
  ])('starts its stock and cost from %o', (typed, start) => {
    expect(buildIngredientRequest({ ...tea, ...typed })).toEqual({ body: { ...named, ...start } });
  });

  // The second row has two mistakes, and the stock is the one that is reported. The last row is
  // one gram over the largest pack.
  it.each([
    [{ price: '1.005' }, 'Prix du format invalide (2 décimales au plus).'],
    [{ stockLoose: '0,5', price: 'x' }, 'Stock actuel : Saisir un nombre entier de g.'],
    [{ pack: { ...box, contents: '100000001' } }, 'Un format contient au plus 100000 unités de base.'],
  ])('is refused with %o', (typed, words) => {
    expect(outcome(buildIngredientRequest({ ...tea, ...typed }))).toBe(words);
  });

  // The row number is a position in the templates, so moving a template changes what is tested.
  // Four packs that give 2.000 hold 0.500 each; the other row keeps the 4 as it was typed.
  it.each([
    [1, '2.000'],
    [6, '4.000'],
  ])('of starter row %i counts its stock in the chosen pack, or in pieces', (place, quantity) => {
    const row = {
      preset: INGREDIENT_TEMPLATES[place]!,
      nameFr: '',
      packIndex: 1,
      packId: 'p',
      stock: '4',
      price: '',
    };
    expect(buildPresetIngredientRequest(row)).toMatchObject({ body: { opening: { quantity } } });
  });
});

// Sugar has no entry and is left out, while the typed 0 for tea is sent as 0.000. Coffee comes to
// 2 * 1.000 + 0.300 = 2.300, just what was expected, so tea is the one correction.
it('a count sends a zero, leaves a blank row out, and names the line that is wrong', () => {
  const sheet = ['coffee', 'sugar', 'tea'].map((productId) => ({
    productId,
    unit: 'kg' as const,
    expected: '2.300',
    pack: { factor: '1.000' },
  }));
  const entries = { coffee: { packs: '2', loose: '300' }, tea: { packs: '', loose: '0' } };
  expect(buildCountRequest(sheet, { entries, note: ' ' })).toEqual({
    body: {
      lines: [
        { productId: 'coffee', counted: '2.300' },
        { productId: 'tea', counted: '0.000' },
      ],
    },
    corrections: 1,
  });
  // Tea is the only entry but the third row of the sheet, and the message must name the row that
  // the user sees.
  expect(
    outcome(buildCountRequest(sheet, { entries: { tea: { packs: '1000001', loose: '' } }, note: '' })),
  ).toBe('Ligne 3 : 1 000 000 unités de stock au plus.');
  expect(outcome(buildCountRequest(sheet, { entries: {}, note: '' }))).toBe(
    'Saisissez au moins une quantité comptée.',
  );
});

// The limit itself passes and one thousandth more does not. The ingredient is typed in grams, so
// 1000001 is 1000.001 kg, just above 1000.
it.each([
  ['500', { kind: 'product' }, { body: { code: 'casse', lines: [{ productId: 'p', quantity: '500.000' }] } }],
  ['500.001', { kind: 'product' }, 'Ligne 1 : 500 au plus pour un produit préparé.'],
  ['1000001', { kind: 'ingredient', unit: 'kg', content: null }, 'Ligne 1 : 1000 unités de stock au plus.'],
] as const)('a loss of %s of %o', (quantity, target, expected) => {
  expect(
    outcome(buildWasteRequest({ code: 'casse', note: '', lines: [{ productId: 'p', quantity, target }] })),
  ).toEqual(expected);
});

describe('a preparation', () => {
  const cost = { cost: '8.0000', source: 'average' } as const;
  // One batch yields 1.000 kg from 0.601 kg of a single ingredient, with 0.900 in stock. The cast
  // lets a line carry only the fields that these cases use.
  const syrup = (line: object) => ({
    unit: 'kg' as const,
    yieldQuantity: '1.000',
    lines: [{ quantity: '0.601', onHand: '0.900', ...line }] as unknown as Preparation['lines'],
  });

  // The gap is expected less produced: 1.500 - 1.650 = -0.150, or -10.0 percent. That case needs
  // 0.9015, rounded to 0.902, which is more than the 0.900 in stock; 0.902 * 8 / 1.650 gives
  // 4.3733. Half a batch needs 0.3005, rounded to 0.301, and leaves 0.599. A gap of 20 percent is
  // not unusual, one of 33.3 is.
  it.each([
    [
      '1,5',
      '1650',
      { ecart: '-0.150', ecartPercent: '-10.0', unusual: false, anyNegative: true, unitCost: '4.3733' },
    ],
    ['1.5', '1000', { ecart: '0.500', ecartPercent: '33.3', unusual: true }],
    [
      '0,5',
      '400',
      { unusual: false, anyNegative: false, components: [{ quantity: '0.301', after: '0.599' }] },
    ],
    ['1', '2001', { problem: { key: expect.stringContaining('double') } }],
    ['0.25', '250', { problem: { key: expect.stringContaining('fournées') } }],
  ])('of %s batches that gave %s g', (batches, produced, expected) => {
    expect(productionPreview(syrup({ cost }), batches, produced)).toMatchObject(expected);
  });

  // A line without a cost field leaves `unitCost` out of the result, whereas a cost that is null
  // keeps the key with null. The two must stay distinct.
  it('shows no cost to a cashier, and an unknown one to a manager', () => {
    expect(productionPreview(syrup({}), '1', '1000')).not.toHaveProperty('unitCost');
    expect(productionPreview(syrup({ cost: { cost: null, source: null } }), '1', '1000')).toMatchObject({
      unitCost: null,
    });
  });

  it('expects a yield of less than half a piece too', () => {
    expect(expectedQuantity({ unit: 'piece', yieldQuantity: '0.400', lines: [] }, '1')).toBe('0.400');
  });

  it('is costed by the batch and by the unit, and keeps 90 days at most', () => {
    const known = new Map(['syrup', 'sugar'].map((id) => [id, { unit: 'kg' as const, cost }]));
    const draft = {
      productId: 'syrup',
      yieldText: '900',
      shelfText: '',
      lines: [{ key: '1', ingredientId: 'sugar', quantityText: '600' }],
    };
    // 0.600 kg at 8.0000 makes 4.8000 for the batch, and divided by the 0.900 kg that it yields,
    // 5.3333 per kg.
    expect(preparationCost(draft, known)).toEqual({ batch: '4.8000', perUnit: '5.3333' });
    // A blank shelf life is accepted, and so is 90. Zero, 91 and exponent notation are refused,
    // though 1e1 would be 10 as a number.
    expect(
      ['', '90', '0', '91', '1e1'].map(
        (shelfText) => 'body' in buildPreparationRequest({ ...draft, shelfText }, known),
      ),
    ).toEqual([true, true, false, false, false]);
  });
});

// The end of a range is exclusive, so midnight on the 15th in Dakar gives the 14th. A count is
// named after its own instant: 23:30 UTC is already 00:30 the next day in Casablanca.
it.each([
  ['range', '2026-03-15T00:00:00.000Z', 'Africa/Dakar', 'ecarts-2026-03-14.csv'],
  ['count', '2026-06-14T23:30:00.000Z', 'Africa/Casablanca', 'ecarts-2026-06-15.csv'],
] as const)("the variance file of a %s that ends at %s bears the shop's day", (mode, hi, zone, name) => {
  expect(varianceFileName({ mode, hi }, zone)).toBe(name);
});
