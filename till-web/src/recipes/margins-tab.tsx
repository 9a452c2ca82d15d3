/*
 * Shows what the products of the café menu cost and earn, and opens the recipe of the row that is
 * picked. MarginsTab loads margins and ingredients, keeps the opened row as its state, and hands
 * Margins a name lookup and two ways out: opening a row, or going to the ingredients. Margins
 * draws the table and leaves the cost cell to CostOfRow, which chooses between a figure, no amount
 * and a button. Once a recipe is saved, both lists are loaded again.
 */
import { IconChefHat } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { recipesApi } from '../api/calls/recipes-api.ts';
import type { MarginRow } from '../api/records/recipes.ts';
import { formatPercent, NO_AMOUNT } from '../format/money.ts';
import { localizedName, translate } from '../language/translate.ts';
import { NameAndSku } from '../stock/stock-cells.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Card } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { type NameOf, namesIn, RecipeCost } from './cost-cells.tsx';
import { RecipeDrawer } from './recipe/recipe-drawer.tsx';

export function MarginsTab({ onGoIngredients }: { onGoIngredients: () => void }) {
  const margins = useApiData(recipesApi.margins);
  // The table doesn't wait for this list: namesIn is handed undefined until it has loaded, and a
  // failed load here leaves the margins on screen.
  const ingredients = useApiData(recipesApi.ingredients);
  // Holds the row itself, not its id, so the drawer keeps its product and label while a reload
  // replaces the rows beneath it.
  const [opened, setOpened] = useState<MarginRow | null>(null);

  // An error wins over data, so LoadState takes the place of the table even if rows are still
  // held. The empty notice needs a list that has loaded with length zero.
  return (
    <Card className="p-0">
      {margins.error !== undefined || !margins.data ? (
        <LoadState data={margins.data} error={margins.error} className="m-3" />
      ) : margins.data.length === 0 ? (
        <EmptyState
          icon={<IconChefHat size={28} />}
          title={translate('Aucun produit du menu café')}
          sub={translate(
            'Liez des options à vos produits (Catalogue › fiche produit › Café), puis créez leurs recettes ici.',
          )}
        />
      ) : (
        <Margins
          rows={margins.data}
          names={namesIn(ingredients.data)}
          onOpen={setOpened}
          onMissing={onGoIngredients}
        />
      )}
      {opened && (
        <RecipeDrawer
          productId={opened.productId}
          productLabel={localizedName(opened)}
          onClose={() => setOpened(null)}
          onSaved={() => Promise.all([margins.reload(), ingredients.reload()])}
        />
      )}
    </Card>
  );
}

/**
 * Shared by the table and the cost cell, so that Margins can pass the whole set on with one
 * spread.
 */
interface RowActions {
  names: NameOf;
  onOpen: (row: MarginRow) => void;
  /**
   * Carries no argument, so the receiver can't tell which row it came from.
   */
  onMissing: () => void;
}

function Margins({ rows, ...actions }: RowActions & { rows: readonly MarginRow[] }) {
  const { shown, more } = useLongList(rows);
  return (
    <>
      <p className="p-3 text-ink-soft text-sm">
        {translate('Coût théorique par unité vendue, avec options par défaut. Les coûts sont hors taxes.')}
      </p>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Prix HT')}
            </TableHeaderCell>
            <TableHeaderCell right>{translate('Coût')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Marge')}
            </TableHeaderCell>
            <TableHeaderCell right>{translate('Marge %')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((row) => (
            <TableRow key={row.productId} label={row.nameFr} onClick={() => actions.onOpen(row)}>
              <TableCell>
                <NameAndSku name={localizedName(row)} sku={row.sku} />
                {row.needsReview && <Badge tone="bad">{translate('recette à revoir')}</Badge>}
              </TableCell>
              <TableCell right secondary>
                <Money value={row.priceHt} currency={false} />
              </TableCell>
              <TableCell right>
                <CostOfRow row={row} {...actions} />
              </TableCell>
              <TableCell right secondary>
                <Money value={row.margin} currency={false} />
              </TableCell>
              <TableCell right className="whitespace-nowrap">
                <LeftToRight>{formatPercent(row.marginPercent)}</LeftToRight>
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

function CostOfRow({ row, names, onOpen, onMissing }: RowActions & { row: MarginRow }) {
  if (!row.noRecipe) {
    // A recipe to be reviewed shows no amount even if row.cost holds one, so a doubtful figure
    // isn't read as the cost. The badge by the product name gives the reason.
    return row.needsReview ? NO_AMOUNT : <RecipeCost cost={row.cost} names={names} onMissing={onMissing} />;
  }
  // noRecipe was tested first, so a row that is also marked needsReview still offers the button.
  return (
    <span className="flex flex-wrap items-center justify-end gap-2">
      <Badge>{translate('pas de recette')}</Badge>
      <Button
        size="sm"
        onClick={(event) => {
          // The button sits in a row that opens on a click as well; without this, one press would
          // bubble up and run onOpen a second time.
          event.stopPropagation();
          onOpen(row);
        }}
      >
        {translate('Créer la recette')}
      </Button>
    </span>
  );
}
