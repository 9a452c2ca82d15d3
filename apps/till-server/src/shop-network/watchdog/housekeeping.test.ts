import { openShopNetwork } from '@kavru/tests/support/shop-network/shop-network';
import { expect, test } from 'vitest';
import { Housekeeping } from './housekeeping.ts';
import { Presence } from './presence.ts';

const DAY_MS = 86_400_000;

test.each([
  ['thirty days of work', DAY_MS, [30]],
  ['a clock that jumps through forty dates in as many minutes', 60_000, []],
])('a silent screen after %s', async (_case, elapsedMs, revokedOnDays) => {
  const { shop, shopNetwork, addTablet } = await openShopNetwork();
  const [working, silent] = [await addTablet('kitchen', 21), await addTablet('kitchen', 22)];
  shopNetwork.watchdog.stop();
  let now = 0;
  const presence = new Presence(() => now);
  const housekeeping = new Housekeeping(shop.engine, shop.config, presence, now);

  const revoked = [];
  for (let day = 0; day < 40; day++, now += elapsedMs) {
    presence.recordRequest({ screenId: working.screenId, kind: 'kitchen', stations: [] }, '127.0.0.21');
    const pass = housekeeping.run({ now, wall: Date.now() + day * DAY_MS }, true);
    revoked.push(...pass.revoked.map((screenId) => [day, screenId]));
  }
  expect(revoked).toEqual(revokedOnDays.map((day) => [day, silent.screenId]));
});
