/*
 * Draws the history of productions as a table inside a card, with the caller's period control in
 * the card's action slot. Nothing is fetched here: data and error come in as props, and they
 * decide whether the body is the load state, the empty notice or the table. Long lists are cut by
 * the long-list hook, whose extra element stands under the body. Each record then becomes one row,
 * whose cells must keep the order of the headers.
 */
import type { ReactNode } from 'react';
import type { ApiData } from '../../api/api-data.ts';
import type { Production } from '../../api/records/recipes.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { formatQuantity, isZeroDecimal, NO_AMOUNT } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { useLongList } from '../../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { TableCard } from '../../ui/lists/table-card.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { BaseUnitQuantity } from '../../ui/values/tags.tsx';
import { UnitCost } from '../cost-cells.tsx';
import { YieldGap } from '../stock/produce-dialog.tsx';

/**
 * An error wins over data: rows that are still held are hidden as soon as error is set. An empty
 * array is truthy, so it passes the load check and reaches the empty notice.
 */
export function ProductionHistory({
  productions: { data, error },
  periodBar,
}: {
  productions: Pick<ApiData<readonly Production[]>, 'data' | 'error'>;
  periodBar: ReactNode;
}) {
  // Called before any choice of what to draw, because React needs the same hooks on each render.
  // Until data is there, it works on an empty list.
  const { shown, more } = useLongList(data ?? []);
  return (
    <TableCard
      title={translate('Historique des productions')}
      sub={translate("Chaque fournée : ce qui a été obtenu, l'écart avec le rendement prévu et le coût.")}
      action={periodBar}
    >
      {error !== undefined || !data ? (
        <LoadState data={data} error={error} className="m-3" />
      ) : data.length === 0 ? (
        <EmptyState title={translate('Aucune production sur la période')} />
      ) : (
        <Table>
          <thead>
            <tr>
              <TableHeaderCell secondary>{translate('N°')}</TableHeaderCell>
              <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
              <TableHeaderCell>{translate('Préparation')}</TableHeaderCell>
              <TableHeaderCell secondary>{translate('Fournées')}</TableHeaderCell>
              <TableHeaderCell>{translate('Obtenu')}</TableHeaderCell>
              <TableHeaderCell>{translate('Écart')}</TableHeaderCell>
              <TableHeaderCell secondary>{translate('Coût')}</TableHeaderCell>
              <TableHeaderCell secondary>{translate('Par')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {shown.map((production) => (
              <ProductionRow key={production.productionId} production={production} />
            ))}
          </tbody>
        </Table>
      )}
      {more}
    </TableCard>
  );
}

/**
 * The date is drawn twice: in its own secondary cell, and under the name in a line that disappears
 * from the sm breakpoint up. A cell and its header must agree on `secondary`, or the columns may
 * no longer line up.
 */
function ProductionRow({ production }: { production: Production }) {
  // The gap is a decimal string, so its sign is read from the first character. With 10.0 as
  // percentage, a gap of 0.500 is shown with it, -0.500 goes without, and zero shows only the mark
  // for no amount.
  const { unit, ecart, ecartPercent } = production;
  const when = formatShortDateTime(production.occurredAt);
  return (
    <TableRow>
      <TableCell secondary className="whitespace-nowrap">
        <LeftToRight>{production.number}</LeftToRight>
      </TableCell>
      <TableCell secondary>{when}</TableCell>
      <TableCell>
        <bdi className="font-semibold">{localizedName(production)}</bdi>
        <p className="text-ink-soft text-xs sm:hidden">{when}</p>
      </TableCell>
      <TableCell secondary mono>
        {formatQuantity(production.batches)}
      </TableCell>
      <TableCell>
        <BaseUnitQuantity qty={production.produced} unit={unit} />
      </TableCell>
      <TableCell>
        {isZeroDecimal(ecart) ? (
          NO_AMOUNT
        ) : (
          <YieldGap ecart={ecart} percent={ecart.startsWith('-') ? null : ecartPercent} unit={unit} />
        )}
      </TableCell>
      <TableCell secondary>
        <UnitCost cost={{ cost: production.unitCost }} unit={unit} />
      </TableCell>
      <TableCell secondary>
        <bdi>{production.staffName ?? NO_AMOUNT}</bdi>
      </TableCell>
    </TableRow>
  );
}
