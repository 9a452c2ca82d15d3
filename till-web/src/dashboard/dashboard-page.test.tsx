/*
 * Draws the whole dashboard against a scripted daily report and checks the takings and the net in
 * its tiles.
 */
import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import DashboardPage from './dashboard-page.tsx';

const screen = testScreen();

it("never shows less for the day's sales than what is left of them after refunds", async () => {
  // Used for both the session's business date and the scripted address; the page asks for the
  // report of its business date, so the two must agree.
  const date = '2026-03-01';
  const report = { total: '1000.00', receivable: '500.00', refundTotal: '20.00', saleCount: 3 };
  scriptedTill({ [`GET /api/reports/daily?date=${date}`]: report });
  const me = { staff: { displayName: 'Salma', permissions: [] }, businessDate: date, locale: {} };
  await screen.draw(
    <SessionContext
      value={{ me: me as unknown as SessionSummary, refresh: async () => {}, logout: async () => {} }}
    >
      <DashboardPage />
    </SessionContext>,
  );
  // Spaces are stripped first, because formatted amounts may contain them. 1000.00 less 20.00
  // refunded leaves 980.00; the 500.00 on credit does not lower it.
  expect(screen.text().replace(/\s/g, '')).toMatch(/Encaisséaujourd'hui1000,00.*Netaprèsretours980,00/);
});
