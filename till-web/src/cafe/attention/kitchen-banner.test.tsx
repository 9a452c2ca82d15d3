import { expect, it } from 'vitest';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { KitchenAttentionBanner } from './kitchen-banner.tsx';

const screen = testScreen();

it.each([
  ['its list', 'failed', ['Voir les tickets'], 'Tous les tickets de ce poste sont arrivés.'],
  ['the alert, when its screen has shown it', 'print_failed_screen_shown', [], 'Tickets marqués reçus'],
] as const)('has one tap say that a station has received everything, in %s', async (_, reason, way, said) => {
  const ticket = (ticketId: string, createdAt: string) => ({
    ...{ ticketId, orderId: ticketId, orderNumber: 1, revision: 1, station: 'bar', createdAt },
    ...{ reasons: [reason], lastError: 'kitchen_station_not_configured', job: null },
  });
  let kitchenAttention = [ticket('new', '2026-03-02'), ticket('old', '2026-03-01')];
  const asked = scriptedTill({
    'GET /api/print-jobs': () => ({ jobs: [], kitchenAttention }),
    'GET /api/printer': { configured: false },
    'POST /api/cafe/tickets/new/confirm': { next: 'older' },
    'POST /api/cafe/tickets/older/confirm': () => {
      kitchenAttention = [];
      return { next: null };
    },
  });
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me: {} as SessionSummary, refresh: async () => {}, logout: async () => {} }}>
        <KitchenAttentionBanner />
      </SessionContext>
    </ToastProvider>,
  );
  for (const name of way) await screen.press(name);
  await screen.press('Tout est déjà reçu en cuisine');
  const andEarlier = { andEarlier: true };
  expect(asked.filter(({ request }) => request.startsWith('POST'))).toEqual([
    { request: 'POST /api/cafe/tickets/new/confirm', body: andEarlier },
    { request: 'POST /api/cafe/tickets/older/confirm', body: andEarlier },
  ]);
  expect(screen.text()).toContain(said);
  expect(screen.text()).not.toMatch(/non configurée|en échec/);
});
