/*
 * Checks that `repeatableRequest` books a delivery once, however its answers get lost. A scripted
 * till notes in `stock` what it books, while `receive` sets the `fate` of the next attempt and
 * sends it through `book`. The tests compare what the form is told with what the stock then holds.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { tillApi } from '../../api/calls/till-api.ts';
import { LostAnswer, Refusal, scriptedTill } from '../../testing/screen.ts';
import { repeatableRequest } from './repeatable-request.ts';

let stock: string[];
/** What becomes of the next delivery that reaches the till. */
let fate: 'answered' | 'unheard' | 'never arrives' | 'refused';

beforeEach(() => {
  localStorage.clear();
  stock = [];
  scriptedTill({
    'POST /api/stock/receive': ({ quantity }) => {
      if (fate === 'never arrives') return undefined;
      if (fate === 'refused') return new Refusal(409, 'product_archived');
      // Pushed before the answer can get lost, so an unheard delivery is in stock all the same.
      // Nothing here looks at the request id: a repeat under a booked one must be answered before
      // it gets to this line.
      stock.push(quantity);
      const movement = { quantityDelta: quantity };
      return fate === 'unheard' ? new LostAnswer(movement) : movement;
    },
  });
});
afterEach(() => vi.unstubAllGlobals());

function receive(request: ReturnType<typeof repeatableRequest>, quantity: string, then: typeof fate) {
  fate = then;
  return request.book(
    (id) => tillApi.receiveStock({ productId: 'p', quantity }, id),
    ({ quantityDelta }) => quantityDelta,
  );
}

it.each([
  { first: 'unheard', again: '5', outcome: 'booked', stock: ['5'] },
  { first: 'unheard', again: '5', form: 'reopened', outcome: 'earlier', stock: ['5'] },
  { first: 'unheard', again: '6', outcome: 'earlier', stock: ['5'] },
  { first: 'never arrives', again: '5', outcome: 'booked', stock: ['5'] },
  { first: 'never arrives', again: '6', form: 'reopened', outcome: 'booked', stock: ['6'] },
] as const)(
  'a delivery that is $first, and then sent with $again in a form that is $form, is $outcome',
  async (one) => {
    const { first, again, outcome } = one;
    const form = repeatableRequest('receipt p');
    await expect(receive(form, '5', first)).rejects.toThrow('unreachable');
    // A reopened form has no id in its own memory and takes the one stored under the subject. The
    // lost attempt is then not its own, so even an unchanged 5 is reported as recorded earlier.
    const later = 'form' in one ? repeatableRequest('receipt p') : form;
    const sent = receive(later, again, 'answered');
    if (outcome === 'booked') expect(await sent).toEqual({ quantityDelta: again });
    else await expect(sent).rejects.toThrow(/déjà enregistrée \(5\).*seulement si elle s'y ajoute/);
    expect(stock).toEqual(one.stock);

    // What was answered or named once is settled: the next one is another delivery.
    await receive(later, again, 'answered');
    expect(stock).toEqual([...one.stock, again]);
  },
);

it('goes on asking for an unheard delivery after its repeat was refused', async () => {
  const form = repeatableRequest('receipt p');
  await expect(receive(form, '5', 'never arrives')).rejects.toThrow();
  // `send` drops a refused id only if no earlier attempt has used it, and here one may have been
  // booked.
  await expect(receive(form, '5', 'refused')).rejects.toThrow();
  await expect(receive(form, '5', 'unheard')).rejects.toThrow();
  await receive(form, '5', 'answered');
  expect(stock).toEqual(['5']);
});

it('makes one thing only, however often the form is changed and sent', async () => {
  const form = repeatableRequest();
  await expect(receive(form, '5', 'unheard')).rejects.toThrow('unreachable');
  for (const changed of ['6', '7']) {
    // Without a subject the problem is thrown inside `send`, before it forgets the id. So 7 goes
    // out under the id of 5 too, and is told of 5 again.
    await expect(receive(form, changed, 'answered')).rejects.toThrow(/déjà enregistrée \(5\).*Fermez/);
  }
  expect(await receive(form, '5', 'answered')).toEqual({ quantityDelta: '5' });
  expect(stock).toEqual(['5']);
});
