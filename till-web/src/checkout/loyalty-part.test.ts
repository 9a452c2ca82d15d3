import { expect, it } from 'vitest';
import { pointsPart } from './loyalty-part.ts';

const terms = { settings: { pointsPerMad: '10', minPoints: 0 } } as Parameters<typeof pointsPart>[1];

it.each<[bigint, bigint]>([
  [1234n, 124n],
  [-500n, 0n],
])('asks for the points that the engine will take, and never for fewer than none: %s', (amount, points) => {
  expect(pointsPart(amount, terms, 2).points).toBe(points);
});
