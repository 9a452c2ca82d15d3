/*
 * Plays a lunch service through the waiter's client, in a restaurant whose tables and dishes exist
 * already. Table labels are resolved to ids from the floor plan and dishes from `menu`, so the
 * names here must match both exactly. The parties of `LUNCH` order and pay one after the other;
 * then the rest order and stay, the last of them with its bill requested.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { IdsByName } from './selling.ts';
import type { TillClient } from './till-client.ts';

// Those who have eaten, paid and gone give the reports something to tell. The others are still on the floor.

type Party = [table: string, covers: number, dishes: Record<string, string>];

const LUNCH: Party[] = [
  ['1', 2, { Harira: '2', 'Tajine de poulet': '2', 'Café noir': '2' }],
  ['3', 4, { Zaalouk: '2', 'Couscous sept légumes': '4', "Jus d'orange": '3' }],
  ['21', 1, { 'Tajine de kefta': '1', 'Café noir': '1' }],
  ['6', 5, { Briouates: '3', "Tajine d'agneau": '2', 'Pastilla au poulet': '3', Jawhara: '2' }],
  ['24', 3, { 'Salade marocaine': '2', 'Brochettes de poulet': '3', "Jus d'orange": '3' }],
  ['2', 2, { 'Cornes de gazelle': '2', 'Café noir': '2' }],
  ['9', 4, { Harira: '4', 'Tajine de poulet': '3', 'Oranges à la cannelle': '4' }],
];

/**
 * Kept apart from `STILL_HERE` because its order's id is needed for the bill.
 */
const WANTS_THE_BILL: Party = ['10', 2, { 'Brochettes de poulet': '2', "Jus d'orange": '2' }];
const STILL_HERE: Party[] = [
  ['8', 6, { 'Couscous sept légumes': '4', 'Tajine de kefta': '2', "Jus d'orange": '6' }],
  ['22', 2, { 'Café noir': '2' }],
];

export async function serveLunch(waiter: TillClient, menu: IdsByName): Promise<void> {
  const floor = await waiter('GET /api/restaurant/floor', {});
  const tables = new IdsByName(floor.tables.map(({ label, tableId }) => [label, tableId]));
  const linesOf = (dishes: Record<string, string>) =>
    Object.entries(dishes).map(([dish, quantity]) => ({ productId: menu.of(dish), quantity }));
  const takeOrder = async ([table, covers, dishes]: Party) => {
    const { order } = await waiter('POST /api/cafe/orders', {
      requestId: newId(),
      mode: 'sur_place',
      restaurant: { tableId: tables.of(table), covers },
      lines: linesOf(dishes),
    });
    return order;
  };

  for (const [place, party] of LUNCH.entries()) {
    // The tender must state an amount, so the same lines are priced first: the first party owes
    // 50.00 + 160.00 + 28.00 = 238.00.
    const { total } = await waiter('POST /api/quote', { lines: linesOf(party[2]) });
    const order = await takeOrder(party);
    // `lines` stays empty as the dishes come from the order, which is named with its current
    // revision.
    await waiter('POST /api/checkout', {
      checkoutId: newId(),
      lines: [],
      cafeOrderId: order.orderId,
      cafeOrderRevision: order.currentRevision,
      tenders: [{ method: place % 2 === 0 ? 'cash' : 'external_terminal', amount: total }],
    });
  }
  for (const party of STILL_HERE) await takeOrder(party);
  const { orderId } = await takeOrder(WANTS_THE_BILL);
  await waiter('POST /api/restaurant/checks/:orderId/bill', { orderId });
}
