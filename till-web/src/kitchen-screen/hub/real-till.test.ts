// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { of } from '../../../../tests/support/catalogue.ts';
import { openShopNetwork } from '../../../../tests/support/shop-network/shop-network.ts';
import { createKdsApiClient } from './hub-client.ts';
import type { KdsScreenRecord } from './screen-record.ts';

async function pairedScreen() {
  const { shop, port, manage, issueCode } = await openShopNetwork();
  let record: KdsScreenRecord | null = null;
  const onUnpaired = vi.fn();
  const client = createKdsApiClient({
    // Read at each request, so the client that paired with null goes on with the record set below.
    screen: () => record,
    onUnpaired,
    // A kept connection has timed out when the test itself worked for seconds since the last request.
    fetch: (path, init) =>
      fetch(`http://127.0.0.1:${port}${path}`, {
        ...init,
        headers: { ...init?.headers, connection: 'close' },
      }),
  });
  const { screen, key, hub } = await client.pair(await issueCode('kitchen'));
  // The key and hub id make the requests that follow go through the sealed session.
  record = { ...screen, key, hub, status: 'active', verifyNumber: null };
  await manage(`POST /api/kds/screens/${screen.screenId}/confirm`);
  return { shop, manage, client, screen, onUnpaired };
}

test('the page’s own client pairs with a real till, marks a card ready, and learns that it was revoked', async () => {
  const { shop, manage, client, screen, onUnpaired } = await pairedScreen();
  shop.send();
  const [card] = (await client.feed({ visible: true })).cards;
  expect((await client.ready(card!.orderId, 'cuisine', card!.guard!)).card.state).toBe('ready');

  await manage(`POST /api/kds/screens/${screen.screenId}/revoke`);
  // A bare 401 would come out with status 0 and not as unpaired. This passes only if the refusal
  // came sealed or carried the proof of revocation.
  await expect(client.feed({ visible: true })).rejects.toMatchObject({ unpaired: true });
  expect(onUnpaired).toHaveBeenCalled();
});

test('a screen that starts again gets all cards of a busy day on which nobody pressed « Prêt »', async () => {
  const { shop, client } = await pairedScreen();
  // The notes run from "invité 0" to "invité 19", so no two dishes of an order are alike.
  const dishes = Array.from({ length: 20 }, (_, place) =>
    of('tajine', '1', { kitchenNote: `invité ${place}` }),
  );
  for (let sent = 0; sent < 150; sent++) shop.send(dishes);
  // Without `since` and `epoch` this asks as a fresh screen does. The 150 orders of 20 dishes,
  // 3000 in all, must arrive in one answer within the default timeout of 8 seconds.
  expect((await client.feed({ visible: true })).cards).toHaveLength(150);
});
