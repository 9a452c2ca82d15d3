/*
 * Lists the sample customers, narrowed by a search text and a choice between all and those with a
 * balance. `ModelListPage` loads the data and filters it in the browser at each drawing. What is
 * left goes to `Customers`, which draws the rows and adds up their balances, so the total follows
 * the filters.
 */
import { IconAddressBook, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../src/api/api-data.ts';
import { navigate } from '../src/base/hash-route.ts';
import { formatShortDateTime } from '../src/format/dates.ts';
import { fromMinorUnits, isZeroDecimal, toMinorUnits } from '../src/format/money.ts';
import { translate } from '../src/language/translate.ts';
import { Button } from '../src/ui/buttons/button.tsx';
import { SearchField } from '../src/ui/forms/search-field.tsx';
import { Card, PageHeader } from '../src/ui/headers.tsx';
import { ChipRow, FilterChip } from '../src/ui/lists/filter-chips.tsx';
import { Table, TableCell, TableHeaderCell, TableRow, TableTotals } from '../src/ui/lists/table.tsx';
import { LoadState } from '../src/ui/load-state.tsx';
import { Badge, EmptyState } from '../src/ui/notices.tsx';
import { Money } from '../src/ui/values/money.tsx';
import { type SampleCustomer, sampleApi } from './sample-api.ts';

/** A list to take after: header with the main action, then one card with the filters above the table. */
export function ModelListPage() {
  const { data, error } = useApiData(sampleApi.customers);
  const [search, setSearch] = useState('');
  // Both chips read this one flag, so exactly one of them is active.
  const [owingOnly, setOwingOnly] = useState(false);
  // Both sides are compared in lower case: ` AT ` becomes `at` and finds `Atlas`. An empty search
  // is part of any name and keeps them all.
  const wanted = search.trim().toLowerCase();
  // Stays undefined while there is no data, which sets that case apart from a filter that leaves
  // an empty list.
  const shown = data?.filter(
    ({ name, balance }) => name.toLowerCase().includes(wanted) && !(owingOnly && isZeroDecimal(balance)),
  );

  // The order of the cases below counts: an error goes to `LoadState` even if there are rows, and
  // so does missing data, so `shown.length` is read only from a list.
  return (
    <>
      <PageHeader
        title={translate('Clients et crédit')}
        actions={
          <Button variant="primary" size="touch" onClick={() => navigate('/form')}>
            <IconPlus aria-hidden size={20} />
            {translate('Nouveau client')}
          </Button>
        }
      />
      <Card className="p-0">
        <div className="flex flex-wrap items-center gap-x-4 gap-y-1 p-3">
          <SearchField
            className="w-full sm:w-72"
            aria-label={translate('Rechercher')}
            placeholder={translate('Nom')}
            value={search}
            onChange={setSearch}
          />
          <ChipRow label={translate('Statut')}>
            <FilterChip active={!owingOnly} onClick={() => setOwingOnly(false)}>
              {translate('Tout')}
            </FilterChip>
            <FilterChip active={owingOnly} onClick={() => setOwingOnly(true)}>
              {translate('Crédit')}
            </FilterChip>
          </ChipRow>
        </div>
        {error !== undefined || !shown ? (
          <LoadState data={shown} error={error} className="m-3" />
        ) : shown.length === 0 ? (
          <EmptyState icon={<IconAddressBook size={28} />} title={translate('Aucun résultat')} />
        ) : (
          <Customers customers={shown} />
        )}
      </Card>
    </>
  );
}

/**
 * The name serves as the key of a row, so names have to differ within the list. A click on a row
 * opens the form page, with nothing handed on about the customer.
 */
function Customers({ customers }: { customers: readonly SampleCustomer[] }) {
  // Adds whole minor units as `bigint`, which is exact where adding floating-point numbers is not.
  // If a minor unit is a hundredth, `12.50` and `0.10` are 1250n and 10n, and their sum 1260n
  // stands for 12.60. Starting from 0n also gives an empty list a sum, where `reduce` would
  // otherwise throw.
  const owed = customers.reduce((sum, { balance }) => sum + toMinorUnits(balance), 0n);
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Montant')}</TableHeaderCell>
          <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {customers.map(({ name, lastSaleAt, balance }) => (
          <TableRow key={name} label={name} onClick={() => navigate('/form')}>
            <TableCell className="font-semibold">
              <bdi>{name}</bdi>
            </TableCell>
            <TableCell secondary mono>
              {formatShortDateTime(lastSaleAt)}
            </TableCell>
            <TableCell right>
              <Money value={balance} currency={false} />
            </TableCell>
            <TableCell>
              {isZeroDecimal(balance) ? (
                <Badge>{translate('Payé')}</Badge>
              ) : (
                <Badge tone="warn">{translate('Crédit')}</Badge>
              )}
            </TableCell>
          </TableRow>
        ))}
      </tbody>
      <TableTotals>
        <TableCell>{translate('Total')}</TableCell>
        <TableCell secondary />
        <TableCell right>
          <Money value={fromMinorUnits(owed)} currency={false} />
        </TableCell>
        <TableCell />
      </TableTotals>
    </Table>
  );
}
