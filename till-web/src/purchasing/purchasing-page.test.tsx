/*
 * Draws the purchasing page against scripted answers and follows the order list from its first 25
 * rows to all 30.
 */
import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import PurchasingPage from './purchasing-page.tsx';

const screen = testScreen();
const me = { staff: { permissions: [] } } as unknown as SessionSummary;

it('reads the older orders only for whoever asks for more', async () => {
  // Numbers run down from BC-30. to BC-1., so the last one is missing from the short answer. The
  // closing dot keeps BC-1. from matching BC-10. or BC-19. in the page's text.
  const orders = Array.from({ length: 30 }, (_, place) => ({
    poId: `o${place}`,
    number: `BC-${30 - place}.`,
    status: 'sent' as const,
    orderedTotal: '1.00',
    createdAt: '2026-03-02T10:00:00.000Z',
  }));
  const overview = { suppliers: [], orderCount: orders.length };
  scriptedTill({
    'GET /api/purchasing/overview?limit=25': { ...overview, purchaseOrders: orders.slice(0, 25) },
    'GET /api/purchasing/overview': { ...overview, purchaseOrders: orders },
  });
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <PurchasingPage />
    </SessionContext>,
  );
  expect(screen.text()).toContain('25 ligne(s) sur 30');
  await screen.press('Afficher la suite');
  expect(screen.text()).toContain('BC-1.');
});
