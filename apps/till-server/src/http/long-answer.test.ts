import { expect, test } from 'vitest';
import { longAnswer } from './long-answer.ts';

test('a long list comes whole, and whoever waits at the counter is served before its end', async () => {
  let served = 0;
  const servedBefore: number[] = [];
  function* parts() {
    for (const part of [[{ name: 'thé' }, { name: ']}' }], [], [{ name: 'أتاي' }]]) {
      servedBefore.push(served);
      setImmediate(() => {
        served += 1;
      });
      yield part;
    }
  }
  const { body } = await longAnswer({ version: '1' }, 'products', parts());
  expect(JSON.parse(body.toString())).toEqual({
    version: '1',
    products: [{ name: 'thé' }, { name: ']}' }, { name: 'أتاي' }],
  });
  expect(servedBefore).toEqual([0, 1, 1]);
});
