import { setImmediate as pause } from 'node:timers/promises';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { reportFlight } from './one-at-a-time.ts';

it('computes one report after the other, an identical one once, and goes on after a failure', async () => {
  const { engine } = openTestShop();
  const steps: string[] = [];
  const ask = (name: string) =>
    reportFlight(engine, [name], async () => {
      steps.push(`${name} begins`);
      await pause();
      steps.push(`${name} ends`);
      if (name === 'broken') throw new Error(name);
      return name;
    }).catch(() => 'failed');

  expect(await Promise.all(['broken', 'sound', 'broken'].map(ask))).toEqual(['failed', 'sound', 'failed']);
  expect(steps.splice(0)).toEqual(['broken begins', 'broken ends', 'sound begins', 'sound ends']);
  await ask('broken');
  expect(steps).toEqual(['broken begins', 'broken ends']);
});
