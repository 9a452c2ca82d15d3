/*
 * Checks how an amount due turns into points, rounded up, and which promotion calls announce a
 * change to other screens. The second test scripts the till's answers and counts `kavru:changed`
 * events on the window.
 */
import { expect, it, vi } from 'vitest';
import { scriptedTill } from '../testing/screen.ts';
import { loyaltyPointsFor, promotionsApi } from './promotions-api.ts';

// 1234 minor units at a rate of 10 make 123.4 points, so 124. A rate with five decimals is no rate
// and gives 0.
it.each<[bigint, string, number, bigint]>([
  [1234n, '10', 2, 124n],
  [301n, '0,5', 2, 2n],
  [500n, '10', 0, 5000n],
  [500n, '0', 2, 0n],
  [500n, '1.00001', 2, 0n],
  [-500n, '10', 2, 0n],
])('asks for the points that the engine will take: %s at %s', (amount, rate, scale, points) => {
  expect(loyaltyPointsFor(amount, rate, scale)).toBe(points);
});

it('tells other screens of what was saved, and of nothing else', async () => {
  const settings = { enabled: true, pointsPerMad: '1' };
  scriptedTill({ 'POST /api/loyalty': settings, 'POST /api/customers/a%2Fb/loyalty/prepare': {} });
  const changed = vi.fn();
  window.addEventListener('kavru:changed', changed);
  await promotionsApi.prepareLoyalty('a/b', '10.00');
  // No answer is scripted for this route, so the call fails, and a failed save must announce
  // nothing.
  await expect(promotionsApi.create({} as never)).rejects.toMatchObject({ code: 'server_unreachable' });
  expect(changed).not.toHaveBeenCalled();
  await promotionsApi.setLoyalty(settings);
  expect(changed).toHaveBeenCalledOnce();
  window.removeEventListener('kavru:changed', changed);
  vi.unstubAllGlobals();
});
