/*
 * Shows the table of ingredients and opens the drawers that add or change them. A single list,
 * read from the till, feeds the table, the product picker and the drawer of one ingredient, and
 * each change made there ends in reading it again. Two separate states say what is open: one for
 * the ways of adding, one for the ingredient being looked at. While the list is empty, the starter
 * checklist stands in the page itself, not in a drawer.
 */
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Ingredient } from '../../api/records/recipes.ts';
import { NO_AMOUNT } from '../../format/money.ts';
import { baseUnitLabel } from '../../format/units.ts';
import { localizedLabel } from '../../language/localized-names.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { NameAndSku } from '../../stock/stock-cells.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Badge, EmptyState } from '../../ui/notices.tsx';
import { BaseUnitQuantity } from '../../ui/values/tags.tsx';
import { isUsed, PackQuantity, UnitCost, usedByText } from '../cost-cells.tsx';
import { ExistingProductPicker } from './existing-product-picker.tsx';
import { IngredientDrawer } from './ingredient-drawer.tsx';
import { NewIngredientDrawer } from './new-ingredient-drawer.tsx';
import { StarterChecklist } from './starter-list.tsx';

export function IngredientsTab() {
  // `data` is undefined until the first reading succeeds, so the code below has to tell "not
  // loaded" from "empty".
  const { data, error, reload } = useApiData(recipesApi.ingredients);
  // One value for the three ways of adding, so two of their drawers cannot be open together.
  const [adding, setAdding] = useState<'new' | 'existing' | 'starter' | null>(null);
  // The id is kept, not the record. After a reload the drawer gets the new record by itself, where
  // a stored one would go on showing the old stock and cost.
  const [openedId, setOpenedId] = useState<string | null>(null);
  // The starter list of an empty tab stays for as long as one of its rows is refused.
  const [starterUnfinished, setStarterUnfinished] = useState(false);
  // Undefined when nothing is opened, and also when a reload no longer contains the id; the drawer
  // disappears in both cases.
  const opened = data?.find(({ productId }) => productId === openedId);
  // False while loading, since undefined is not 0. This keeps the empty message and the checklist
  // from flashing up before the list is known.
  const isEmpty = data?.length === 0;
  // Closes whichever way of adding is open and leaves an opened ingredient alone.
  const close = () => setAdding(null);

  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap gap-2 max-sm:*:grow">
        <Button variant="primary" size="touch" onClick={() => setAdding('new')}>
          <IconPlus aria-hidden size={20} />
          {translate('Nouvel ingrédient')}
        </Button>
        <Button size="touch" onClick={() => setAdding('existing')}>
          {translate('Choisir un produit existant')}
        </Button>
        {data && !isEmpty && !starterUnfinished && (
          <Button size="touch" onClick={() => setAdding('starter')}>
            {translate('Liste de départ')}
          </Button>
        )}
      </div>
      <Card className="p-0">
        {error !== undefined || !data ? (
          <LoadState data={data} error={error} className="m-3" />
        ) : isEmpty ? (
          <EmptyState
            title={translate('Aucun ingrédient')}
            sub={translate(
              'Cochez vos ingrédients ci-dessous, ou créez-les un par un avec « Nouvel ingrédient ».',
            )}
          />
        ) : (
          <Ingredients ingredients={data} onOpen={setOpenedId} />
        )}
      </Card>
      {(isEmpty || starterUnfinished) && (
        <Card>
          <SectionHeader title={translate('Liste de départ')} />
          <StarterChecklist
            onCreated={({ all }) => {
              // Set before the list is read again. If 5 of 7 rows were created, `all` is false and
              // the checklist stays mounted although the list now holds 5 ingredients, so the
              // refused rows keep what was typed. When all succeed, the flag drops and the
              // checklist goes once the list is no longer empty.
              setStarterUnfinished(!all);
              // Not awaited: the checklist does not wait here for the table to catch up.
              void reload();
            }}
          />
        </Card>
      )}
      {adding === 'new' && <NewIngredientDrawer onCreated={reload} onClose={close} />}
      {adding === 'existing' && (
        <ExistingProductPicker ingredients={data ?? []} onMarked={reload} onClose={close} />
      )}
      {adding === 'starter' && (
        <Drawer width={600} title={translate('Liste de départ')} onClose={close}>
          <StarterChecklist onCreated={reload} />
        </Drawer>
      )}
      {opened && (
        <IngredientDrawer ingredient={opened} onChanged={reload} onClose={() => setOpenedId(null)} />
      )}
    </div>
  );
}

/**
 * The table proper, drawn only for a loaded list with at least one ingredient. It reports the id
 * of a pressed row and leaves the opening to the tab.
 */
function Ingredients({
  ingredients,
  onOpen,
}: {
  ingredients: readonly Ingredient[];
  /**
   * Gets the id alone, which the tab looks up in its current list.
   */
  onOpen: (productId: string) => void;
}) {
  return (
    <Table className="[&_th]:whitespace-normal">
      <thead>
        <tr>
          <TableHeaderCell>{translate('Ingrédient')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Unité')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Stock')}</TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate('Coût moyen')}
          </TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate('Seuil')}
          </TableHeaderCell>
          <TableHeaderCell secondary>{translate("Formats d'achat")}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Utilisé par')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {ingredients.map((ingredient) => {
          // `onHand` is a decimal string, so a leading minus is enough to mark a negative stock in
          // red. A threshold of null shows the sign for no amount, while a text such as '0.000' is
          // not empty and is shown as a quantity.
          const { productId, unit, onHand, packs, reorderThreshold } = ingredient;
          // The whole row can be pressed, and its label names the ingredient. Packs are joined
          // into one text; without packs that text is empty, and the sign for no amount takes its
          // place.
          return (
            <TableRow key={productId} label={localizedName(ingredient)} onClick={() => onOpen(productId)}>
              <TableCell>
                <NameAndSku name={localizedName(ingredient)} sku={ingredient.sku} />
                {ingredient.needsReview && <Badge tone="bad">{translate('recette à revoir')}</Badge>}{' '}
                {ingredient.sellable && <Badge tone="brand">{translate('aussi vendu')}</Badge>}
              </TableCell>
              <TableCell secondary>{baseUnitLabel(unit)}</TableCell>
              <TableCell right className={onHand.startsWith('-') ? 'font-semibold text-bad' : ''}>
                <PackQuantity qty={onHand} unit={unit} packs={packs} />
              </TableCell>
              <TableCell right secondary>
                <UnitCost cost={ingredient.cost} unit={unit} />
              </TableCell>
              <TableCell right secondary>
                {reorderThreshold ? <BaseUnitQuantity qty={reorderThreshold} unit={unit} /> : NO_AMOUNT}
              </TableCell>
              <TableCell secondary>
                <bdi>{packs.map(localizedLabel).join(', ') || NO_AMOUNT}</bdi>
              </TableCell>
              <TableCell secondary>
                {isUsed(ingredient) ? usedByText(ingredient.usedBy) : NO_AMOUNT}
              </TableCell>
            </TableRow>
          );
        })}
      </tbody>
    </Table>
  );
}
