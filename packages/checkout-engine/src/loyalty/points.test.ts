import { Fixed } from '@kavru/decimal/fixed';
import { describe, expect, it } from 'vitest';
import { maxRedeemable, pointsEarnedOn, pointsRefundShare } from './points.ts';

const dh = (amount: string) => Fixed.fromString(amount, 2);

it.each([
  ['10.99', '1', 10],
  ['9.99', '0.1', 0],
])('%s paid at a rate of %s earns %i points', (paid, rate, points) => {
  expect(pointsEarnedOn(dh(paid), rate)).toBe(points);
});

describe('the most that points may pay', () => {
  const settings = {
    enabled: true,
    pointsPerMad: '10',
    minPoints: 0,
    maxPerSale: null,
    approvalAbove: null,
  };
  it.each([
    ['all that the points are worth', {}, 95, '20.00', '9.50'],
    ['the cap', { maxPerSale: '5.00' }, 95, '20.00', '5.00'],
    ['the cap of a currency without decimals', { maxPerSale: '5' }, 95, '20.00', '5.00'],
    ['what is due', {}, 95, '3.20', '3.20'],
    ['nothing below the fewest points of a payment', { minPoints: 50 }, 95, '3.20', '0.00'],
    ['nothing without points', {}, 0, '3.20', '0.00'],
  ])('is %s', (_what, different, spendable, due, most) => {
    expect(maxRedeemable({ ...settings, ...different }, spendable, dh(due)).toString()).toBe(most);
  });
});

describe('returning a sale of 100 that was paid with 20 on the carnet and 30 in points', () => {
  const returned = (refundedSoFar: string, priorAmount: string, priorPoints: number, available: string) => {
    const { amount, points } = pointsRefundShare({
      saleTotal: dh('100.00'),
      receivable: dh('20.00'),
      paidWithPoints: dh('30.00'),
      pointsSpent: 300,
      refundedSoFar: dh(refundedSoFar),
      priorAmount: dh(priorAmount),
      priorPoints,
      available: dh(available),
    });
    return [amount.toString(), points];
  };

  it('gives back the carnet first, then the points in proportion, and in the end all of them', () => {
    expect(returned('20.00', '0.00', 0, '0.00')).toEqual(['0.00', 0]);
    expect(returned('60.00', '0.00', 0, '40.00')).toEqual(['15.00', 150]);
    expect(returned('60.01', '15.00', 150, '0.01')).toEqual(['0.00', 0]);
    expect(returned('100.00', '15.00', 150, '39.99')).toEqual(['15.00', 150]);
  });
});
