/*
 * Checks which version label a basket gets from its lines and rules. Rows that combine several
 * rules show which one wins: a differing scale comes before group prices, and those come before a
 * tip.
 */
import { expect, it } from 'vitest';
import { type BasketRules, calculationVersionFor, type VersionedLine } from './calculation-version.ts';

// The formule has an empty option list, so its combo alone lifts it to 2026.3. Scale 2 changes
// nothing, whereas 0 outranks the other rules.
it.each<[string, VersionedLine[], BasketRules, string]>([
  ['a plain sale', [{}], { scale: 2 }, 'kavru-calc-2026.2'],
  ['an option', [{ modifiers: [{ optionId: 'milk', priceDelta: '1.00' }] }], {}, 'kavru-calc-2026.3'],
  ['a formule', [{ modifiers: [], combo: {} }], {}, 'kavru-calc-2026.3'],
  ['an option taken twice', [{ modifiers: [{ optionId: 'shot', quantity: 2 }] }], {}, 'kavru-calc-2026.4'],
  [
    'a cheaper option',
    [{ modifiers: [{ optionId: 'small', priceDelta: '-1.00' }] }],
    {},
    'kavru-calc-2026.4',
  ],
  ['a tip', [{ combo: {} }], { tip: true }, 'kavru-calc-2026.5'],
  ['a rate of the order mode', [{}], { modeRated: true }, 'kavru-calc-2026.5'],
  ['group prices and a tip', [{}], { scale: 2, groupPriced: true, tip: true }, 'kavru-calc-2026.6'],
  ['a currency without decimals', [{}], { scale: 0, groupPriced: true, tip: true }, 'kavru-calc-2026.7'],
])('%s', (_, lines, rules, label) => {
  expect(calculationVersionFor(lines, rules)).toBe(label);
});
