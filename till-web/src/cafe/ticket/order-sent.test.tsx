import { expect, it } from 'vitest';
import type { SentOrder } from '../../api/records/cafe.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { browserPrinter, scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { OrderSentDialog } from './order-sent.tsx';

const screen = testScreen();

it('without printers each paper of an order comes out by its own button', async () => {
  const papers = browserPrinter();
  const tickets = ['bar', 'cuisine'].map((station) => ({
    ...{ ticketId: station, station, revision: 1 },
    ...{ createdAt: '2026-03-02T10:00:00.000Z', lines: { mode: 'sur_place' as const, diff: [] } },
  }));
  scriptedTill({
    'GET /api/printer': { configured: false },
    'GET /api/print-jobs': { jobs: [], kitchenAttention: [] },
    'GET /api/cafe/orders/o': {
      kitchenStatus: tickets.map(({ station }) => ({ station, revision: 1, status: 'failed' })),
      tickets,
    },
    'POST /api/cafe/tickets/bar/show': { ticket: tickets[0] },
    'POST /api/cafe/tickets/cuisine/show': { ticket: tickets[1] },
  });
  const sent = {
    order: { orderId: 'o', orderNumber: 7, status: 'open', mode: 'sur_place' },
    revision: { revision: 1, mode: 'sur_place', lines: [], total: '30.00' },
    slip: { fallback: 'screen' },
  } as unknown as SentOrder;
  const me = { store: { name: 'Al Amal' }, locale: { timeZone: 'Africa/Casablanca' } } as SessionSummary;
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
        <OrderSentDialog sent={sent} onClose={() => {}} />
      </SessionContext>
    </ToastProvider>,
  );
  // The kitchen's ticket is drawn last.
  await screen.press('Afficher');
  await screen.press('Afficher');
  await screen.press('Imprimer le bon');
  await screen.press('Imprimer depuis le navigateur');
  expect(papers).toEqual([
    expect.stringContaining("Ce bon n'est pas un reçu"),
    expect.stringMatching(/^BAR/),
  ]);
});
