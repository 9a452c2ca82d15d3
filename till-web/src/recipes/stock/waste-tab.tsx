/*
 * Puts the form for declaring a loss above the history of losses for a chosen period. Ingredients,
 * margins and history are loaded separately: the first two supply what can be declared lost, and
 * the last fills the table. The history is read again after a recorded loss and after an attempt
 * whose outcome is in doubt. Values stay as text until they are added up for the total.
 */
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Ingredient, MarginRow, WasteDocument } from '../../api/records/recipes.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { fromMinorUnits, toMinorUnits } from '../../format/money.ts';
import { localizedName, markTranslatable, translate } from '../../language/translate.ts';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { useLongList } from '../../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow, TableTotals } from '../../ui/lists/table.tsx';
import { TableCard } from '../../ui/lists/table-card.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Badge, EmptyState } from '../../ui/notices.tsx';
import { Money } from '../../ui/values/money.tsx';
import { QuantityOf, UnknownCost } from '../cost-cells.tsx';
import { useHistoryPeriod } from '../history-period.tsx';
import { type WasteChoice, wasteChoiceOf } from '../waste-choices.ts';
import { WasteForm } from './waste-form.tsx';

/**
 * Looked up by the code of each loss in the history. It holds more codes than the form offers: a
 * cancellation after sending and a returned article are listed but cannot be declared here. A new
 * code needs its label here too.
 */
const WASTE_CODE_LABELS = markTranslatable({
  casse: 'Casse',
  perime: 'Périmé',
  offert: 'Offert',
  annule_cuisine: 'Annulé après envoi',
  retour: "Retour d'un article préparé",
});

export function WasteTab() {
  const ingredients = useApiData(recipesApi.ingredients);
  // No load state is shown for the margins. Until they arrive, or if they fail, the form works
  // with ingredients alone.
  const margins = useApiData(recipesApi.margins);
  const { from, to, bar } = useHistoryPeriod();
  // Tied to both ends of the period, so changing either one loads the history again.
  const history = useApiData(() => recipesApi.waste(from, to), [from, to]);

  // The form waits for the ingredients. In the history an error is tested first, so rows loaded
  // earlier do not stay on screen beside it, and an empty period gets its own message instead of a
  // table with a zero total.
  return (
    <div className="grid grid-cols-1 gap-4">
      <Card>
        <SectionHeader
          title={translate('Déclarer une perte')}
          sub={translate(
            'Casse, produit périmé ou offert : le stock des ingrédients baisse et la perte est valorisée au coût actuel.',
          )}
        />
        <LoadState data={ingredients.data} error={ingredients.error} />
        {ingredients.data && (
          <WasteForm
            choices={wasteChoices(ingredients.data, margins.data)}
            onDone={history.reload}
            onInDoubt={history.reload}
          />
        )}
      </Card>
      <TableCard
        title={translate('Historique des pertes')}
        sub={translate('Pertes déclarées, annulations après envoi en cuisine et articles préparés revenus.')}
        action={bar}
      >
        {history.error !== undefined || !history.data ? (
          <LoadState data={history.data} error={history.error} className="m-3" />
        ) : history.data.length === 0 ? (
          <EmptyState title={translate('Aucune perte sur la période')} />
        ) : (
          <History documents={history.data} ingredients={ingredients.data ?? []} />
        )}
      </TableCard>
    </div>
  );
}

/**
 * Ingredients come first, then made products. A product without a recipe, or whose recipe needs
 * review, is left out, because its loss is booked by taking the recipe's ingredients from the
 * stock. The default empty list stands for margins not yet loaded.
 */
function wasteChoices(ingredients: readonly Ingredient[], margins: readonly MarginRow[] = []): WasteChoice[] {
  return [
    ...ingredients.map((ingredient) => wasteChoiceOf({ ...ingredient, label: localizedName(ingredient) })),
    ...margins
      .filter((row) => !row.noRecipe && !row.needsReview)
      .map(
        (row): WasteChoice => ({
          productId: row.productId,
          label: localizedName(row),
          target: { kind: 'product' },
        }),
      ),
  ];
}

