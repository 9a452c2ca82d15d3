/*
 * Plays through one order of events in the categories drawer: the form is opened first, the café
 * menu arrives later, and then the category is renamed. The scripted till records its requests,
 * which shows what the save really sent.
 */
import { act } from 'react';
import { expect, it } from 'vitest';
import type { Category } from '../../api/records/catalogue.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { CategoriesDrawer } from './categories-drawer.tsx';

const screen = testScreen();

const drinks = {
  categoryId: 'c',
  nameFr: 'Boissons',
  sortOrder: 1,
  active: true,
  parentId: null,
} as Category;
/**
 * Holds just the two fields that the drawer reads, and the cast lets it pass for a whole menu.
 */
const menuWith = (station: string) =>
  ({ categoryStations: [{ categoryId: 'c', station }], warnings: { unroutedCategories: [] } }) as never;

it('renames a category without touching the station, which may be read only after the form was opened', async () => {
  const asked = scriptedTill({
    'GET /api/cafe/stations': { stations: [] },
    'POST /api/categories': { categoryId: 'c' },
  });
  const drawer = (menu: never | undefined) => (
    <CategoriesDrawer categories={[drinks]} menu={menu} onSaved={() => {}} onClose={() => {}} />
  );
  // Drawn without a menu first, so that the form's draft starts before any station is known.
  await screen.draw(drawer(undefined));
  await act(async () => document.querySelector<HTMLElement>('tbody tr')?.click());
  await screen.draw(drawer(menuWith('bar')));
  // The station is the last select, after the parent category. It must follow the late menu
  // although nobody has chosen anything.
  expect([...document.querySelectorAll('select')].at(-1)?.value).toBe('bar');
  await screen.write('Nom (français)', 'Boissons froides');
  await screen.press('Enregistrer');
  // The lists must also be equally long, so a second POST would fail the test.
  expect(asked.filter(({ request }) => request.startsWith('POST'))).toMatchObject([
    { request: 'POST /api/categories', body: { nameFr: 'Boissons froides' } },
  ]);
});
