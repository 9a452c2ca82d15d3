/*
 * Lists catalogue products in a drawer and turns the chosen ones into ingredients, one at a time.
 * The catalogue is narrowed by the search, then by what is an ingredient already. Marking first
 * waits for the till, then remembers the product here and tells the caller, whose renewed list
 * comes back through `ingredients`.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import type { Ingredient } from '../../api/records/recipes.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { byNameOrSku, useProductSearch } from '../../products/product-search.ts';
import { NameAndSku } from '../../stock/stock-cells.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { SearchField } from '../../ui/forms/search-field.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { useToast } from '../../ui/toasts.tsx';

/**
 * Limits the rows drawn at once. A product beyond it is reached by typing a narrower search.
 */
const SHOWN_MAX = 100;

export function ExistingProductPicker({
  ingredients,
  onMarked,
  onClose,
}: {
  ingredients: readonly Ingredient[];
  onMarked: () => void;
  onClose: () => void;
}) {
  const toast = useToast();
  const { data, error } = useApiData(() => tillApi.catalogue());
  const { typed, setTyped, found } = useProductSearch(data?.products, byNameOrSku);
  // `running` holds a value while a product is being marked, and that disables the buttons of all
  // rows, not just the one pressed.
  const { running, refusal, run } = useActions();
  // A marked product keeps its row: the next one would move under the finger that has just pressed.
  const [added, setAdded] = useState<readonly string[]>([]);
  // Worked out from the prop on each render, so a list that the caller has read again takes effect
  // at once.
  const taken = new Set(ingredients.map(({ productId }) => productId));
  // The filter has to come before the cut. Of 130 products found with 40 already taken, 90 rows
  // remain; cutting to 100 first could leave as few as 60.
  const shown = found
    .filter(({ productId }) => added.includes(productId) || !taken.has(productId))
    .slice(0, SHOWN_MAX);

  // The product id identifies the action to `run`.
  const mark = ({ productId }: Product) =>
    run(productId, async () => {
      // If this call fails, the lines after it are skipped: the row keeps its button, and no toast
      // claims a success.
      await recipesApi.setIngredient(productId, { ingredient: true });
      // Recorded before the caller is told. Once the new list contains this product, `added` is
      // all that keeps its row on the screen. The update builds on the earlier value, so ids
      // marked before are not lost.
      setAdded((earlier) => [...earlier, productId]);
      toast(translate('Produit ajouté aux ingrédients.'));
      onMarked();
    });

  return (
    <Drawer
      width={560}
      title={translate('Choisir un produit existant')}
      sub={translate(
        'Un produit du catalogue devient un ingrédient : son stock, ses réceptions et ses alertes restent les mêmes.',
      )}
      onClose={onClose}
      footer={refusal && <Alert className="w-full">{refusal}</Alert>}
    >
      <SearchField
        aria-label={translate('Rechercher')}
        placeholder={translate('Rechercher un produit')}
        value={typed}
        onChange={setTyped}
      />
      <LoadState data={data} error={error} className="mt-3" />
      <ul className="mt-2 divide-y divide-line">
        {shown.map((product) => (
          <li key={product.productId} className="flex min-h-16 items-center justify-between gap-3 py-2">
            <NameAndSku name={localizedName(product)} sku={product.sku} />
            {added.includes(product.productId) ? (
              <Badge tone="ok">{translate('Ajouté')}</Badge>
            ) : (
              <Button
                size="sm"
                disabled={running !== null || product.trackLots}
                title={
                  product.trackLots
                    ? translate('Produit suivi par lot : il ne peut pas être un ingrédient.')
                    : undefined
                }
                onClick={() => mark(product)}
              >
                {translate('Marquer comme ingrédient')}
              </Button>
            )}
          </li>
        ))}
      </ul>
    </Drawer>
  );
}
