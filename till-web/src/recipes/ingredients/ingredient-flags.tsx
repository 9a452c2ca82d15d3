/*
 * Changes whether an ingredient is sold at the till, and removes a product from the ingredients.
 * Both actions go through `useSubmit`, which supplies the busy state and the text of a refusal. A
 * removal refused because the ingredient is in use takes one more step: the ids in the error are
 * looked up in the catalogue and the menu, and the names are listed under the refusal.
 */
import { isTextList } from '@kavru/domain/json-values';
import { useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Ingredient } from '../../api/records/recipes.ts';
import { ApiError } from '../../api/request.ts';
import { localizedNameOr } from '../../language/localized-names.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { bringIntoView } from '../../ui/bring-into-view.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { CheckField } from '../../ui/forms/fields.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { isUsed, usedByText } from '../cost-cells.tsx';

export interface IngredientSectionProps {
  ingredient: Ingredient;
  /** Ends once the ingredient was read again. */
  onDone: () => Promise<unknown>;
}

/** The box shows what the till has: a refusal leaves it as it was. */
export function SoldAtTillToggle({ ingredient: { productId, sellable }, onDone }: IngredientSectionProps) {
  // The new reading is awaited inside the submitted work, so the work is not over before `onDone`
  // ends. Without that, a second press could still see the old `sellable` and send the same value
  // again.
  const { busy, refusal, submit } = useSubmit(async () => {
    // The new value is the opposite of the prop, not of the box. `ingredient: true` goes along so
    // that the product stays an ingredient.
    await recipesApi.setIngredient(productId, { ingredient: true, sellable: !sellable });
    await onDone();
  });
  return (
    <div>
      <CheckField checked={sellable} disabled={busy} onChange={() => submit()}>
        {translate('Aussi vendu à la caisse')}
        <span className="block text-ink-soft text-xs">
          {translate(
            'Sinon il est caché de la grille café et refusé en caisse. Il faut un prix de vente (Catalogue).',
          )}
        </span>
      </CheckField>
      {refusal && (
        <div ref={bringIntoView}>
          <Alert>{refusal}</Alert>
        </div>
      )}
    </div>
  );
}

export function RemoveIngredientSection({ ingredient, onDone }: IngredientSectionProps) {
  // Names from the latest failed removal. They are shown only together with a refusal.
  const [users, setUsers] = useState<readonly string[]>([]);
  const { busy, refusal, submit } = useSubmit(
    () =>
      recipesApi.setIngredient(ingredient.productId, { ingredient: false }).catch(async (error: unknown) => {
        // The names are ready before the error goes on, so the refusal appears with its list.
        // Another kind of error gives an empty list, which clears the names of an earlier one. The
        // error must be thrown again: swallowed here, the removal would count as a success.
        setUsers(await usersIn(error));
        throw error;
      }),
    { success: translate('Retiré des ingrédients.'), onDone },
  );
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Button variant="ghost" size="touch" className="px-2 text-bad" loading={busy} onClick={submit}>
          {translate('Retirer des ingrédients')}
        </Button>
        {isUsed(ingredient) && <Badge>{usedByText(ingredient.usedBy)}</Badge>}
      </div>
      {refusal && (
        <div ref={bringIntoView}>
          <Alert>
            {refusal}
            <ul className="list-inside list-disc">
              {users.map((user) => (
                <li key={user}>{user}</li>
              ))}
            </ul>
          </Alert>
        </div>
      )}
    </>
  );
}

/** The recipes and options that a refusal holds against a removal. What cannot be named shows its id. */
async function usersIn(error: unknown): Promise<string[]> {
  // Other failures have no users to name, so neither the catalogue nor the menu is loaded for
  // them.
  if (!(error instanceof ApiError) || error.code !== 'ingredient_in_use') return [];
  // The error data has no certain shape: a value that is missing or is not a list of texts counts
  // as empty.
  const idsIn = (list: unknown) => (isTextList(list) ? list : []);
  // Each load catches its own failure. If one fails, its ids stand in for the names, and the
  // original refusal still reaches the screen.
  const [catalogue, menu] = await Promise.all([
    tillApi.catalogue(true).catch(() => null),
    cafeApi.menu().catch(() => null),
  ]);
  // Without a menu this is an empty map, and the options fall back to their ids.
  const optionNames = new Map(
    menu?.groups.flatMap((group) =>
      group.options.map(
        (option) => [option.optionId, `${localizedName(group)} › ${localizedName(option)}`] as const,
      ),
    ),
  );
  const productName = (id: string) =>
    localizedNameOr(
      catalogue?.products.find(({ productId }) => productId === id),
      id,
    );
  return [
    ...idsIn(error.data?.products).map((id) => translate('Recette : {name}', { name: productName(id) })),
    ...idsIn(error.data?.options).map((id) =>
      translate('Option : {name}', { name: optionNames.get(id) ?? id }),
    ),
  ];
}
