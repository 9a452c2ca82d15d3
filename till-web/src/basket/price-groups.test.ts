/*
 * Checks when a customer's id is passed on for group prices, and how a group's terms are put into
 * words.
 */
import { expect, it } from 'vitest';
import { priceCustomerIdOf, priceListSummary } from './price-groups.ts';

it('asks for group prices only where a customer has any', () => {
  const customer = { customerId: 'c', groupId: 'g' };
  expect(priceCustomerIdOf(customer)).toBe('c');
  expect([
    priceCustomerIdOf(customer, { cafe: true }),
    priceCustomerIdOf({ customerId: 'c', groupId: null }),
    priceCustomerIdOf(null),
  ]).toEqual([null, null, null]);
});

it.each([
  [3, '10.00', '3 prix spéciaux · −10 % sur le reste'],
  [2, null, '2 prix spéciaux'],
  [0, '12.50', '−12,5 % sur tout'],
  [0, '7.25', '−7,25 % sur tout'],
  [0, null, ''],
])('says what a group with %i prices and %s percent pays', (count, percentOff, words) => {
  // Only the number of prices reaches the text, so repeating one product is enough.
  const prices = Array.from({ length: count }, () => ({ productId: 'p', unitPrice: '1.00' }));
  expect(priceListSummary({ prices, percentOff })).toBe(words);
});
