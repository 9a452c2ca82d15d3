/*
 * Draws ThresholdsSection with an ingredient kept in kg, switches the entry to a sack of 5 kg and
 * saves. It checks that the new alert level is converted back to kg and that the other thresholds
 * survive the switch.
 */
import { act } from 'react';
import { expect, it } from 'vitest';
import type { Ingredient } from '../../api/records/recipes.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { ThresholdsSection } from './thresholds.tsx';

const screen = testScreen();

it('whoever goes on in sacks keeps the thresholds that were there', async () => {
  const asked = scriptedTill({
    'GET /api/catalogue?all=1': { products: [{ productId: 'sugar' }], taxCategories: [] },
    'POST /api/products': {},
    'POST /api/products/sugar/stock-settings': {},
  });
  const sack = { packId: 'sack', labelFr: 'Sac', factor: '5.000', unit: 'kg', active: true };
  const sugar = { productId: 'sugar', unit: 'kg', packs: [sack], stockMin: '7.500', stockMax: null };
  await screen.draw(
    <ThresholdsSection
      ingredient={{ ...sugar, reorderThreshold: null } as unknown as Ingredient}
      onDone={async () => {}}
    />,
  );
  // The change event has to bubble, because React listens at the root and not on the select
  // itself.
  await act(async () => {
    const select = document.querySelector('select')!;
    select.value = 'sack';
    select.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await screen.write('Alerte sous', '2');
  await screen.press('Enregistrer les seuils');
  // The last two requests are the saves, after the catalogue was read. 2 sacks of 5.000 give
  // 10.000. The minimum of 7.500 was shown as 1.5 sacks and comes back unchanged, and the null
  // maximum is sent as an empty string.
  expect(asked.slice(-2).map(({ body }) => body)).toMatchObject([
    { reorderThreshold: '10.000' },
    { stockMin: '7.500', stockMax: '' },
  ]);
});
