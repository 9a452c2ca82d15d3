import { newId } from '@kavru/domain/ids-and-hashes';
import { IdsByName } from './selling.ts';
import type { TillClient } from './till-client.ts';

// The guests who have eaten, paid and gone, so that the reports have something to tell.

const LUNCH: [table: string, covers: number, dishes: Record<string, string>][] = [
  ['1', 2, { Harira: '2', 'Tajine de poulet': '2', 'Café noir': '2' }],
  ['3', 4, { Zaalouk: '2', 'Couscous sept légumes': '4', "Jus d'orange": '3' }],
  ['21', 1, { 'Tajine de kefta': '1', 'Café noir': '1' }],
  ['6', 5, { Briouates: '3', "Tajine d'agneau": '2', 'Pastilla au poulet': '3', Jawhara: '2' }],
  ['24', 3, { 'Salade marocaine': '2', 'Brochettes de poulet': '3', "Jus d'orange": '3' }],
  ['2', 2, { 'Cornes de gazelle': '2', 'Café noir': '2' }],
  ['9', 4, { Harira: '4', 'Tajine de poulet': '3', 'Oranges à la cannelle': '4' }],
];

export async function serveLunch(waiter: TillClient, menu: IdsByName): Promise<void> {
  const floor = await waiter('GET /api/restaurant/floor', {});
  const tables = new IdsByName(floor.tables.map(({ label, tableId }) => [label, tableId]));

  for (const [place, [table, covers, dishes]] of LUNCH.entries()) {
    const lines = Object.entries(dishes).map(([dish, quantity]) => ({ productId: menu.of(dish), quantity }));
    const { total } = await waiter('POST /api/quote', { lines });
    const { order } = await waiter('POST /api/cafe/orders', {
      requestId: newId(),
      mode: 'sur_place',
      restaurant: { tableId: tables.of(table), covers },
      lines,
    });
    await waiter('POST /api/checkout', {
      checkoutId: newId(),
      lines: [],
      cafeOrderId: order.orderId,
      cafeOrderRevision: order.currentRevision,
      tenders: [{ method: place % 2 === 0 ? 'cash' : 'external_terminal', amount: total }],
    });
  }
}
