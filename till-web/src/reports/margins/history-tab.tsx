/*
 * Compares this till's sales with those imported from the shop's earlier software and with the
 * year before. One request gives the totals, the months and the products, and both tables show
 * live and imported amounts in separate columns beside a combined total. The imported column and
 * the change percentage are small shared pieces that settle how missing values look. Sums and
 * percentages come from the report and are not recalculated.
 */
import { useApiData } from '../../api/api-data.ts';
import { marginReportsApi } from '../../api/calls/margins-api.ts';
import type { Period } from '../../api/periods.ts';
import type { SalesHistory } from '../../api/records/reports.ts';
import { currentBrand } from '../../base/brand.ts';
import { formatReceiptDate } from '../../format/dates.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatPercent, formatQuantity, isZeroDecimal, NO_AMOUNT } from '../../format/money.ts';
import { localizedName, translate, translateWithBrand } from '../../language/translate.ts';
import type { Column } from '../../ui/lists/column-table.tsx';
import { Badge } from '../../ui/notices.tsx';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { InfoNote, Named, ReportCard, ReportResult } from '../report-parts.tsx';
import { amountInText } from '../report-texts.ts';
import { ProductsCard, ReportFileLinks } from './margin-parts.tsx';

/** This till's sales beside those of the shop's earlier software, and against the year before. */
export function SalesHistoryTab({ period }: { period: Period }) {
  const loaded = useApiData(() => marginReportsApi.history(period), [period.from, period.to]);
  return (
    <ReportResult of={loaded}>
      {({ totals, byMonth, byProduct }) => (
        <>
          <Totals totals={totals} />
          <InfoNote>
            {translate(
              "Les ventes importées de votre ancien logiciel (Migration de données › Ventes passées) ne comptent qu'ici, à part. Elles ne sont ni dans le rapport du jour, ni dans la caisse, ni dans la TVA, ni dans les marges.",
            )}
          </InfoNote>
          <ByMonth rows={byMonth} period={period} />
          <ByProduct rows={byProduct} period={period} />
        </>
      )}
    </ReportResult>
  );
}

/**
 * The first tile already includes the imported sales, so the live and imported tiles next to it
 * are its parts, not further sales.
 */
function Totals({ totals }: { totals: SalesHistory['totals'] }) {
  const { live, imported } = totals;
  return (
    <FigureTiles>
      <FigureTile
        label={translate('Ventes TTC')}
        sub={translate('dont {amount} {currency} importés', {
          amount: amountInText(imported.ttc),
          currency: currencyUnit(),
        })}
      >
        <Money value={totals.ttc} />
      </FigureTile>
      <FigureTile
        label={translateWithBrand('Ventes {brand}')}
        sub={translate('{n} vente(s), net des retours', { n: live.tickets })}
      >
        <Money value={live.ttc} />
      </FigureTile>
      <FigureTile
        label={translate('Ventes importées')}
        sub={translate("{n} ticket(s) de l'ancien logiciel", { n: imported.tickets })}
      >
        <Money value={imported.ttc} />
      </FigureTile>
      <FigureTile
        label={translate("Même période l'an dernier")}
        sub={<ChangePercent value={totals.changePercent} />}
      >
        <Money value={totals.previousYearTtc} />
      </FigureTile>
    </FigureTiles>
  );
}

/**
 * Null means there is no percentage to show and gives the placeholder, which is not the same as no
 * change. A value of -4.5 is coloured as bad with its own minus sign, 12.5 as good with a plus
 * added, and 0 as good without a sign.
 */
function ChangePercent({ value }: { value: string | null }) {
  if (value === null) return <span className="text-ink-soft">{NO_AMOUNT}</span>;
  // The sign and the number share one left-to-right wrapper, so the plus stays in front of the
  // digits in Arabic text.
  return (
    <LeftToRight className={`whitespace-nowrap font-semibold ${Number(value) < 0 ? 'text-bad' : 'text-ok'}`}>
      {Number(value) > 0 && '+'}
      {formatPercent(value)}
    </LeftToRight>
  );
}

/** `null` where nothing was imported. */
function importedColumn<Row>(amount: (row: Row) => string | null): Column<Row> {
  // The getter is called more than once per cell, so it should be a cheap function without side
  // effects. Null removes the badge, while a zero amount keeps it: that is how imported sales
  // worth nothing differ from no import.
  const cell = (row: Row) => (
    <span className="inline-flex items-center gap-2">
      {amount(row) !== null && <Badge tone="brand">{translate('importé')}</Badge>}
      <Money value={amount(row)} currency={false} />
    </span>
  );
  return { title: translate('Importé'), cell, right: true, secondary: true };
}

/**
 * A month counts as imported when it has tickets or a non-zero amount. Three tickets that cancel
 * out to 0.00 still show the badge with a zero; no tickets and 0.00 give null and no badge.
 * Checking the amount alone would hide the first case.
 */
function ByMonth({ rows, period }: { rows: SalesHistory['byMonth']; period: Period }) {
  return (
    <ReportCard
      title={translate('Par mois')}
      sub={translateWithBrand('Montants TTC ; {brand} net des retours.')}
      action={<ReportFileLinks file="history-months" {...period} />}
      rows={rows}
      columns={(column) => [
        column.figure(translate('Mois'), (row) => formatReceiptDate(row.month), { right: false }),
        column.money(currentBrand().productName, (row) => row.live.ttc, { secondary: true }),
        importedColumn(({ imported }) =>
          imported.tickets > 0 || !isZeroDecimal(imported.ttc) ? imported.ttc : null,
        ),
        column.money(translate('Total'), (row) => row.ttc, { strong: true }),
        column.money(translate('Un an plus tôt'), (row) => row.previousYearTtc, { secondary: true }),
        {
          title: translate('Évolution'),
          right: true,
          cell: (row) => <ChangePercent value={row.changePercent} />,
        },
      ]}
    />
  );
}

/**
 * Goes through ProductsCard, which supplies the title and the empty text and shortens a long list.
 * Here a zero imported amount counts as nothing imported, as the rows are tested on the amount and
 * not on tickets.
 */
function ByProduct({ rows, period }: { rows: SalesHistory['byProduct']; period: Period }) {
  // Turns a zero quantity into null, so a product sold on one side only doesn't show a zero on the
  // other.
  const quantity = (text: string) => (isZeroDecimal(text) ? null : formatQuantity(text));
  return (
    <ProductsCard
      sub={translate('Quantités nettes et montants TTC.')}
      action={<ReportFileLinks file="history-products" {...period} />}
      rows={rows}
      columns={(column) => [
        {
          title: translate('Produit'),
          // The name is passed on as the French one, because localizedName expects that key. A
          // null product id means the sale matches no catalogue product, and the row says so
          // beside the SKU.
          cell: ({ name, nameAr, sku, productId }) => (
            <Named
              name={localizedName({ nameFr: name, nameAr })}
              details={[sku, productId === null && translate('hors catalogue')]}
            />
          ),
        },
        column.figure(translateWithBrand('Quantité {brand}'), (row) => quantity(row.liveQuantity), {
          secondary: true,
        }),
        column.money(currentBrand().productName, (row) => row.liveTtc),
        column.figure(translate('Quantité importée'), (row) => quantity(row.importedQuantity), {
          secondary: true,
        }),
        importedColumn((row) => (isZeroDecimal(row.importedTtc) ? null : row.importedTtc)),
        column.money(translate('Total'), (row) => row.ttc, { strong: true }),
      ]}
    />
  );
}
