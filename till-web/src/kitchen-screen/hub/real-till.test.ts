// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { openShopNetwork } from '../../../../tests/support/shop-network/shop-network.ts';
import { createKdsApiClient } from './hub-client.ts';
import type { KdsScreenRecord } from './screen-record.ts';

test('the page’s own client pairs with a real till, marks a card ready, and learns that it was revoked', async () => {
  const { shop, port, manage, issueCode } = await openShopNetwork();
  let record: KdsScreenRecord | null = null;
  const onUnpaired = vi.fn();
  const client = createKdsApiClient({
    screen: () => record,
    onUnpaired,
    fetch: (path, init) => fetch(`http://127.0.0.1:${port}${path}`, init),
  });
  const { screen, key, hub } = await client.pair(await issueCode('kitchen'));
  record = { ...screen, key, hub, status: 'active', verifyNumber: null };
  await manage(`POST /api/kds/screens/${screen.screenId}/confirm`);

  shop.send();
  const [card] = (await client.feed({ visible: true })).cards;
  expect((await client.ready(card!.orderId, 'cuisine', card!.guard!)).card.state).toBe('ready');

  await manage(`POST /api/kds/screens/${screen.screenId}/revoke`);
  await expect(client.feed({ visible: true })).rejects.toMatchObject({ unpaired: true });
  expect(onUnpaired).toHaveBeenCalled();
});
