/*
 * Shows the sales of one day, or those matching a typed number, and opens the chosen one in a
 * drawer. The trimmed text decides which: while it is empty the date is used, otherwise the search
 * runs without a date. The same text, completed to a full ticket number where it looks like one,
 * is offered to the other tills below the list. A change made in the drawer reloads the list
 * through the same request.
 */
import { REMOTE_SEARCH_MIN } from '@kavru/domain/input-limits';
import { IconReceiptOff } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { SaleSummary } from '../api/records/sales.ts';
import { useSession } from '../api/session.ts';
import { formatTime } from '../format/dates.ts';
import { isZeroDecimal } from '../format/money.ts';
import { saleNumber } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { DateField } from '../ui/forms/date-field.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { Money } from '../ui/values/money.tsx';
import { RemoteSalesSearch } from './other-tills.tsx';
import { SaleDetailDrawer } from './sale-drawer.tsx';

const FOUND_MAX = 50;
const DAY_MAX = 300;

/** Finds a ticket that was sold: by its number, or among those of a day. */
export default function SalesPage() {
  const { me } = useSession();
  // Never empty: it starts at the business date, which is also the latest day allowed, and
  // clearing the field sets it back to that.
  const [date, setDate] = useState(me.businessDate);
  const [typed, setTyped] = useState('');
  // Kept apart from the list, so the drawer stays open when a new search no longer contains the
  // sale.
  const [openId, setOpenId] = useState<string>();
  // Spaces alone count as no search and leave the list of the day in place.
  const search = typed.trim();
  const elsewhere = wholeTicketNumber(search);
  const { data, error, reload } = useApiData(async () => {
    const sales = await tillApi.sales(search ? { q: search, limit: FOUND_MAX } : { date, limit: DAY_MAX });
    // The text travels with its result, so the message for an empty list names what was really
    // searched, even if the field has changed since.
    return { sales, search };
  }, [search, date]);

  // The search on other tills stands outside the choice between loading, empty and filled, so it
  // can be used when this till finds nothing, or finds a ticket of the same number. Its key is the
  // completed number: "42" and "T-000042" share one result, while a different number mounts it
  // afresh and drops the old one.
  return (
    <>
      <PageHeader
        title={translate('Ventes et retours')}
        sub={translate('Retrouvez un ticket pour le réimprimer ou enregistrer un retour.')}
        actions={
          <>
            <SearchField
              className="w-[calc(100%-10.5rem)] sm:w-56"
              aria-label={translate('Rechercher par n° de ticket')}
              placeholder={translate('N° de ticket')}
              value={typed}
              onChange={setTyped}
            />
            {/* A number is looked for among all days. The date keeps its place, or the search would move while it is typed. */}
            <DateField
              className={`w-40 ${search === '' ? '' : 'invisible'}`}
              aria-label={translate('Date')}
              max={me.businessDate}
              value={date}
              onChange={(chosen) => setDate(chosen || me.businessDate)}
            />
          </>
        }
      />
      <Card className="p-0">
        {error !== undefined || !data ? (
          <LoadState data={data} error={error} className="m-4" />
        ) : data.sales.length === 0 ? (
          <EmptyState
            icon={<IconReceiptOff size={28} />}
            title={
              data.search
                ? translate('Aucun ticket ne correspond à « {q} »', { q: data.search })
                : translate('Aucune vente ce jour-là')
            }
          />
        ) : (
          <Sales sales={data.sales} openId={openId} onOpen={setOpenId} />
        )}
        {/* Each till counts its tickets from 1: the number found here may be another customer's. */}
        {elsewhere.length >= REMOTE_SEARCH_MIN && <RemoteSalesSearch key={elsewhere} text={elsewhere} />}
      </Card>
      {openId && (
        <SaleDetailDrawer
          key={openId}
          saleId={openId}
          onClose={() => setOpenId(undefined)}
          onChanged={reload}
        />
      )}
    </>
  );
}

/** "T-000042" for "42": among all the tills' tickets a number is looked for as it is printed. */
function wholeTicketNumber(text: string): string {
  // Accepts an optional T and dash in either case, skips leading zeros and keeps up to nine
  // digits. "t-0123" gives 123 and then "T-000123"; "1234567" is longer than the padding and
  // becomes "T-1234567"; "000" keeps one zero and becomes "T-000000". Anything else, such as the
  // id "a1b2" or an empty text, does not match and is returned unchanged.
  const digits = /^t?-?0*([0-9]{1,9})$/i.exec(text)?.[1];
  return digits ? `T-${digits.padStart(6, '0')}` : text;
}

/**
 * Holds no state: the open sale comes in as an id and only marks its row. The payment badge
 * depends on what is still owed, not on the total, so a sale of 900 with 200 outstanding shows as
 * credit just like one not paid at all. A sale without a staff name gets a dash, and bdi keeps a
 * name in another script from reordering the text around it.
 */
function Sales({
  sales,
  openId,
  onOpen,
}: {
  sales: readonly SaleSummary[];
  openId: string | undefined;
  onOpen: (saleId: string) => void;
}) {
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Heure')}</TableHeaderCell>
          <TableHeaderCell>{translate('Ticket')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Caissier')}</TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate('Articles')}
          </TableHeaderCell>
          <TableHeaderCell>{translate('Paiement')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Total')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {sales.map((sale) => (
          <TableRow key={sale.saleId} active={sale.saleId === openId} onClick={() => onOpen(sale.saleId)}>
            <TableCell mono>{formatTime(sale.postedAt)}</TableCell>
            <TableCell mono>{saleNumber(sale)}</TableCell>
            <TableCell secondary>
              <bdi>{sale.staffName ?? '—'}</bdi>
            </TableCell>
            <TableCell right mono secondary>
              {sale.lineCount}
            </TableCell>
            <TableCell>
              {isZeroDecimal(sale.receivableAmount) ? (
                <Badge>{translate('Payé')}</Badge>
              ) : (
                <Badge tone="warn">{translate('Crédit')}</Badge>
              )}
            </TableCell>
            <TableCell right>
              <Money value={sale.total} currency={false} className="font-bold" />
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
