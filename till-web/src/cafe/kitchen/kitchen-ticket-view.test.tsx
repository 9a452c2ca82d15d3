import { expect, it } from 'vitest';
import type { KitchenTicket } from '../../api/records/cafe.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { testScreen } from '../../testing/screen.ts';
import { KitchenTicketView } from './kitchen-ticket-view.tsx';

const screen = testScreen();

it('tells the cook which courses of a table wait', async () => {
  const diff = [
    ['Zaalouk', 1],
    ['Tajine', 2],
  ].map(([nameFr, course]) => ({
    sign: '+',
    quantity: '1',
    line: { cafeLineId: nameFr, nameFr, course, modifiers: [] },
  }));
  const ticket = {
    ...{ kind: 'new', station: 'cuisine', revision: 1, createdAt: '2026-03-02T10:00:00.000Z' },
    lines: { mode: 'sur_place', label: '4', diff, restaurant: { table: '4', held: [2] } },
  } as unknown as KitchenTicket;
  const me = { locale: { timeZone: 'Africa/Casablanca' } } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <KitchenTicketView ticket={ticket} orderNumber="7" label="CUISINE" />
    </SessionContext>,
  );
  expect(screen.text()).toContain('— ENTRÉES —1 Zaalouk— À SUIVRE : PLATS —1 Tajine');
});
