import { expect, it } from 'vitest';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { CafeOrdersDialog } from './cafe-orders-dialog.tsx';

const screen = testScreen();

it('says which station did not get the copy that was asked for', async () => {
  const order = { orderId: 'o', orderNumber: 7, mode: 'sur_place', status: 'open', total: '12.00' } as const;
  const copy = (station: string, lastError: string | null) => ({ ticket: { station }, job: { lastError } });
  let reprinted = [copy('bar', null), copy('cuisine', 'kitchen_station_not_configured')];
  scriptedTill({
    'GET /api/cafe/orders?status=open': { orders: [{ ...order, kitchenStatus: [] }] },
    'GET /api/cafe/orders?status=paid&limit=200': { orders: [] },
    'GET /api/print-jobs': { jobs: [] },
    'POST /api/cafe/orders/o/reprint': () => ({ reprinted }),
  });
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me: {} as SessionSummary, refresh: async () => {}, logout: async () => {} }}>
        <CafeOrdersDialog onClose={() => {}} />
      </SessionContext>
    </ToastProvider>,
  );
  const said = 'Tickets cuisine de la commande N° 7 renvoyés';
  await screen.press('Réimprimer');
  expect(screen.text()).toContain('CUISINE non configurée');
  expect(screen.text()).not.toContain(said);
  reprinted = [copy('bar', null)];
  await screen.press('Réimprimer');
  expect(screen.text()).toContain(said);
});