/** Unknown as soon as one loss has no value. */
function sumWasteValues(documents: readonly WasteDocument[]): string | null {
  // Added as whole minor units in a `bigint`, so no decimal rounding creeps in: 1250 and 300 make
  // 1550. A single `null` ends the loop, since a partial sum would look like a full total.
  let sum = 0n;
  for (const { value } of documents) {
    if (value === null) return null;
    sum += toMinorUnits(value);
  }
  return fromMinorUnits(sum);
}

function History({
  documents,
  ingredients,
}: {
  documents: readonly WasteDocument[];
  ingredients: readonly Ingredient[];
}) {
  // Only the rows are cut to `shown`. The total takes all `documents`, so it covers the whole
  // period and does not grow as more rows are displayed.
  const { shown, more } = useLongList(documents);
  // The totals row has one cell for each of the five heads, blank ones included, with the same
  // `secondary` marks. Without them the total would slip out of the value column.
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
            <TableHeaderCell>{translate('Motif')}</TableHeaderCell>
            <TableHeaderCell>{translate('Articles')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Ingrédients retirés')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Valeur')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((waste) => (
            <WasteRow key={waste.wasteId} waste={waste} ingredients={ingredients} />
          ))}
        </tbody>
        <TableTotals>
          <TableCell secondary />
          <TableCell>{translate('Total')}</TableCell>
          <TableCell />
          <TableCell secondary />
          <ValueCell value={sumWasteValues(documents)} />
        </TableTotals>
      </Table>
      {more}
    </>
  );
}

function WasteRow({ waste, ingredients }: { waste: WasteDocument; ingredients: readonly Ingredient[] }) {
  // Placed twice in the row: in the date column, and under the reason for narrow screens, where
  // that column is dropped.
  const when = formatShortDateTime(waste.occurredAt);
  // Chooses the separator after a source's quantity: a space for an ingredient, which carries its
  // unit, and "×" for anything else, as in "2 × …". An empty ingredient list makes every source
  // take the "×".
  const isIngredient = (id: string) => ingredients.some(({ productId }) => productId === id);
  // Losses declared by hand have a neutral badge, and the other kinds stand out. Sources are what
  // was declared or came back, and lines are the ingredients that left the stock for them.
  return (
    <TableRow>
      <TableCell secondary>
        {when}
        <bdi className="block w-fit text-ink-soft text-xs">{waste.staffName}</bdi>
      </TableCell>
      <TableCell>
        <Badge tone={waste.kind === 'manual' ? 'neutral' : 'warn'}>
          {translate(WASTE_CODE_LABELS[waste.code])}
        </Badge>
        <div className="wrap-anywhere text-ink-soft text-xs">
          <p className="sm:hidden">{when}</p>
          {waste.orderNumber !== null && <p>{translate('Commande N° {n}', { n: waste.orderNumber })}</p>}
          <bdi>{waste.note}</bdi>
        </div>
      </TableCell>
      <TableCell>
        {waste.sources.map(({ productId, quantity, nameFr }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a product may stand twice, and the lines never move.
          <p key={place}>
            <QuantityOf qty={quantity} productId={productId} among={ingredients} />
            {isIngredient(productId) ? ' ' : ' × '}
            <bdi>{nameFr}</bdi>
          </p>
        ))}
      </TableCell>
      <TableCell secondary>
        {waste.lines.map(({ ingredientId, quantity, nameFr }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: as above.
          <p key={place}>
            <QuantityOf qty={quantity} productId={ingredientId} among={ingredients} /> <bdi>{nameFr}</bdi>
          </p>
        ))}
      </TableCell>
      <ValueCell value={waste.value} />
    </TableRow>
  );
}

/**
 * Shared by the rows and the total, so an unknown value looks the same in both. Only `null` counts
 * as unknown; a value of zero is shown as money.
 */
function ValueCell({ value }: { value: string | null }) {
  return (
    <TableCell right>{value === null ? <UnknownCost /> : <Money value={value} currency={false} />}</TableCell>
  );
}
