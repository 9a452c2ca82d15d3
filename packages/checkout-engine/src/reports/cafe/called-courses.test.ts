/*
 * Plays one table's order across several tills and checks the kitchen figures that come out. The
 * terrace's till sends the order and calls its second course, while the cook presses buttons on a
 * screen paired with the hub. `settle` follows each step so that the next till works on what the
 * last one did. The same figures are then expected from the till that takes the check over.
 */
import type { CafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { openCafeTills } from '@kavru/tests/support/shop-network/cafe-tills';
import { expect, test } from 'vitest';

/**
 * Reports are asked for this one day, so the order has to fall on it.
 */
const DAY = '2026-01-15';

/** A table whose check the terrace's till holds. The cook reads it on a screen of the hub. */
function openTable() {
  const tills = openCafeTills();
  const { hub, terrace, all, settle } = tills;
  const { engine, tenantId, atTill } = hub;
  for (const till of all) {
    till.engine.setRestaurantSetting({ ...till.owner, enabled: true, coversPrompt: 'optional' });
  }
  engine.setKdsStationRoute({ ...atTill, station: 'cuisine', route: 'screen' });
  const screen = { kind: 'kitchen' as const, stations: ['cuisine'], label: 'Chaud' };
  // The screen needs three steps in this order: a code is issued, pairing with it yields the
  // screen's id, and that id is confirmed.
  const { code } = engine.issueKdsPairingCode({ ...atTill, ...screen });
  const { screenId } = engine.pairKdsScreen({ ...atTill, code });
  engine.confirmKdsScreen({ ...atTill, screenId, addresses: [] });
  const table = { label: '7', seats: 4, shape: 'square', x: 0, y: 0, w: 1, h: 1 } as const;
  const { areaId } = engine.listFloor(tenantId).areas[0]!;
  const { tableId } = engine.saveTable({ ...atTill, ...table, areaId });
  // The settings and the table were made before this point, the table at the hub. The terrace's
  // till needs them for the order it sends next.
  settle();

  // The same dish twice, once in course 1 and once in course 2, so that a second course is left to
  // call.
  const lines = [1, 2].map((course) => ({ ...of('tajine', '1'), course }));
  const { order } = terrace.send(lines, { restaurant: { tableId, covers: 2 } });
  const { orderId } = order;
  // Times are counted from the order's own creation, so the expected seconds don't depend on how
  // fast the test runs.
  const after = (seconds: number) => Date.parse(order.createdAt) + 1000 * seconds;
  settle();
  return {
    ...tills,
    orderId,
    press(button: 'kdsMarkReady' | 'kdsRecall', seconds: number) {
      const cook = { ...atTill, screen: { tenantId, screenId } };
      // Takes the first card of the feed as the cook sees it now, and hands its fields back with
      // the button.
      const [card] = engine.kdsFeed({ ...cook, feedEpoch: 'e', epoch: 'e' }).feed.cards;
      engine[button]({ ...cook, ...card!, now: after(seconds) });
      settle();
    },
    call(seconds: number, again = false) {
      terrace.engine.fireCourse({ ...terrace.atTill, orderId, course: 2, again, at: after(seconds) });
      settle();
    },
  };
}

/** What a till tells the owner of its kitchen, in its report and to the cloud. */
async function toldBy({ engine, tenantId, device }: CafeShop) {
  const { kitchen } = await engine.cafeReport({ tenantId, from: DAY, to: DAY, sections: ['kitchen'] });
  engine.enqueueCafeCloudFacts(tenantId, device.deviceId);
  const facts = engine.listPendingOutbox().filter(({ eventType }) => eventType === 'cafe_kitchen.ticket');
  const { kitchenTicket } = facts.at(-1)!.payload as { kitchenTicket: Record<string, string> };
  const { createdAt, readyAt, recallCount } = kitchenTicket;
  // The fact holds two timestamps. Their difference in seconds makes it comparable with the
  // report's median.
  return {
    report: kitchen!.map(({ sentToReady, recalls }) => [sentToReady.median, recalls]),
    fact: [(Date.parse(readyAt!) - Date.parse(createdAt!)) / 1000, recallCount],
  };
}

test('the time in which guests eat is no cooking time, and a called course no recall, whichever till tells', async () => {
  const { terrace, bar, orderId, press, call, settle, requestOrder } = openTable();
  press('kdsMarkReady', 10);
  press('kdsRecall', 12);
  press('kdsMarkReady', 17);
  call(80);
  call(90, true);
  press('kdsMarkReady', 200);
  // The card was ready at 10, recalled at 12 and ready again at 17, which gives 17 seconds and one
  // recall. The calls at 80 and 90 and the press at 200 must change neither number.
  const told = { report: [[17, 1]], fact: [17, 1] };
  expect(await toldBy(terrace)).toEqual(told);

  requestOrder(bar, orderId);
  settle();
  expect(await toldBy(bar)).toEqual(told);
});
