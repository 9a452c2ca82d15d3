/*
 * Checks how picked amounts of check lines turn into the items sent, and when a pick counts as
 * empty or as the whole check. Picks are built up step by step through setPick, as touches on the
 * screen would do.
 */
import { expect, it } from 'vitest';
import { type CheckLine, type Picks, pickedItems, pickState, pickStep, setPick } from './line-picks.ts';

function line(cafeLineId: string, quantity: string, more: Partial<CheckLine> = {}): CheckLine {
  return {
    cafeLineId,
    quantity,
    nameFr: cafeLineId,
    nameAr: null,
    comboInstanceId: null,
    comped: false,
    lineGross: '9.00',
    ...more,
  };
}

const tea = line('tea', '3.000');
/**
 * Not a whole number: a pick of 1 takes the full 1.500.
 */
const fish = line('fish', '1.500');
/**
 * The shared instance ties both lines together, so picking or clearing one does the same to the
 * other.
 */
const [coffee, bread] = [
  line('coffee', '2', { comboInstanceId: 'a' }),
  line('bread', '2', { comboInstanceId: 'a' }),
];
const lines = [tea, fish, coffee, bread];

const picked = (...steps: [CheckLine, number][]) =>
  steps.reduce<Picks>((picks, [one, count]) => setPick(lines, picks, one, count), new Map());
const items = (picks: Picks) =>
  pickedItems(lines, picks).map(({ cafeLineId, quantity }) => `${quantity} ${cafeLineId}`);

it('sends a part of a line as a whole number, and all of it as the till wrote it', () => {
  expect(items(picked([tea, 2]))).toEqual(['2 tea']);
  expect(items(picked([fish, 1], [tea, 3]))).toEqual(['3.000 tea', '1.500 fish']);
});

it('moves a formule and an offered line only whole', () => {
  expect([tea, coffee, { ...tea, comped: true }].map(pickStep)).toEqual([1, 2, 3]);
  expect(items(picked([bread, 2]))).toEqual(['2 coffee', '2 bread']);
  expect(pickState(lines, picked([bread, 2], [coffee, 0]))).toBe('empty');
});

it('knows when nothing would stay', () => {
  // One of the three teas stays behind, so the pick is allowed. With all 3 picked nothing would
  // remain.
  expect(pickState(lines, picked([tea, 2], [fish, 1], [bread, 2]))).toBe('ok');
  expect(pickState(lines, picked([tea, 3], [fish, 1], [bread, 2]))).toBe('all');
});
