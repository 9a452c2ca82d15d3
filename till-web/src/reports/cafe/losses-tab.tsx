/*
 * Shows what was removed from orders after they went to the kitchen, the café refunds, and the
 * products that ran out. CafeLossesTab gives each of the three its own card with a download.
 * AfterSend puts totals by product above a folded list of single events, which LatestEvents builds
 * with servingsColumn, a column that other tables can use too. Labels for stations and times need
 * the whole report, so it is passed down beside the losses.
 */
import type { CafeReport } from '../../api/records/reports.ts';
import { formatShopDateTime } from '../../format/dates.ts';
import { formatQuantity } from '../../format/money.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { type Column, ColumnTable } from '../../ui/lists/column-table.tsx';
import { TableCard } from '../../ui/lists/table-card.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { AmountRow, CardFootnote, Disclosure, FigureList, Named, SideBySide } from '../report-parts.tsx';
import { productName, refundReasonLabel } from '../report-texts.ts';
import { reportStationLabel } from './cafe-texts.ts';
import { FileCard, ReportDownload } from './report-files.tsx';

/**
 * The losses without their empty case: whoever renders the tab has to check that the section is
 * there.
 */
type Losses = NonNullable<CafeReport['losses']>;
type Props = { report: CafeReport; losses: Losses };

/**
 * Indexed directly by row.kind in LatestEvents, with no fallback, so a kind added to the records
 * needs its label here too. The keys are the values found in the data and must stay as they are;
 * only the labels are translated, at render.
 */
const LOSS_KIND_LABELS = markTranslatable({
  annule: 'Annulé',
  retire: 'Retiré',
  remplace: 'Remplacé',
  deplace: 'Déplacé',
  rembourse: 'Remboursé',
});

/** What left an order that the kitchen already had, what was refunded, and what ran out. */
export function CafeLossesTab({ report, losses }: Props) {
  return (
    <>
      <AfterSend report={report} losses={losses} />
      <SideBySide>
        <Refunds refunds={losses.refunds} />
        <SoldOut rows={losses.soldOut} />
      </SideBySide>
    </>
  );
}

/** "Tajine × 2" */
export function servingsColumn<Row extends Parameters<typeof productName>[0] & { quantity: string }>(
  detail?: (row: Row) => string,
): Column<Row> {
  // Built anew on each call, so the title follows the language in use at render. The type of the
  // row only asks for what productName reads plus a quantity, which lets tables with different
  // rows share the column.
  return {
    title: translate('Produit'),
    // The quantity sits in the badge and doesn't wrap, so the sign and the number stay on one
    // line. Without a detail function, as in LatestEvents, the details list holds a single
    // undefined.
    cell: (row) => (
      <Named
        name={productName(row)}
        badge={<span className="whitespace-nowrap text-ink-soft">× {formatQuantity(row.quantity)}</span>}
        details={[detail?.(row)]}
      />
    ),
  };
}

function AfterSend({ report, losses }: Props) {
  const title = translate('Retiré ou annulé après envoi en cuisine');
  // Two separate conditions: the product table depends on its own rows, the empty state on
  // afterSendTotal. The total is used rather than the length of afterSend, because that list may
  // be cut short.
  return (
    <TableCard title={title} action={<ReportDownload kind="cafe-losses" label={title} />}>
      {losses.afterSendByProduct.length > 0 && (
        <ColumnTable
          rows={losses.afterSendByProduct}
          columns={(column) => [
            column.text(translate('Produit'), productName),
            column.quantity(translate('Quantité'), (row) => row.quantity),
            column.money(translate('Valeur estimée (prix commande)'), (row) => row.estimatedValue, {
              strong: true,
            }),
          ]}
        />
      )}
      {losses.afterSendTotal === 0 ? (
        <EmptyState title={translate('Aucun article retiré après envoi sur la période.')} />
      ) : (
        <LatestEvents report={report} losses={losses} />
      )}
      <CardFootnote>
        {translate(
          'Valeur estimée au prix de la commande, hors remises ticket ; les remboursements, remplacements et déplacements ne sont pas valorisés.',
        )}
      </CardFootnote>
    </TableCard>
  );
}

function LatestEvents({ report, losses: { afterSend, afterSendTotal, afterSendTruncated } }: Props) {
  // The events are shown from the last entry of afterSend to the first. toReversed makes a copy;
  // reversing in place would change the report itself, which the loader keeps and hands out again,
  // and would flip the order at each render. When the list is cut, the note gives both numbers,
  // for example 200 shown of 340.
  return (
    <Disclosure title={translate('Derniers événements')} className="border-line border-t px-4">
      {afterSendTruncated && (
        <p className="px-4 pb-2 text-ink-soft text-sm">
          {translate('Les {shown} derniers événements sur {total} ; la liste complète est dans le CSV.', {
            shown: afterSend.length,
            total: afterSendTotal,
          })}
        </p>
      )}
      <ColumnTable
        rows={afterSend.toReversed()}
        columns={(column) => [
          column.figure(translate('Commande'), (row) => row.orderNumber, { right: false }),
          servingsColumn(),
          column.text(translate('Type'), (row) => translate(LOSS_KIND_LABELS[row.kind])),
          column.text(translate('Poste de préparation'), (row) => reportStationLabel(row.station, report), {
            secondary: true,
          }),
          column.text(translate('Motif'), (row) => row.reason, { secondary: true }),
          column.figure(translate('Heure'), (row) => formatShopDateTime(row.at, report.timeZone), {
            secondary: true,
          }),
        ]}
      />
    </Disclosure>
  );
}

function Refunds({ refunds }: { refunds: Losses['refunds'] }) {
  const title = translate('Remboursements café');
  // The total comes from the report and is not added up from the rows. Each row puts the number of
  // refunds after the reason and the amount beside it. The reason code is the list key, so a code
  // may appear only once in byReason.
  return (
    <Card>
      <SectionHeader
        title={title}
        sub={refunds.count > 0 && translate('{n} remboursement(s)', { n: refunds.count })}
        action={<ReportDownload kind="cafe-refunds" label={title} />}
      />
      {refunds.byReason.length === 0 ? (
        <EmptyState title={translate('Aucun remboursement café sur la période.')} />
      ) : (
        <FigureList>
          {refunds.byReason.map(({ reasonCode, count, total }) => (
            <AmountRow key={reasonCode} label={`${refundReasonLabel(reasonCode)} · ${count}`} value={total} />
          ))}
          <AmountRow label={translate('Total')} value={refunds.total} strong />
        </FigureList>
      )}
    </Card>
  );
}

function SoldOut({ rows }: { rows: Losses['soldOut'] }) {
  // The product's id stands in for a missing name, and for an empty one too, since the test is for
  // any falsy value. Dates and the first time sold out are shown as the report gives them, unlike
  // the event times above, which are converted with the report's time zone.
  return (
    <FileCard
      kind="cafe-soldout"
      title={translate('Ruptures de stock')}
      empty={translate('Aucune rupture sur la période.')}
      rows={rows}
      columns={(column) => [
        column.figure(translate('Date'), (row) => row.businessDate, { right: false }),
        column.text(translate('Produit'), (row) => row.nameFr || row.productId),
        column.figure(translate('Mis en rupture'), (row) => row.markedSoldOut),
        column.figure(translate('Remis en vente'), (row) => row.restored, { secondary: true }),
        column.figure(translate('Première rupture'), (row) => row.firstSoldOutLocal),
      ]}
    />
  );
}
