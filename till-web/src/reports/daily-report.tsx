/*
 * Turns one day's report into figure tiles and cards for takings, tips, VAT, returns and transfer
 * losses. Most amounts are shown as received; the net after refunds and the cash kept for sales
 * are derived through the daily-figures helpers. Tips, returns by reason and transfer losses
 * appear only when the report holds them. The takings and VAT cards are always there, so a day
 * without sales still gives a complete page.
 */
import { MOBILE_MONEY_LABEL } from '@kavru/domain/mobile-money-statement';
import type { TenderMethod } from '@kavru/domain/payment-methods';
import type { DailyReport } from '../api/records/reports.ts';
import { METHOD_LABELS } from '../checkout/tenders/tender-labels.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { shortId } from '../format/short-id.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { FigureTile, FigureTiles } from '../ui/values/figures.tsx';
import { Money } from '../ui/values/money.tsx';
import { cashOfSales, netOf } from './daily-figures.ts';
import { AmountRow, FigureList, InfoNote, Named, ReportCard, SideBySide } from './report-parts.tsx';
import { refundReasonLabel } from './report-texts.ts';

/**
 * The record type makes the compiler ask for a label for each tender method. The second spread
 * must stay last: its plural wording for cheques and transfers replaces any checkout label under
 * the same key. Takings translates the chosen text when it renders.
 */
const REPORT_METHOD_LABELS: Record<TenderMethod, string> = {
  ...METHOD_LABELS,
  ...markTranslatable({ cheque: 'Chèques', bank_transfer: 'Virements' }),
};

/**
 * The net tile is sales less refunds: 120.00 sold and 20.00 refunded give 100.00, and it turns
 * negative when refunds exceed sales. Tips and transfer losses play no part in it.
 */
export function DailyReportView({ report }: { report: DailyReport }) {
  return (
    <>
      <FigureTiles>
        <FigureTile label={translate("Chiffre d'affaires TTC")}>
          <Money value={report.total} />
        </FigureTile>
        <FigureTile label={translate('Ventes')}>{report.saleCount}</FigureTile>
        <FigureTile label={translate('Retours')} sub={translate('{n} retour(s)', { n: report.returnCount })}>
          <Money value={report.refundTotal} />
        </FigureTile>
        <FigureTile label={translate('Net après retours')}>
          <Money value={netOf(report)} />
        </FigureTile>
      </FigureTiles>
      <SideBySide>
        <div className="space-y-4">
          <Takings report={report} />
          {report.tips && <Tips tips={report.tips} />}
        </div>
        <div className="space-y-4">
          <VatByRate rates={report.byRate} />
          {report.returnsByReason.length > 0 && <Returns reasons={report.returnsByReason} />}
        </div>
      </SideBySide>
      {report.transferLosses.length > 0 && <TransferLosses report={report} />}
      <InfoNote>
        {translate(
          'Ce rapport couvre les ventes enregistrées sur ce poste uniquement — pas une vue consolidée multi-caisses.',
        )}
      </InfoNote>
    </>
  );
}

const payments = (n: number) => translate('{n} paiement(s)', { n });
const pointsText = (n: number) => translate('{n} points', { n });

/**
 * Cash is what was tendered less the change and the cash tips: 100.00 tendered, 20.00 change and
 * 5.00 in tips give 75.00. The change row below it is information, already taken off. The rows
 * overlap on purpose, as the mobile money total and the loyalty rows per staff member show, so the
 * list is not a sum to be added up.
 */
function Takings({ report }: { report: DailyReport }) {
  // The defaults cover lists that are undefined; a null list would still fail at map. Mobile money
  // and loyalty refunds have no default, because their absence hides the row.
  const { byMethod = [], mobileMoney, loyaltyByStaff = [], loyaltyRefunds } = report;
  return (
    <Card>
      <SectionHeader title={translate('Encaissements')} />
      <FigureList>
        <AmountRow label={translate('Espèces encaissées (net de monnaie)')} value={cashOfSales(report)} />
        <AmountRow label={translate('Monnaie rendue')} value={report.changeGiven} />
        {byMethod.map(({ method, provider, count, points = 0, amount }) => (
          <AmountRow
            key={provider ?? method}
            label={inOneLine([
              provider ? MOBILE_MONEY_LABEL[provider] : translate(REPORT_METHOD_LABELS[method]),
              payments(count),
              method === 'loyalty' && pointsText(points),
            ])}
            value={amount}
          />
        ))}
        {mobileMoney && (
          <AmountRow
            label={inOneLine([translate('Mobile money (total)'), payments(mobileMoney.count)])}
            value={mobileMoney.amount}
          />
        )}
        {loyaltyByStaff.map(({ staffId, displayName, count, points, amount }) => (
          <AmountRow
            key={staffId}
            label={inOneLine([
              translate('Points fidélité encaissés par {name}', { name: displayName ?? shortId(staffId) }),
              payments(count),
              pointsText(points),
            ])}
            value={amount}
          />
        ))}
        {loyaltyRefunds && (
          <AmountRow
            label={inOneLine([
              translate('Rendu en points fidélité (retours)'),
              pointsText(loyaltyRefunds.points),
            ])}
            value={loyaltyRefunds.amount}
          />
        )}
        <AmountRow label={translate('Ventes à crédit (carnet)')} value={report.receivable} />
        <AmountRow label={translate('Sous-total HT')} value={report.subtotal} />
        <AmountRow label={translate('TVA collectée')} value={report.taxTotal} strong />
      </FigureList>
    </Card>
  );
}

