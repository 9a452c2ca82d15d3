/*
 * Pins down how expenses are summed by category and how a cost is written as a deduction.
 */
import { expect, it } from 'vitest';
import { formatDeduction, totalsByCategory } from './expense-figures.ts';

it('adds up the valid expenses of each category, the largest first and the smallest still visible', () => {
  const spent = (categoryName: string, amount: string, voidedAt: string | null = null) => ({
    categoryName,
    amount,
    voidedAt,
  });
  // 10.50 of 10.75 is 97.67 percent, cut to 97; 0.25 is 2.3 percent, raised to the minimum of 3.
  // The void 99.00 is missing from the total as well.
  expect(
    totalsByCategory([
      spent('Divers', '0.25'),
      spent('Loyer', '10.10'),
      spent('Eau', '99.00', 'today'),
      spent('Loyer', '0.40'),
    ]),
  ).toEqual({
    total: '10.75',
    shares: [
      { name: 'Loyer', total: '10.50', percent: 97 },
      { name: 'Divers', total: '0.25', percent: 3 },
    ],
  });
});

it.each([
  ['6.00', '−6,00'],
  ['0.00', '0,00'],
  ['-6.00', '+6,00'],
])('shows a cost of %s as %s', (cost, shown) => {
  expect(formatDeduction(cost)).toBe(shown);
});
