import { afterEach, expect, it, vi } from 'vitest';
import { scriptedTill } from '../../testing/screen.ts';
import { requestWithoutId } from '../../ui/sending/request-without-id.ts';
import { stockAttempt } from './stock-attempt.ts';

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
    const first = requestWithoutId('stock p');
    await expect(first.send(stockAttempt({ productId: 'p', quantity: '5' }))).rejects.toThrow('unreachable');
    answering = true;
    const request = form === 'first' ? first : requestWithoutId('stock p');
    const sent = request.send(stockAttempt({ productId: 'p', quantity: again }));
    if (outcome === 'booked') await sent;
    else await expect(sent).rejects.toThrow(/déjà enregistrée \(quantité : .5.\)/);
    expect(movements.map(({ quantityDelta }) => quantityDelta)).toEqual(stock);
  },
);
