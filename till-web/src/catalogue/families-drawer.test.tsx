import { expect, it } from 'vitest';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { FamiliesDrawer } from './families-drawer.tsx';

const screen = testScreen();

it('takes attributes apart at the Arabic comma, as the Arabic hint writes them', async () => {
  const asked = scriptedTill({ 'GET /api/families': { families: [] }, 'POST /api/families': {} });
  await screen.draw(<FamiliesDrawer onSaved={() => {}} onClose={() => {}} />);
  await screen.press('Nouvelle famille');
  await screen.write('Nom (français)', 'T-shirt');
  await screen.write('Attributs de variante', 'المقاس، اللون, Coupe');
  await screen.press('Enregistrer la famille');
  expect(asked.find(({ request }) => request === 'POST /api/families')?.body).toMatchObject({
    attributeNames: ['المقاس', 'اللون', 'Coupe'],
  });
});
