import { Fragment } from 'react';
import { useApiData } from '../api/api-data.ts';
import { lotsApi } from '../api/calls/lots-api.ts';
import type { ReorderGroup } from '../api/records/stock.ts';
import { translate } from '../language/translate.ts';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { ALERTS_PAGE, NameAndSku, Quantity } from './stock-cells.tsx';

/** What to order from whom, read again when the revision changes. Not there when nothing is short. */
export function ReorderPanel({ revision }: { revision: number }) {
  const { data, error } = useApiData(lotsApi.reorder, [revision]);
  if (error === undefined && !data?.groups.length) return null;
  return (
    <TableCard
      title={translate('Réapprovisionnement suggéré')}
      sub={translate('Produits à ou sous leur minimum : quantité pour revenir au maximum, par fournisseur.')}
      action={<DownloadLink href={lotsApi.reorderCsvUrl}>{translate('Exporter CSV')}</DownloadLink>}
    >
      {data && error === undefined ? (
        <Suggestions groups={data.groups} />
      ) : (
        <LoadState data={data} error={error} className="m-4" />
      )}
    </TableCard>
  );
}

function Suggestions({ groups }: { groups: readonly ReorderGroup[] }) {
  const rows = groups.flatMap((group) => group.lines.map((line) => ({ group, line })));
  const { shown, more } = useLongList(rows, { page: ALERTS_PAGE });
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell right>{translate('En stock')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Min')}
            </TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Max')}
            </TableHeaderCell>
            <TableHeaderCell right>{translate('À commander')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map(({ group, line }) => (
            <Fragment key={line.productId}>
              {line === group.lines[0] && (
                <TableRow className="bg-counter">
                  <TableCell colSpan={5} className="font-bold">
                    <bdi>{group.supplierName ?? translate('Sans fournisseur')}</bdi>
                  </TableCell>
                </TableRow>
              )}
              <TableRow>
                <TableCell>
                  <NameAndSku name={line.nameFr} sku={line.sku} />
                </TableCell>
                <TableCell right>
                  <Quantity value={line.onHand} />
                </TableCell>
                <TableCell right secondary>
                  <Quantity value={line.min} />
                </TableCell>
                <TableCell right secondary>
                  <Quantity value={line.max} />
                </TableCell>
                <TableCell right>
                  <Quantity value={line.suggested} className="font-bold" />
                </TableCell>
              </TableRow>
            </Fragment>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}
