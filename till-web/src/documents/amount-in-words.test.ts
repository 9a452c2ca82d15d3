/*
 * Fixes the French spelling of numbers and amounts through tables of examples, and lists the
 * inputs that must throw instead of giving words.
 */
import { expect, it } from 'vitest';
import { amountInWords, numberInWords } from './amount-in-words.ts';

// 80 000 and 280 show "quatre-vingt" without and with its s, as do 200 000 and 200 000 000 for
// "cent".
it.each([
  [17, 'dix-sept'],
  [21, 'vingt et un'],
  [70, 'soixante-dix'],
  [71, 'soixante et onze'],
  [77, 'soixante-dix-sept'],
  [81, 'quatre-vingt-un'],
  [91, 'quatre-vingt-onze'],
  [99, 'quatre-vingt-dix-neuf'],
  [100, 'cent'],
  [203, 'deux cent trois'],
  [280, 'deux cent quatre-vingts'],
  [1001, 'mille un'],
  [80_000, 'quatre-vingt mille'],
  [200_000, 'deux cent mille'],
  [200_000_000, 'deux cents millions'],
  [1_080_000_000, 'un milliard quatre-vingts millions'],
])('%i is "%s"', (value, words) => {
  expect(numberInWords(value)).toBe(words);
});

// A single decimal counts tens of centimes, so 1200.5 ends in fifty.
it.each([
  ['1200.5', 'MAD', 'mille deux cents dirhams et cinquante centimes'],
  ['0.01', 'MAD', 'zéro dirham et un centime'],
  ['1000000.00', 'MAD', 'un million dirhams'],
  ['1', 'XOF', 'un franc CFA'],
  ['1000000.00', 'XOF', 'un million de francs CFA'],
  ['2000000.02', 'XAF', 'deux millions de XAF et deux centimes'],
])('%s %s is "%s"', (amount, currency, words) => {
  expect(amountInWords(amount, currency)).toBe(words);
});

// The first three fail the pattern, 1.50 has centimes that the franc CFA lacks, and the last is
// one above the largest number that can be spelled.
it.each(['-1', '1,5', '1.005', '1.50', '1000000000000'])('%s francs have no words', (amount) => {
  expect(() => amountInWords(amount, 'XOF')).toThrow(RangeError);
});
