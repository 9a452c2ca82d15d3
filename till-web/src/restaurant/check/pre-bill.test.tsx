/*
 * Checks that the pre-bill shows a row for the difference between its lines and its total, and no
 * such row when they agree.
 */
import { expect, it } from 'vitest';
import type { PreBill } from '../../api/records/restaurant.ts';
import { testScreen } from '../../testing/screen.ts';
import { PreBillDialog } from './pre-bill.tsx';

const screen = testScreen();
const BILL: PreBill = {
  orderId: 'o1',
  revision: 1,
  copy: 'original',
  storeName: 'Dar Yasmine',
  orderNumber: 10,
  table: '5',
  covers: null,
  server: null,
  time: '22:55',
  date: '26/12/2026',
  items: [
    {
      nameFr: 'Tajine',
      nameAr: null,
      quantity: '2',
      modifiers: [],
      kitchenNote: null,
      combo: { nameFr: 'Midi', nameAr: null },
      amount: '220.00',
    },
  ],
  linesTotal: '220.00',
  total: '220.00',
  perPerson: null,
};

it.each([
  ['as they are', '220.00', 'Formule MidiTOTAL 220,00 DH'],
  ['with a promotion on the whole bill', '198.00', 'Formule MidiRemise −22,00 DHTOTAL 198,00 DH'],
  ['with taxes on top', '242.00', 'Formule MidiTVA 22,00 DHTOTAL 242,00 DH'],
])('the lines of a bill add up to its total %s', async (_case, total, text) => {
  await screen.draw(<PreBillDialog bill={{ ...BILL, total }} onClose={() => {}} />);
  // The invisible marks that isolate text direction are removed first, or they would break up the
  // expected string.
  expect(document.body.textContent?.replace(/[\u2066-\u2069]/g, '')).toContain(text);
});
