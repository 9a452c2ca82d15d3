/*
 * Draws the café selling screen over scripted server answers and records each phase it tells the
 * display windows. Sending the order moves the address to the floor, which takes the selling
 * screen away. The last phase told must then be idle, or the display would keep a ticket that has
 * left the till.
 */
import { expect, it, vi } from 'vitest';
import type { Product } from '../../api/records/catalogue.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { useHashRoute } from '../../base/hash-route.ts';
import { newLine } from '../../basket/basket.ts';
import CafeSellScreen from '../../counter/cafe-sell-screen.tsx';
import { letTimePass, scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';

const screen = testScreen();
const me = {
  staff: { staffId: 's', role: 'owner' },
  store: { name: 'Al Amal' },
  shift: { shiftId: 'open' },
  cafe: { enabled: true },
  restaurant: { enabled: true },
} as unknown as SessionSummary;

/** The selling screen is gone as soon as the address is the floor's. */
function Till() {
  return useHashRoute() === '/salle' ? null : <CafeSellScreen />;
}

it("does not go on showing a table's order once it is sent", async () => {
  const told: string[] = [];
  // Stands in for the browser's channel. It records the phase of each posted state and delivers
  // nothing back, so no display ever says hello here.
  class Channel {
    postMessage = ({ state }: { state: { phase: string } }) => told.push(state.phase);
    close() {}
  }
  vi.stubGlobal('BroadcastChannel', Channel);
  vi.useFakeTimers();
  const coffee = { productId: 'coffee', sku: 'C', nameFr: 'Café', unit: 'piece', unitPrice: '12.00' };
  scriptedTill({
    'GET /api/catalogue': { taxCategories: [], categories: [], products: [] },
    'GET /api/cafe/menu': { groups: [], products: [], combos: [] },
    'GET /api/cafe/orders?status=open': { orders: [] },
    'GET /api/drafts': { drafts: [] },
    'POST /api/quote': { lines: [], subtotal: '12.00', taxTotal: '0.00', total: '12.00' },
    'POST /api/cafe/orders': { order: {}, kitchen: [] },
  });
  const table = { tableId: 't', label: '5', covers: 2, serverStaffId: 's', serverName: 'Karim' };
  // The basket and the table are stored before drawing, so the screen opens with an order for
  // table 5 already under way.
  sessionStorage.setItem('kavru.cart.v1', JSON.stringify([newLine(coffee as Product)]));
  sessionStorage.setItem('kavru.cafe.order.v1', JSON.stringify({ table }));
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
        <Till />
      </SessionContext>
    </ToastProvider>,
  );
  await letTimePass(200);
  // Makes sure the ticket was really shown first; without this, the idle state at the end would
  // prove little.
  expect(told.at(-1)).toBe('basket');
  await screen.press('Envoyer');
  await letTimePass(200);
  // The changed address shows that sending went through and that `Till` now draws nothing.
  expect(window.location.hash).toBe('#/salle');
  expect(told.at(-1)).toBe('idle');
});
