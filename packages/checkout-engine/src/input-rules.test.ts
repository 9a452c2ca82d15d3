import { expect, it } from 'vitest';
import { assertYmd, cutText, listLimit } from './input-rules.ts';

it('takes only dates that exist', () => {
  expect(() => assertYmd('2024-02-29', 'asOf')).not.toThrow();
  for (const date of ['2023-02-29', '2026-02-30', '2026-13-01', '2026-2-01', '01/02/2026', '']) {
    expect(() => assertYmd(date, 'from')).toThrow(`from must be a calendar date YYYY-MM-DD, got ${date}`);
  }
  expect(() => assertYmd({ toString: 1 }, 'to')).toThrow(RangeError);
});

it('cuts a text without leaving half an emoji, which the cloud would refuse', () => {
  expect(cutText('Léa 🎂', 5)).toBe('Léa ');
  expect(cutText('Léa 🎂', 6)).toBe('Léa 🎂');
});

it.each([
  [undefined, 50],
  [Number.NaN, 50],
  [0, 1],
  [7.9, 7],
  [9999, 500],
])('lists %s rows as %i', (asked, rows) => {
  expect(listLimit(asked, 50, 500)).toBe(rows);
});
