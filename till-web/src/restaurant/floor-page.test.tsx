/*
 * Checks that touching a table goes by its state at that moment and not by the one on the screen.
 * The page is drawn while the till reports no occupied table, then the scripted answer changes
 * just before the touch.
 */
import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import FloorPage from './floor-page.tsx';

const screen = testScreen();
/**
 * Shared by the plan and both later states, so that they speak of the same table.
 */
const TABLE = { tableId: 't5', label: '5' };
const taken = {
  ...TABLE,
  status: 'en_cuisine',
  checkCount: 1,
  checks: [{ orderId: 'o', orderRef: 'T2-007', total: '25.00' }],
} as const;

it.each([
  ['has the guests of a colleague by now', taken, 'N° \u2066T2-007\u2069'],
  ['is still free', { ...TABLE, status: 'libre', checkCount: 0, checks: [] }, 'Ouvrir la table 5'],
] as const)('a touched table that looks free %s', async (_case, now, asked) => {
  const answers: Answers = {
    'GET /api/restaurant/floor': {
      areas: [{ areaId: 'a', nameFr: 'Salle' }],
      tables: [{ ...TABLE, areaId: 'a', seats: 4, shape: 'square', x: 0, y: 0, w: 2, h: 2 }],
    },
    'GET /api/restaurant/state': { tables: [] },
    'GET /api/drafts': { drafts: [] },
  };
  scriptedTill(answers);
  const me = { staff: { staffId: 'Karim', role: 'cashier' }, locale: {} } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <ToastProvider>
        <FloorPage />
      </ToastProvider>
    </SessionContext>,
  );
  // Replaced in the object that the scripted till already holds. The test does not wait for the
  // ten-second poll, so the new state has to be fetched by the touch itself.
  answers['GET /api/restaurant/state'] = { tables: [now] };
  await screen.press('Table 5, Libre, 4 places');
  expect(screen.text()).toContain(asked);
});
