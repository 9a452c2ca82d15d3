import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createNetProfileWatch } from './network-profile.ts';

test.each([
  ['win32', 'Private\r\nPUBLIC\r\n', 'public'],
  ['win32', 'DomainAuthenticated\r\n', 'private'],
  ['win32', '', null],
  ['win32', new Error('no shell'), null],
  ['linux', 'Public', null],
] as const)('on %s, the output %j', async (platform, output, profile) => {
  const read = () => (output instanceof Error ? Promise.reject(output) : Promise.resolve(output));
  const watch = createNetProfileWatch(platform, read);
  watch.start();
  await setImmediate();
  watch.stop();
  expect(watch.current()).toBe(profile);
});
