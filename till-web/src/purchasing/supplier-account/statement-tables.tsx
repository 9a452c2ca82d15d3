/*
 * Draws the invoices still to be paid and the movements of one supplier's account. Both tables
 * take their rows from a statement that was read elsewhere and change nothing in it. Sums, running
 * balances and match results arrive ready made; what is done here is paging, rounding to the
 * session's currency and choosing labels. The invoices are paged downwards, the movements upwards.
 */
import type { SupplierStatement } from '../../api/calls/purchasing-api.ts';
import type { Item } from '../../api/routes.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { formatDecimal, NO_AMOUNT } from '../../format/money.ts';
import { leftToRight, markTranslatable, translate, translatedTable } from '../../language/translate.ts';
import { NameAndSku } from '../../stock/stock-cells.tsx';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { useLongList } from '../../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { Badge, EmptyState } from '../../ui/notices.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { inCoins, PurchaseMoney } from '../purchase-money.tsx';

/**
 * StatementEntries looks labels up by entry.kind, so the keys must be the kinds a statement uses,
 * and a new kind needs its label here.
 */
const STATEMENT_ENTRY_LABELS = translatedTable(
  markTranslatable({
    opening: 'Reprise de solde',
    invoice: 'Facture',
    payment: 'Paiement',
    refund: 'Remboursement reçu',
    return: 'Retour (avoir)',
  }),
);

/**
 * Has no text for an empty list; the account drawer leaves the whole section out when no invoice
 * is open.
 */
export function OpenInvoices({ invoices }: { invoices: SupplierStatement['openInvoices'] }) {
  const { shown, more } = useLongList(invoices);
  // The match badge is placed twice, under the reference for screens below the sm breakpoint and
  // in a secondary column. An invoice without a due date shows NO_AMOUNT in that cell, and a late
  // one is marked in words as well as in colour.
  return (
    <section>
      <SubsectionTitle>{translate('Factures à payer')}</SubsectionTitle>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Facture')}</TableHeaderCell>
            <TableHeaderCell>{translate('Échéance')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Rapprochement')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Reste à payer')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((invoice) => (
            <TableRow key={invoice.invoiceId}>
              <TableCell>
                <NameAndSku name={invoice.supplierReference} sku={invoice.number} />
                <div className="sm:hidden">
                  <MatchBadge invoice={invoice} />
                </div>
              </TableCell>
              <TableCell className={invoice.overdue ? 'font-semibold text-bad' : ''}>
                <LeftToRight className="whitespace-nowrap">{invoice.dueDate ?? NO_AMOUNT}</LeftToRight>
                {invoice.overdue && ` · ${translate('en retard')}`}
              </TableCell>
              <TableCell secondary>
                <MatchBadge invoice={invoice} />
              </TableCell>
              <TableCell right>
                <PurchaseMoney value={invoice.outstanding} currency={false} className="font-semibold" />
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </section>
  );
}

/**
 * Matched and unmatched are tested by name; whatever is left is treated as a variance and shown
 * with its amount.
 */
function MatchBadge({ invoice }: { invoice: Item<SupplierStatement['openInvoices']> }) {
  if (invoice.matchStatus === 'matched') return <Badge tone="ok">{translate('Conforme')}</Badge>;
  // Unmatched means that there was no receipt to compare with, not that the amounts differ, so it
  // gets the neutral badge and no figure.
  if (invoice.matchStatus === 'unmatched') return <Badge>{translate('Sans réception')}</Badge>;
  // The amount goes into a translated sentence, which takes a string; hence the leftToRight
  // function and not the LeftToRight component. The variance is rounded like the other amounts and
  // keeps its sign.
  return (
    <Badge tone="warn">
      {translate('Écart {v}', { v: leftToRight(formatDecimal(inCoins(invoice.variance))) })}
    </Badge>
  );
}

/**
 * The running balance comes with each entry and isn't added up here, so it doesn't depend on how
 * many rows are shown.
 */
export function StatementEntries({ entries }: { entries: SupplierStatement['entries'] }) {
  // Of a long account the end is shown, with what was just recorded; the earlier pages come in above it.
  const { shown, more } = useLongList(entries.toReversed());
  // The control for more rows stands above the table because that is where the earlier rows
  // appear.
  return (
    <section>
      <SubsectionTitle>{translate('Relevé')}</SubsectionTitle>
      {more}
      {entries.length === 0 ? (
        <EmptyState title={translate('Aucune opération')} />
      ) : (
        <Table>
          <thead>
            <tr>
              <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
              <TableHeaderCell>{translate('Opération')}</TableHeaderCell>
              <TableHeaderCell right>{translate('Montant')}</TableHeaderCell>
              <TableHeaderCell right>{translate('Solde')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {shown.toReversed().map((entry) => (
              <TableRow key={entry.documentId}>
                <TableCell secondary className="whitespace-nowrap">
                  {formatShortDateTime(entry.at)}
                </TableCell>
                <TableCell>
                  {STATEMENT_ENTRY_LABELS[entry.kind]}{' '}
                  <LeftToRight className="whitespace-nowrap text-ink-soft text-xs">
                    {entry.number}
                  </LeftToRight>
                  {entry.reference && (
                    <div className="wrap-anywhere text-ink-soft text-xs">
                      <bdi>{entry.reference}</bdi>
                    </div>
                  )}
                  <div className="text-ink-soft text-xs sm:hidden">{formatShortDateTime(entry.at)}</div>
                </TableCell>
                <TableCell right>
                  <PurchaseMoney value={entry.effect} currency={false} />
                </TableCell>
                <TableCell right>
                  <PurchaseMoney value={entry.runningBalance} currency={false} className="font-semibold" />
                </TableCell>
              </TableRow>
            ))}
          </tbody>
        </Table>
      )}
    </section>
  );
}
