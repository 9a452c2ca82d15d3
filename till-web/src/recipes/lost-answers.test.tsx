/*
 * Plays till answers that get lost on the way back and checks that the recipe screens neither
 * repeat nor lose what was booked. scriptedTill maps a request to a scripted answer and returns
 * the list of what it was asked; a handler that returns undefined stands for an answer that never
 * arrives. The first two tests share bookingSilently, which remembers one request id, while the
 * last one plays version conflicts for a formula.
 */
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import type { Ingredient } from '../api/records/recipes.ts';
import { Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { NewIngredientDrawer } from './ingredients/new-ingredient-drawer.tsx';
import { PreparationDrawer } from './preparations/formula-drawer.tsx';
import { CountSheetTab } from './stock/count-tab.tsx';

const screen = testScreen();

const idOf = ({ body }: { body: unknown }) => (body as { requestId: string }).requestId;

/**
 * Selects are addressed by their place in the document, so a select added or moved in the drawer
 * shifts these numbers. The change event must bubble, because React listens at the root.
 */
function choose(place: number, value: string): Promise<void> {
  return act(async () => {
    const select = document.querySelectorAll('select')[place]!;
    select.value = value;
    select.dispatchEvent(new Event('change', { bubbles: true }));
  });
}

/** Books the first request without answering, and refuses other content under its id. */
function bookingSilently(conflict: string) {
  let booked: string | undefined;
  return ({ requestId }: { requestId: string }) => {
    // After the first request the same id is refused and a new id gets an empty success. A screen
    // that made a fresh id too early would look as if it had saved.
    if (booked) return requestId === booked ? new Refusal(409, conflict) : {};
    booked = requestId;
    return undefined;
  };
}

it('an ingredient that was changed after a lost answer is not created a second time', async () => {
  const asked = scriptedTill({
    'POST /api/cafe/ingredients': bookingSilently('ingredient_request_conflict'),
  });
  const onClose = vi.fn();
  await screen.draw(<NewIngredientDrawer onCreated={() => {}} onClose={onClose} />);
  // 'Caco' is booked unanswered, then 'Cacao' is pressed twice, so an id renewed by the edit or by
  // the refusal would both show up below.
  for (const name of ['Caco', 'Cacao', 'Cacao']) {
    await screen.write('Nom (français)', name);
    await screen.press("Créer l'ingrédient");
  }
  expect(screen.text()).toContain('Votre première saisie était déjà enregistrée');
  expect(new Set(asked.map(idOf)).size).toBe(1);
  expect(onClose).not.toHaveBeenCalled();
});

it('a count that was corrected after a lost answer and a reload can still be recorded', async () => {
  scriptedTill({
    'GET /api/cafe/counts/sheet': [
      { productId: 'milk', nameFr: 'Lait', unit: 'litre', expected: '10.000', pack: null },
    ],
    'GET /api/cafe/counts': [],
    'POST /api/cafe/counts': bookingSilently('count_request_conflict'),
  });
  async function confirm(): Promise<void> {
    await screen.press("Valider l'inventaire");
    await screen.press('Confirmer');
  }
  // A new key makes React mount the tab afresh, which plays the reload. The count of 8000 meets
  // the refusal if the id sent with 9000 outlived the unmount.
  for (const counted of ['9000', '8000']) {
    await screen.draw(<CountSheetTab key={counted} />);
    await screen.write('Compté en ml — Lait', counted);
    await confirm();
  }
  expect(screen.text()).toContain('Cet inventaire a déjà été enregistré');
  // This confirmation succeeds if the refused id has been dropped; under the old id it would be
  // refused again.
  await confirm();
  expect(screen.text()).toContain('non compté');
});

// Version 0 is refused with current version 2. With nothing listed the save is repeated on version
// 2, giving [0, 2]; with syrup listed the refusal stands, giving [0].
it.each([
  ['gives a new formula to a preparation whose formula was removed', [], [0, 2]],
  ['leaves alone the formula that a colleague has saved meanwhile', [{ productId: 'syrup' }], [0]],
])('%s', async (_case, listed, versions) => {
  const asked = scriptedTill({
    'GET /api/cafe/preparations': listed,
    'POST /api/cafe/preparations/syrup': ({ baseVersion }) =>
      baseVersion === 2 ? {} : new Refusal(409, 'preparation_version_conflict', { currentVersion: 2 }),
  });
  const ingredients = ['syrup', 'sugar'].map(
    (productId) => ({ productId, nameFr: productId, unit: 'kg', cost: { cost: null } }) as Ingredient,
  );
  await screen.draw(
    <PreparationDrawer
      saved={undefined}
      ingredients={ingredients}
      taken={[]}
      onClose={() => {}}
      onChanged={() => {}}
    />,
  );
  await choose(0, 'syrup');
  await screen.write('Rendement', '1000');
  await choose(1, 'sugar');
  await screen.write('Quantité', '600');
  await screen.press('Enregistrer la préparation');
  const saves = asked.filter(({ request }) => request.startsWith('POST'));
  expect(saves.map(({ body }) => body)).toMatchObject(versions.map((baseVersion) => ({ baseVersion })));
});
