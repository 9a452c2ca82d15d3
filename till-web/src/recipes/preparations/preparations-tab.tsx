/*
 * Brings together the preparations, their production history and the two dialogs that work on
 * them. PreparationsTab loads three lists and keeps one state, opened, that says which dialog is
 * shown and for which preparation. The buttons in the header open a dialog without a preparation,
 * those in the table with one. Changes reported by the table or the dialogs lead to reloadAll,
 * since a production or a loss touches stock, ingredients and history together.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Preparation } from '../../api/records/recipes.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { TableCard } from '../../ui/lists/table-card.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { useHistoryPeriod } from '../history-period.tsx';
import { ProduceDialog } from '../stock/produce-dialog.tsx';
import { PreparationDrawer } from './formula-drawer.tsx';
import { PreparationTable } from './preparation-table.tsx';
import { ProductionHistory } from './production-history.tsx';

export function PreparationsTab() {
  const preparations = useApiData(recipesApi.preparations);
  const ingredients = useApiData(recipesApi.ingredients);
  const { from, to, bar } = useHistoryPeriod();
  // The period is named as a dependency, so choosing other dates fetches the history again.
  const productions = useApiData(() => recipesApi.productions(from, to), [from, to]);
  // One value for both dialogs, so they can't be open together. Without a preparation, 'edit'
  // means a new formula and 'produce' starts with none selected. The preparation is kept as it was
  // when picked, so a reload doesn't change the version the drawer saves against.
  const [opened, open] = useState<{ to: 'edit' | 'produce'; preparation?: Preparation } | null>(null);
  // Empty while loading or after a failure. As every is true for an empty list, the produce button
  // is then disabled, just as when all formulas need review.
  const list = preparations.data ?? [];
  // Returns a promise so that the write-off in the table can wait until all three lists are back.
  const reloadAll = () => Promise.all([preparations.reload(), ingredients.reload(), productions.reload()]);

  return (
    <div className="grid grid-cols-1 gap-4">
      <TableCard
        title={translate('Préparations')}
        sub={translate(
          'Sirops, cold brew… fabriqués par fournées : la production retire les ingrédients et ajoute la préparation au stock, à son coût.',
        )}
        action={
          <div className="flex flex-wrap gap-2">
            <Button size="touch" disabled={!ingredients.data} onClick={() => open({ to: 'edit' })}>
              {translate('Nouvelle préparation')}
            </Button>
            <Button
              size="touch"
              variant="primary"
              disabled={list.every(({ needsReview }) => needsReview)}
              onClick={() => open({ to: 'produce' })}
            >
              {translate('Produire')}
            </Button>
          </div>
        }
      >
        {preparations.error !== undefined || !preparations.data ? (
          <LoadState data={preparations.data} error={preparations.error} className="m-3" />
        ) : list.length === 0 ? (
          <EmptyState
            title={translate('Aucune préparation')}
            sub={translate(
              "Créez l'ingrédient (par exemple « Sirop vanille », en millilitres) dans Ingrédients, puis donnez-lui une formule ici.",
            )}
          />
        ) : (
          <PreparationTable
            preparations={list}
            onEdit={(preparation) => open({ to: 'edit', preparation })}
            onProduce={(preparation) => open({ to: 'produce', preparation })}
            onLost={reloadAll}
          />
        )}
      </TableCard>
      <ProductionHistory productions={productions} periodBar={bar} />
      {opened?.to === 'edit' && ingredients.data && (
        <PreparationDrawer
          saved={opened.preparation}
          ingredients={ingredients.data}
          taken={list}
          onClose={() => open(null)}
          onChanged={reloadAll}
        />
      )}
      {opened?.to === 'produce' && (
        <ProduceDialog
          preparations={list}
          initialId={opened.preparation?.productId}
          onInDoubt={reloadAll}
          onClose={() => open(null)}
          onDone={() => {
            // The dialog closes at once and the lists follow in the background, so a slow reload
            // doesn't hold up the user.
            open(null);
            void reloadAll();
          }}
        />
      )}
    </div>
  );
}
