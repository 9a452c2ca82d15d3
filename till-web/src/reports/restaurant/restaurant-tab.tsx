/*
 * Draws the restaurant report from a single RestaurantReport object: key figures, then tables by
 * waiter and by day, the open checks, and the cancelled and offered articles. The view hands the
 * same report to each section, which picks out its own part; nothing here holds state or sends a
 * request. Totals and averages arrive ready, and the code only formats them: money columns and
 * Money for amounts that stand alone, amountInText for those inside a sentence.
 */
import type { RestaurantReport } from '../../api/records/reports.ts';
import { formatShopDateTime } from '../../format/dates.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal, NO_AMOUNT } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { Money } from '../../ui/values/money.tsx';
import { translateRich } from '../../ui/values/rich-text.tsx';
import { servingsColumn } from '../cafe/losses-tab.tsx';
import { FileCard, SummaryLine } from '../cafe/report-files.tsx';
import { CardFootnote, SideBySide } from '../report-parts.tsx';
import { amountInText } from '../report-texts.ts';

/** Seatings per table are no money: they keep their decimals in a currency that has none. */
const TURNOVER_SCALE = 2;

/**
 * Shared by the view and all its sections, so a section can start using another field of the
 * report without a change to the view.
 */
type Props = { report: RestaurantReport };

/** The table service of some days, and the checks that are open now. */
export function RestaurantReportView({ report }: Props) {
  return (
    <>
      <KeyFigures report={report} />
      <Waiters report={report} />
      <Days report={report} />
      <OpenChecks report={report} />
      <SideBySide>
        <Voids report={report} />
        <Comps report={report} />
      </SideBySide>
    </>
  );
}

/**
 * Rounds to the nearest minute: 89 seconds give 1, 90 give 2, and less than 30 give 0. Null means
 * that there is no average to show, which is kept apart from a duration of 0.
 */
function formatMinutes(seconds: number | null): string {
  return seconds === null ? NO_AMOUNT : translate('{n} min', { n: Math.round(seconds / 60) });
}

/**
 * A row without a table label keeps the word for table, followed by the mark for a missing value.
 */
function tableText(tableLabel: string | null): string {
  return translate('Table {label}', { label: tableLabel ?? NO_AMOUNT });
}

/**
 * Tips stay out of the sales sentence and get a line of their own, which is there only if at least
 * one tip was counted. The test is on the count, not on the amount, which is a text.
 */
function KeyFigures({ report: { summary } }: Props) {
  // The sentence reads like a subtraction, but sales, refunds and net are three separate fields of
  // the summary. Nothing is calculated here, so a change to what counts as net belongs where the
  // report is made. It goes through translateRich because the net is an element, not plain text.
  return (
    <>
      <FigureTiles>
        <FigureTile label={translate('Couverts')}>{summary.covers}</FigureTile>
        <FigureTile label={translate('Moyenne par couvert')}>
          <Money value={summary.averagePerCover} />
        </FigureTile>
        <FigureTile label={translate('Additions payées')}>{summary.checks}</FigureTile>
        <FigureTile label={translate('Durée moyenne à table')}>
          {formatMinutes(summary.averageDurationSeconds)}
        </FigureTile>
      </FigureTiles>
      <SummaryLine kind="restaurant-summary">
        <p>
          {translateRich('Additions de table : ventes {sales} − retours {refunds} = net {net}.', {
            sales: amountInText(summary.salesTotal),
            refunds: amountInText(summary.refundTotal),
            net: <strong className="text-ink">{amountInText(summary.net)}</strong>,
          })}
        </p>
        {summary.tipCount > 0 && (
          <p>
            {translate("Pourboires des tables (hors chiffre d'affaires) : {total} {currency}.", {
              total: amountInText(summary.tips),
              currency: currencyUnit(),
            })}
          </p>
        )}
      </SummaryLine>
    </>
  );
}

/**
 * A waiter whose name is null keeps the row and its figures under a general label. Leaving such
 * rows out would make the table add up to less than the report holds.
 */
function Waiters({ report }: Props) {
  return (
    <FileCard
      kind="restaurant-waiters"
      title={translate('Par serveur')}
      empty={translate('Aucune addition de table payée sur la période.')}
      rows={report.waiters}
      columns={(column) => [
        column.text(translate('Serveur'), (row) => row.name ?? translate('Employé supprimé')),
        column.figure(translate('Additions'), (row) => row.checks),
        column.figure(translate('Couverts'), (row) => row.covers),
        column.money(translate('Net TTC'), (row) => row.net, { strong: true }),
        column.money(translate('Moyenne par couvert'), (row) => row.averagePerCover, { secondary: true }),
        column.money(translate('Moyenne par addition'), (row) => row.averagePerCheck, { secondary: true }),
        column.money(translate('Pourboires'), (row) => row.tips, { secondary: true }),
      ]}
    >
      <CardFootnote>
        {translate(
          "Le chiffre et les pourboires d'une addition reviennent au serveur de la table au moment du paiement ; les retours sont déduits à leur date.",
        )}
      </CardFootnote>
    </FileCard>
  );
}

