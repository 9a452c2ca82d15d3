/*
 * Draws the whole editor, types and presses as a user would, and looks at the requests that reach
 * a scripted till. `openEditor` shows an existing product listed at 10, and the script decides
 * what the till says about it now. The callbacks do nothing, so the requests are the only result
 * that is checked.
 */
import { expect, it } from 'vitest';
import type { Product } from '../../api/records/catalogue.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { ProductEditor } from './product-editor.tsx';

const screen = testScreen();

const tax = { taxCategoryId: 't', name: 'TVA 20', ratePercent: '20', inclusive: true };
const listed = { productId: 'p', sku: 'THE', nameFr: 'Thé', unit: 'piece', taxCategoryId: 't', active: true };
/**
 * Both prices are the same, as for a product without a price of its own at the outlet.
 */
const atPrice = (basePrice: string) =>
  ({ ...listed, basePrice, unitPrice: basePrice, extraBarcodes: [] }) as unknown as Product;

function openEditor(cafe: object = {}) {
  const me = { staff: { role: 'owner' }, businessDate: '2027-01-01', locale: {} } as SessionSummary;
  return screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
        <ProductEditor
          product={atPrice('10')}
          catalogue={{ products: [], categories: [], taxCategories: [tax] } as never}
          cafe={cafe as never}
          onStored={() => {}}
          onSaved={() => {}}
          onClose={() => {}}
        />
      </SessionContext>
    </ToastProvider>,
  );
}

// Null in the second column means that the price field is not touched.
it.each([
  ['keeps a planned price that came into force since the list was read', null, '12.00'],
  ['sends the price that was typed', '11', '11'],
])('an edit %s', async (_, typed, sent) => {
  // The till says 12.00 while the drawer was opened with 10. An untouched price must follow the
  // till; a typed 11 must win over both.
  const asked = scriptedTill({ 'GET /api/products?sku=THE': { product: atPrice('12.00') } });
  await openEditor();
  await screen.write('Nom (français)', 'Thé vert');
  if (typed) await screen.write('Prix TTC', typed);
  await screen.press('Enregistrer');
  // The save has to be the last request, after the lookup by SKU that an untouched price causes.
  expect(asked.at(-1)?.body).toMatchObject({ nameFr: 'Thé vert', unitPrice: sent });
});

it("saves an ingredient's purchase packs with the rest of the drawer", async () => {
  // The lookup is scripted because the price stays untouched. An empty answer to the save is
  // enough, since `onStored` never runs the function it is given.
  const asked = scriptedTill({
    'GET /api/products?sku=THE': { product: atPrice('10') },
    'POST /api/products': {},
    'POST /api/cafe/ingredients/p/packs': [],
  });
  const reload = async () => {};
  // The map key must be the id of the product in the drawer.
  const ingredient = { productId: 'p', unit: 'piece', packs: [], usedBy: { products: 0, options: 0 } };
  const recipes = { margins: new Map(), ingredients: new Map([['p', ingredient]]) };
  await openEditor({ recipes, reloadMenu: reload, reloadRecipes: reload });
  await screen.press('Ajouter un format');
  await screen.write('Nom du format 1 (français)', 'Carton');
  await screen.write('Contenu du format 1', '12');
  await screen.press('Enregistrer');
  // `toMatchObject` compares array lengths too, so this asks for exactly two POST requests: the
  // product first, then its packs, both from the one press on the drawer's button.
  expect(asked.filter(({ request }) => request.startsWith('POST'))).toMatchObject([
    { request: 'POST /api/products' },
    { body: { packs: [{ labelFr: 'Carton' }] } },
  ]);
});
