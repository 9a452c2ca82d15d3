import { expect, it, vi } from 'vitest';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { testScreen } from '../../testing/screen.ts';
import { NAV_GROUPS } from './navigation.ts';
import { SideBar } from './side-bar.tsx';

const screen = testScreen();
const me = { store: { name: 'Al Baraka' }, locale: {} } as SessionSummary;

function drawMenu(without?: string) {
  const groups = NAV_GROUPS.map((group) => ({
    ...group,
    entries: group.entries.filter(({ to }) => to !== without),
  }));
  return screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <SideBar route="/marges" groups={groups} badgeOf={() => undefined} />
    </SessionContext>,
  );
}

it('brings the current entry back into view when a late one pushes it down, and only then', async () => {
  const scroll = vi.spyOn(Element.prototype, 'scrollIntoView');
  await drawMenu('/mise-en-route');
  await drawMenu();
  await drawMenu();
  const current = document.querySelector('[aria-current=page]');
  expect(scroll.mock.contexts).toEqual([current, current]);
});