/**
 * The amounts are shown as received, with cancelled tips already deducted, so the number of
 * reversals is a note and must not be subtracted again. The cash figure can differ from what
 * Takings removes, since that uses the cash tips first taken, including those given back later.
 */
function Tips({ tips }: { tips: NonNullable<DailyReport['tips']> }) {
  return (
    <Card>
      <SectionHeader
        title={translate("Pourboires (hors chiffre d'affaires)")}
        sub={translate('Ni dans les ventes, ni dans la TVA. Les pourboires en espèces sont dans le tiroir.')}
      />
      <FigureList>
        <AmountRow label={translate('Pourboires en espèces')} value={tips.cash} />
        <AmountRow label={translate('Pourboires par carte')} value={tips.card} />
        <AmountRow label={translate('Total des pourboires')} value={tips.total} strong />
      </FigureList>
      {tips.reversals > 0 && (
        <InfoNote>{translate('{n} pourboire(s) annulé(s), déjà déduits.', { n: tips.reversals })}</InfoNote>
      )}
    </Card>
  );
}

/**
 * An empty list leaves the card in place with its message for a day without sales. The rate is set
 * to the left because it names the row, while the counts and amounts are figures to compare.
 */
function VatByRate({ rates }: { rates: DailyReport['byRate'] }) {
  return (
    <ReportCard
      title={translate('TVA par taux')}
      sub={translate('Base hors taxe et taxe collectée, au centime.')}
      empty={translate('Aucune vente ce jour')}
      rows={rates}
      columns={(column) => [
        column.figure(translate('Taux'), (row) => `${row.ratePercent} %`, { right: false }),
        column.figure(translate('Lignes'), (row) => row.lines),
        column.money(translate('Base HT'), (row) => row.subtotal),
        column.money(translate('TVA'), (row) => row.tax, { strong: true }),
      ]}
    />
  );
}

/**
 * The reason code is the row's key, so the list must hold one row per reason. The parent leaves
 * the card out when there are no reasons, which is why no empty text is handled here.
 */
function Returns({ reasons }: { reasons: DailyReport['returnsByReason'] }) {
  return (
    <Card>
      <SectionHeader title={translate('Retours par raison')} />
      <FigureList>
        {reasons.map(({ reasonCode, count, refundTotal }) => (
          <AmountRow
            key={reasonCode}
            label={`${refundReasonLabel(reasonCode)} · ${count}`}
            value={refundTotal}
          />
        ))}
      </FigureList>
    </Card>
  );
}

/**
 * Needs at least one loss, which the parent checks, so no empty message is passed. The total under
 * the table is the report's own figure and is not summed from the rows.
 */
function TransferLosses({ report }: { report: DailyReport }) {
  return (
    <ReportCard
      title={translate('Pertes sur transferts reçus')}
      sub={translate(
        'Marchandise arrivée abîmée : jamais entrée en stock, perte de ce magasin au coût du transfert.',
      )}
      rows={report.transferLosses}
      columns={(column) => [
        column.figure(translate('Transfert'), (row) => row.number, { right: false, secondary: true }),
        {
          title: translate('Produit'),
          // An empty French name falls back to the product id, so the loss can still be traced,
          // and the SKU is given as a detail either way.
          cell: (row) => <Named name={row.nameFr || row.productId} details={[row.sku]} />,
        },
        column.quantity(translate('Quantité'), (row) => row.quantity),
        column.money(translate('Valeur'), (row) => row.value),
      ]}
    >
      <FigureList className="border-line border-t px-3">
        <AmountRow
          label={translate('Total des pertes sur transferts')}
          value={report.transferLossTotal}
          strong
        />
      </FigureList>
    </ReportCard>
  );
}
