/*
 * Checks that a group picked in the select of a product's café settings is saved even if the
 * button that links it was never pressed. It also follows the map of unsaved parts, which has to
 * fill with the choice and empty after the save.
 */
import { act } from 'react';
import { expect, it } from 'vitest';
import type { CafeMenuAnswer } from '../api/records/cafe.ts';
import type { Product } from '../api/records/catalogue.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { ProductCafeSection } from './product-cafe-settings.tsx';

const screen = testScreen();

it('a group that was chosen and not yet linked is saved with the others', async () => {
  const asked = scriptedTill({ 'POST /api/cafe/products/tea': {} });
  const groups = ['sugar', 'size'].map((groupId) => ({ groupId, nameFr: groupId, active: true }));
  const menu = { groups, products: [{ productId: 'tea', groupIds: ['sugar'] }] };
  const unsaved = new Map<string, () => void>();
  await screen.draw(
    <ProductCafeSection
      product={{ productId: 'tea', unit: 'piece' } as Product}
      menu={menu as unknown as CafeMenuAnswer}
      parts={{ unsaved, onStored() {}, onSaved() {}, onClose() {} }}
    />,
  );
  // The event has to bubble, because React listens at the root and not on the select itself.
  await act(async () => {
    const select = document.querySelector('select')!;
    select.value = 'size';
    select.dispatchEvent(new Event('change', { bubbles: true }));
  });
  // The choice alone already counts as an unsaved change.
  expect(unsaved.size).toBe(1);
  await screen.press('Enregistrer les réglages café');
  // The chosen group comes after those already linked.
  expect(asked.at(-1)?.body).toMatchObject({ groupIds: ['sugar', 'size'] });
  expect(unsaved.size).toBe(0);
});
