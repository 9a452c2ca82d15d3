/*
 * Lists transfers and transfer requests in one common table. Two exported components turn their
 * own kind of record into the same plain row, with translated direction, place names and status
 * badge already worked out. The shared table then draws the rows, shortens long lists, and reports
 * the id of a clicked row to the caller. Transfers have a value column and requests don't.
 */
import { IconArrowRight } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { Destinations, Transfer, TransferRequest } from '../api/calls/transfers-api.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { Quantity } from '../stock/stock-cells.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Badge } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { endsOf, outletLabel } from './places.ts';
import { requestStatusBadge, type StatusBadge, transferStatusBadge } from './statuses.ts';

/** Several lists stand one below the other. */
const ROWS_AT_FIRST = 25;

interface ListProps {
  destinations: Destinations;
  /**
   * Receives the transfer id or the request id, depending on which of the two tables was drawn.
   */
  onOpen: (id: string) => void;
  /** Stands in place of a table without rows. */
  empty: ReactNode;
}

/**
 * The common shape of both kinds of document. Texts arrive here ready to show, so the table needs
 * to know neither the destinations nor the kind of record.
 */
interface Row {
  id: string;
  number: string;
  direction: string;
  from: string;
  to: string;
  badge: StatusBadge;
  quantity: string;
  /**
   * Left out for requests, whose table has no value column. For a transfer, null says that the
   * value is unknown, which is not the same as zero.
   */
  value?: string | null;
  at: string;
}

export function TransferTable({
  transfers,
  destinations,
  ...list
}: ListProps & { transfers: readonly Transfer[] }) {
  // The total is passed on only if at least one line has a value. With line values of null and
  // null the row gets null, whatever the total says; with "3.00" and null it gets the total. The
  // date is that of sending or, for a transfer not yet sent, that of its creation. Rows keep the
  // order in which the transfers were given.
  const rows = transfers.map((transfer) => ({
    id: transfer.transferId,
    number: transfer.number,
    direction: transfer.direction === 'out' ? translate('Envoi') : translate('Arrivée'),
    ...endsOf(destinations, transfer),
    badge: transferStatusBadge(transfer),
    quantity: transfer.quantityTotal,
    value: transfer.lines.some((line) => line.value !== null) ? transfer.valueTotal : null,
    at: transfer.sentAt ?? transfer.createdAt,
  }));
  return (
    <DocumentTable {...list} valued rows={rows} wayTitle={translate('De → vers')} arrow={translate('vers')} />
  );
}

/** Those that wait for this till come first. */
export function TransferRequestTable({
  requests,
  destinations,
  ...list
}: ListProps & { requests: readonly TransferRequest[] }) {
  // Sorting works on a copy, so the caller's list stays as it was. For an actionable request
  // against another one the comparison gives 0 - 1 = -1, which puts it first. The sort is stable,
  // so requests within each group keep their given order. The way runs from the outlet that asks
  // to the one that is asked, opposite to the way the goods would travel.
  const rows = requests
    .toSorted((one, other) => Number(other.actionable) - Number(one.actionable))
    .map((request) => ({
      id: request.requestId,
      number: request.number,
      direction: request.direction === 'in' ? translate('Demande reçue') : translate('Demande envoyée'),
      from: outletLabel(destinations, request.requesterOutletId),
      to: outletLabel(destinations, request.sourceOutletId),
      badge: requestStatusBadge(request),
      quantity: request.quantityTotal,
      at: request.requestedAt,
    }));
  return (
    <DocumentTable {...list} rows={rows} wayTitle={translate('Demandé par → à')} arrow={translate('à')} />
  );
}

/**
 * The value header and the value cells both hang on the same flag, which keeps the columns
 * aligned. Each row is labelled with direction and number, because the number alone doesn't tell
 * which way the document goes.
 */
function DocumentTable({
  rows,
  wayTitle,
  arrow,
  valued = false,
  onOpen,
  empty,
}: Omit<ListProps, 'destinations'> & {
  rows: readonly Row[];
  wayTitle: string;
  arrow: string;
  valued?: boolean;
}) {
  // Called before the check for an empty list, because a hook must run on every render. Only the
  // rows it returns as shown are drawn, and its second result is placed below the table.
  const { shown, more } = useLongList(rows, { page: ROWS_AT_FIRST });
  // The caller's replacement stands alone, without the table header.
  if (rows.length === 0) return empty;
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('N°')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Sens')}</TableHeaderCell>
            <TableHeaderCell secondary>{wayTitle}</TableHeaderCell>
            <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Quantité')}
            </TableHeaderCell>
            {valued && (
              <TableHeaderCell right secondary>
                {translate('Valeur')}
              </TableHeaderCell>
            )}
            <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((row) => (
            <TableRow key={row.id} label={`${row.direction} ${row.number}`} onClick={() => onOpen(row.id)}>
              <TableCell>
                <LeftToRight className="whitespace-nowrap font-semibold">{row.number}</LeftToRight>
                <div className="text-ink-soft text-xs sm:hidden">
                  <Way {...row} arrow={arrow} />
                </div>
              </TableCell>
              <TableCell secondary>{row.direction}</TableCell>
              <TableCell secondary>
                <Way {...row} arrow={arrow} />
              </TableCell>
              <TableCell>
                <Badge dot tone={row.badge.tone}>
                  {row.badge.label}
                </Badge>
              </TableCell>
              <TableCell right secondary>
                <Quantity value={row.quantity} />
              </TableCell>
              {valued && (
                <TableCell right secondary>
                  <Money value={row.value} currency={false} />
                </TableCell>
              )}
              <TableCell secondary className="whitespace-nowrap">
                {formatShortDateTime(row.at)}
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

/**
 * Each row draws this twice: under the number on narrow screens, and in a column of its own. The
 * arrow carries a spoken label, since the icon alone says nothing to a screen reader, and it is
 * mirrored in right-to-left languages so that it still points from the first place to the second.
 */
function Way({ from, to, arrow }: { from: string; to: string; arrow: string }) {
  return (
    <span className="break-words">
      <span className="inline-block">{from}</span>
      <IconArrowRight
        role="img"
        aria-label={arrow}
        size={16}
        className="mx-1.5 inline text-ink-soft rtl:-scale-x-100"
      />
      <span className="inline-block">{to}</span>
    </span>
  );
}
