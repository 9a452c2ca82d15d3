/*
 * Plays the same story five times: a receipt of 5 is sent, its answer is lost, and a second one
 * follows. The cases differ in whether the first was booked all the same, and in whether the
 * second has the same quantity and form.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { scriptedTill } from '../testing/screen.ts';
import { bookOnce } from './book-once.ts';

afterEach(() => vi.unstubAllGlobals());

it.each([
  { arrived: true, again: '5', outcome: 'booked', stock: ['5', '5'] },
  { arrived: true, again: '5', form: 'reopened', outcome: 'earlier', stock: ['5', '5'] },
  { arrived: true, again: '6', outcome: 'earlier', stock: ['5', '5'] },
  { arrived: false, again: '5', outcome: 'booked', stock: ['5', '5'] },
  { arrived: false, again: '6', outcome: 'booked', stock: ['6', '5'] },
])(
  'after a lost answer (arrived: $arrived) $again more is $outcome',
  async ({ arrived, again, form = 'first', outcome, stock }) => {
    // Yesterday's delivery was of the same size.
    const movements = [{ movementId: 'm1', reason: 'receipt' as const, quantityDelta: '5' }];
    let answering = false;
    scriptedTill({
      'GET /api/stock/p/movements': () => ({ movements }),
      'POST /api/stock/receive': ({ quantity }) => {
        // A lost request that arrived is booked before the error is thrown. New movements go in
        // front, because `bookOnce` takes the first as the latest.
        if (arrived || answering)
          movements.unshift({
            movementId: `m${movements.length + 1}`,
            reason: 'receipt',
            quantityDelta: quantity,
          });
        if (!answering) throw new TypeError('lost');
        return {};
      },
    });
    await expect(bookOnce({ productId: 'p', quantity: '5' }, 'first')).rejects.toThrow('unreachable');
    answering = true;
    // With `arrived` true, the new movement m2 stands before m1, so nothing is sent again.
    expect(await bookOnce({ productId: 'p', quantity: again }, form)).toBe(outcome);
    expect(movements.map(({ quantityDelta }) => quantityDelta)).toEqual(stock);
  },
);
