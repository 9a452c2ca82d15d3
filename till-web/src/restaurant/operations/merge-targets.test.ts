/*
 * Checks which checks `mergeTargets` offers, in which order, and that a missing state gives none.
 */
import { expect, it } from 'vitest';
import { mergeTargets } from './merge-targets.ts';

it('offers every other open check that stands on the floor plan', () => {
  const check = (orderId: string) => ({ orderId });
  const state = {
    tables: [
      { tableId: 't1', checks: [check('a'), check('b')] },
      { tableId: 'gone', checks: [check('c')] },
      { tableId: 't2', checks: [check('d')] },
    ],
  };
  // Listed in another order than the state, whose order the result keeps; check c drops out
  // because its table is missing here.
  const floor = { tables: [{ tableId: 't2' }, { tableId: 't1' }] };
  expect(
    mergeTargets(state, floor, 'a').map(({ check: { orderId }, table }) => orderId + table.tableId),
  ).toEqual(['bt1', 'dt2']);
  expect(mergeTargets(undefined, floor, 'a')).toEqual([]);
});
