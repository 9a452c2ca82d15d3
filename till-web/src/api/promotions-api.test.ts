import { expect, it } from 'vitest';
import { loyaltyPointsFor, parsePointsRate } from './promotions-api.ts';

it('asks for as many points as the engine will book', () => {
  expect(loyaltyPointsFor(1234n, '10', 2)).toBe(124n);
  expect(loyaltyPointsFor(301n, '0,5', 2)).toBe(2n);
  expect(loyaltyPointsFor(500n, '10', 0)).toBe(5000n);
  expect(loyaltyPointsFor(1n, '0.0001', 2)).toBe(1n);
  expect([loyaltyPointsFor(100n, '0', 2), loyaltyPointsFor(0n, '10', 2)]).toEqual([0n, 0n]);
});

it('takes no rate that the engine would refuse', () => {
  expect(parsePointsRate(' 7,5 ')).toBe(75_000n);
  for (const text of ['', '0.0', '1234567', '1.23456', '-1']) expect(parsePointsRate(text)).toBeNull();
});
