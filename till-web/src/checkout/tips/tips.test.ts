import { expect, it } from 'vitest';
import { amountToCollect, changeOf, isLargeTip, roundUpTip, tipIssue, tipTenderKind } from './tips.ts';

it('keeps a tip within what the engine accepts', () => {
  const tip = (amount: bigint, total: bigint, method = 'cash', cardPart?: bigint) =>
    tipIssue({
      tip: amount,
      total,
      method: tipTenderKind(method),
      ...(cardPart !== undefined && { cardPart }),
    });
  expect(tip(2000n, 1500n)).toBeNull();
  expect(tip(2001n, 1500n)).toBe('too_large');
  expect(tip(5000n, 5000n)).toBeNull();
  expect(tip(100n, 5000n, 'cheque')).toBe('method');
  expect(tip(100n, 5000n, 'external_terminal', 0n)).toBe('no_card');
  expect(tip(0n, 5000n, 'credit')).toBeNull();
  expect([isLargeTip(600n, 1000n), isLargeTip(500n, 1000n)]).toEqual([true, false]);
  expect([roundUpTip(1230n, 500n), roundUpTip(1500n, 500n)]).toEqual([270n, 500n]);
  expect([changeOf(2000n, 1500n), changeOf(1500n, 1500n)]).toEqual([500n, null]);
  expect([amountToCollect(-5n, 10n, 'cash'), amountToCollect(100n, 10n, 'external_terminal')]).toEqual([
    10n,
    100n,
  ]);
});
