import { useApiData } from '../api/api-data.ts';
import { lotsApi } from '../api/calls/lots-api.ts';
import { translate } from '../language/translate.ts';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Money } from '../ui/values/money.tsx';
import { Quantity } from './stock-cells.tsx';

/** One day's sales with the variants of each family added up. A shop without families sees nothing of it. */
export function FamilySalesPanel({ date }: { date: string }) {
  const { data, error } = useApiData(() => lotsApi.familyReport(date, date), [date]);
  const rows = data?.from === date ? data.rows.filter((row) => row.familyId !== null) : [];
  if (error !== undefined || rows.length === 0) return null;
  return (
    <TableCard
      title={translate('Ventes par famille')}
      sub={translate("Toutes les variantes d'une famille additionnées, retours déduits.")}
    >
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Famille')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Variantes vendues')}
            </TableHeaderCell>
            <TableHeaderCell right>{translate('Quantité')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Total TTC')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <TableRow key={row.familyId}>
              <TableCell>
                <bdi>{row.nameFr}</bdi>
              </TableCell>
              <TableCell right secondary mono>
                {row.variants}
              </TableCell>
              <TableCell right>
                <Quantity value={row.quantity} />
              </TableCell>
              <TableCell right>
                <Money value={row.total} currency={false} className="font-bold" />
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
    </TableCard>
  );
}
