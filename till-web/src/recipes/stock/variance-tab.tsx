/*
 * Shows how far counted stock differs from what sales and movements explain, either between two
 * counts or over a free period. The chosen mode, count and dates form a query, and a change in
 * that query loads another report. The report feeds the caption, the table and the CSV export, and
 * also brings the list of counts to choose from. A report is shown only once it has loaded without
 * error.
 */
import { IconDownload } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Variance, VarianceRow } from '../../api/records/recipes.ts';
import { useSession } from '../../api/session.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatPercent, NO_AMOUNT } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Field, Select } from '../../ui/forms/fields.tsx';
import { Card } from '../../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Badge, EmptyState } from '../../ui/notices.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { BaseUnitQuantity } from '../../ui/values/tags.tsx';
import { useHistoryPeriod } from '../history-period.tsx';
import { downloadVarianceCsv, MOVEMENT_TITLES, MOVEMENTS } from './variance-file.ts';

export function VarianceTab() {
  const { timeZone } = useSession().me.locale;
  // Mode and count live in one state because they change together. Choosing a mode replaces the
  // whole object and so drops the chosen count; choosing a count passes the mode along again.
  const [{ mode, countId }, compare] = useState<{ mode: Variance['mode']; countId?: string }>({
    mode: 'count',
  });
  // Called in both modes, since a hook may not be called conditionally. Its dates enter the query
  // in range mode only, where its bar is on screen.
  const { from, to, bar } = useHistoryPeriod();
  // With no count chosen yet the query is empty, and the `countId` that comes back in the report
  // is what the select then displays.
  const query = mode === 'range' ? { from, to } : countId ? { countId } : {};
  // The query object is built anew at each render, so it would never compare equal as a
  // dependency. Its JSON text changes only when a value in it does.
  const { data, error, loading } = useApiData(() => recipesApi.variance(query), [JSON.stringify(query)]);
  // Data that is still loading, or that came with an error, is held back. The export button
  // depends on this value, so a file cannot carry the rows of an earlier query under the choices
  // now on screen. The list of counts reads `data` directly and does not wait for this.
  const shown = error === undefined && !loading ? data : undefined;

  return (
    <Card className="p-0">
      <div className="flex flex-wrap items-end gap-3 p-3">
        <ChoiceButtons
          label={translate('Comparer')}
          className="max-sm:w-full"
          choices={[
            { value: 'count', label: translate('Entre deux inventaires') },
            { value: 'range', label: translate('Période libre') },
          ]}
          value={mode}
          onChange={(chosen) => compare({ mode: chosen })}
        />
        <Button
          size="touch"
          className="ms-auto max-sm:order-last"
          disabled={!shown || shown.rows.length === 0}
          onClick={() => shown && downloadVarianceCsv(shown, timeZone)}
        >
          <IconDownload aria-hidden size={20} />
          {translate('Exporter CSV')}
        </Button>
        <div className="flex w-full flex-wrap items-end gap-x-4 gap-y-2">
          {mode === 'range' ? (
            bar
          ) : (
            <CountChoice
              counts={data?.counts ?? []}
              countId={countId ?? data?.countId ?? ''}
              onChange={(chosen) => compare({ mode, countId: chosen })}
            />
          )}
          <p className="text-ink-soft text-sm sm:pb-2.5">
            {mode === 'range'
              ? translate('inclut les inventaires de la période')
              : shown && comparedText(shown)}
          </p>
        </div>
      </div>
      {shown ? <Variances variance={shown} /> : <LoadState data={undefined} error={error} className="m-3" />}
    </Card>
  );
}

/**
 * Both tests are needed: when no count is compared at all, `previousCountId` may be `null` too,
 * and that case has a different message.
 */
const isOnlyCount = ({ countId, previousCountId }: Variance) => countId !== null && previousCountId === null;

function CountChoice({
  counts,
  countId,
  onChange,
}: {
  counts: Variance['counts'];
  countId: string;
  onChange: (countId: string) => void;
}) {
  // The select is controlled by the parent. An empty `countId` matches the placeholder option,
  // which exists only when there are no counts, and the select is disabled then.
  return (
    <Field label={translate('Inventaire comparé au précédent')} className="w-full sm:w-80">
      <Select
        disabled={counts.length === 0}
        value={countId}
        onChange={({ target }) => onChange(target.value)}
      >
        {counts.length === 0 && <option value="">{translate('Aucun inventaire')}</option>}
        {counts.map((count) => (
          <option key={count.countId} value={count.countId}>
            {translate('Inventaire du {date}', { date: formatShortDateTime(count.occurredAt) })}
          </option>
        ))}
      </Select>
    </Field>
  );
}