/**
 * The duration is a text column because formatMinutes already returns words with a unit; it
 * therefore asks for right alignment itself. Turnover is passed with TURNOVER_SCALE: 12 parties at
 * 8 active tables make 1.5, and without decimals that would read as a whole number. The one count
 * of active tables in the footnote goes for all the days.
 */
function Days({ report }: Props) {
  return (
    <FileCard
      kind="restaurant-days"
      title={translate('Par jour')}
      empty={translate('Aucune addition de table payée sur la période.')}
      rows={report.days}
      columns={(column) => [
        column.figure(translate('Date'), (row) => row.businessDate, { right: false }),
        column.figure(translate('Couverts'), (row) => row.covers),
        column.figure(translate('Additions'), (row) => row.checks, { secondary: true }),
        column.money(translate('Moyenne par couvert'), (row) => row.averagePerCover),
        column.text(translate('Durée moyenne à table'), (row) => formatMinutes(row.averageDurationSeconds), {
          right: true,
          secondary: true,
        }),
        column.figure(translate('Rotation par table'), (row) => formatDecimal(row.turnover, TURNOVER_SCALE)),
      ]}
    >
      <CardFootnote>
        {translate(
          "Durée : de l'installation au paiement. Rotation : tablées servies ÷ {n} tables actives du plan (une addition séparée reste une tablée).",
          { n: report.activeTables },
        )}
      </CardFootnote>
    </FileCard>
  );
}

/**
 * These minutes come ready from the report, so they are not put through formatMinutes, which
 * expects seconds. Nothing here counts on: the figures stand still until another report is passed
 * in.
 */
function OpenChecks({ report }: Props) {
  return (
    <FileCard
      kind="restaurant-open"
      title={translate('Additions ouvertes maintenant')}
      empty={translate('Aucune addition ouverte.')}
      rows={report.openChecks}
      columns={(column) => [
        column.text(translate('Table'), (row) => row.tableLabel),
        column.text(translate('Serveur'), (row) => row.waiterName),
        column.figure(translate('Couverts'), (row) => row.covers, { secondary: true }),
        column.money(translate('Total'), (row) => row.total, { strong: true }),
        column.text(translate('Depuis'), (row) => translate('{n} min', { n: row.minutes }), { right: true }),
      ]}
    />
  );
}

/**
 * The subtitle takes its count from the summary, not from the number of rows. With a count of 0
 * the expression is false, which React draws as nothing, and the empty text of the card speaks
 * alone. Times are formatted with the time zone that the report carries.
 */
function Voids({ report: { summary, voids, timeZone } }: Props) {
  return (
    <FileCard
      kind="restaurant-voids"
      title={translate('Annulations après envoi')}
      sub={summary.voids > 0 && translate('{n} article(s)', { n: summary.voids })}
      empty={translate('Aucune annulation sur la période.')}
      rows={voids}
      columns={(column) => [
        servingsColumn((row) => tableText(row.tableLabel)),
        column.text(translate('Motif'), (row) => row.reason),
        column.text(translate('Employé'), (row) => row.staffName, { secondary: true }),
        column.figure(translate('Heure'), (row) => formatShopDateTime(row.at, timeZone), { secondary: true }),
      ]}
    />
  );
}

/**
 * Count and total under the title come from the summary, while each row shows the amount before
 * the article was offered. The total stands inside a sentence, hence amountInText and a currency
 * unit of its own, where the column uses the money format.
 */
function Comps({ report: { summary, comps } }: Props) {
  return (
    <FileCard
      kind="restaurant-comps"
      title={translate('Articles offerts')}
      sub={
        summary.comps > 0 &&
        translate('{n} article(s) · {total} {currency}', {
          n: summary.comps,
          total: amountInText(summary.compTotal),
          currency: currencyUnit(),
        })
      }
      empty={translate('Aucun article offert sur la période.')}
      rows={comps}
      columns={(column) => [
        servingsColumn((row) => tableText(row.tableLabel)),
        column.money(translate('Valeur'), (row) => row.originalAmount),
        column.text(translate('Motif'), (row) => row.reason),
        column.text(translate('Responsable'), (row) => row.managerName, { secondary: true }),
      ]}
    >
      <CardFootnote>
        {translate("Articles offerts des additions payées, à leur prix avant l'offert.")}
      </CardFootnote>
    </FileCard>
  );
}