/**
 * Gives the caption one of three forms: none without a count, the date alone for a first count,
 * and both dates once there is an earlier one.
 */
function comparedText({ countId, previousCountId, lo, hi }: Variance): string | null {
  if (countId === null) return null;
  const date = formatShortDateTime(hi);
  if (previousCountId === null) return translate('Inventaire du {date}.', { date });
  // An earlier count can be known while its lower bound is `null`; the sentence then keeps its
  // form, with the no-amount mark between the brackets.
  const prev = lo === null ? NO_AMOUNT : formatShortDateTime(lo);
  return translate('Inventaire du {date} comparé au précédent ({prev}).', { date, prev });
}

function Variances({ variance }: { variance: Variance }) {
  // Tested before the empty list, so that a shop with a single count is told to count again later,
  // even when the report has no rows, and not that it has never counted.
  if (isOnlyCount(variance)) {
    return (
      <EmptyState
        title={translate('Un seul inventaire : rien à comparer')}
        sub={translate("L'écart se lit entre deux inventaires : refaites un comptage plus tard.")}
      />
    );
  }
  if (variance.rows.length === 0) {
    return (
      <EmptyState
        title={translate("Aucun inventaire pour l'instant")}
        sub={translate("Comptez vos ingrédients dans l'onglet « Inventaire » pour voir les écarts.")}
      />
    );
  }
  // The head must follow the cell order of `IngredientVariance`: the name, the five movements,
  // then four more columns, ten in all. Those not marked `secondary` are the name, the variance
  // and the value, the three left for a telephone.
  return (
    <>
      {/* Ten columns fit a tablet only with narrow gaps, and heads of two lines. So do three a telephone. */}
      <Table className="max-sm:[&_:is(td,th)]:px-2! [&_th]:whitespace-normal sm:[&_tr>:not(:last-child)]:pe-2">
        <thead>
          <tr>
            <TableHeaderCell>{translate('Ingrédient')}</TableHeaderCell>
            {MOVEMENTS.map((movement) => (
              <TableHeaderCell key={movement} right secondary>
                {translate(MOVEMENT_TITLES[movement])}
              </TableHeaderCell>
            ))}
            <TableHeaderCell right>{translate("Écart d'inventaire")}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Écart %')}
            </TableHeaderCell>
            <TableHeaderCell right>{translate('Valeur')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Fin')}
            </TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {variance.rows.map((row) => (
            <IngredientVariance key={row.productId} row={row} />
          ))}
        </tbody>
      </Table>
      <p className="border-line border-t p-3 text-ink-soft text-sm">
        {translate(
          "Théorique = consommé par les recettes vendues. Écart % = écart d'inventaire ÷ théorique. Quantités en g, ml ou pièces ; valeurs en {currency}.",
          { currency: currencyUnit() },
        )}
      </p>
    </>
  );
}

/**
 * Draws one row of the table. An ingredient that was not counted shows words in place of its
 * variance, so that an adjustment nobody measured is not read as a result. The badges are
 * independent here, whereas in the CSV remark an initial count hides the others.
 */
function IngredientVariance({ row }: { row: VarianceRow }) {
  // The adjustment is decimal text, so a shortage is recognised by its leading minus sign: "-12"
  // is drawn in the warning colour, "12" is not.
  const { unit, countAdjustment } = row;
  return (
    <TableRow>
      <TableCell>
        <bdi className="font-semibold">{localizedName(row)}</bdi>{' '}
        {row.initial && <Badge>{translate('comptage initial')}</Badge>}
        {row.sinceEarlierCount && (
          <Badge tone="warn" className="whitespace-normal!">
            {translate("non compté à l'inventaire précédent")}
          </Badge>
        )}
      </TableCell>
      {MOVEMENTS.map((movement) => (
        <TableCell key={movement} right secondary>
          <BaseUnitQuantity qty={row[movement]} unit={unit} />
        </TableCell>
      ))}
      {row.counted ? (
        <TableCell right className={`font-semibold ${countAdjustment.startsWith('-') ? 'text-bad' : ''}`}>
          <BaseUnitQuantity qty={countAdjustment} unit={unit} />
        </TableCell>
      ) : (
        <TableCell right className="text-ink-soft">
          {translate('non compté')}
        </TableCell>
      )}
      <TableCell right secondary className="whitespace-nowrap">
        <LeftToRight>{formatPercent(row.variancePercent)}</LeftToRight>
      </TableCell>
      <TableCell right>
        <Money value={row.varianceValue} currency={false} />{' '}
        {row.estimated && <Badge tone="warn">{translate('coût actuel')}</Badge>}
      </TableCell>
      <TableCell right secondary>
        <BaseUnitQuantity qty={row.closing} unit={unit} />
      </TableCell>
    </TableRow>
  );
}
