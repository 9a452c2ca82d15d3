/*
 * Fetches one margin report for the chosen period and spreads it over totals, categories, lowest
 * rates, products, days and unsold products. The cards share that single answer, so their figures
 * belong together, and a new period replaces them in one go. Amounts and rates come as decimal
 * strings and are turned into numbers just to compare, sort or colour them. Three small column
 * builders keep the revenue, margin and rate columns alike from table to table.
 */
import { useApiData } from '../../api/api-data.ts';
import { marginReportsApi } from '../../api/calls/margins-api.ts';
import type { Period } from '../../api/periods.ts';
import type { MarginReport } from '../../api/records/reports.ts';
import type { Item } from '../../api/routes.ts';
import { formatReceiptDate } from '../../format/dates.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatPercent, isZeroDecimal } from '../../format/money.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { type Column, moneyColumn } from '../../ui/lists/column-table.tsx';
import { barHeights } from '../../ui/values/bars.tsx';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { InfoNote, Named, ReportCard, ReportResult, SideBySide } from '../report-parts.tsx';
import { amountInText, productName } from '../report-texts.ts';
import { Cost, lastSaleColumn, ProductsCard, QuantityWithUnit, ReportFileLinks } from './margin-parts.tsx';

const LOWEST_SHOWN = 5;
const UNSOLD_SHOWN = 30;
/**
 * In percent, and exclusive: a rate of 9.9 is drawn as a warning, a rate of 10 is not.
 */
const THIN_MARGIN_PERCENT = 10;
/**
 * Keeps a tiny category visible: a share of 0.3 would otherwise round to a width of 0%.
 */
const SHORTEST_BAR_PERCENT = 2;

/**
 * French source texts by cost source. They are marked here and translated where they are shown,
 * since this object is built once, when the module loads.
 */
const COST_SOURCE_LABELS = markTranslatable({
  average: 'Coût moyen',
  recipe: 'Recette',
  declared: 'Coût déclaré',
});

/**
 * The fields that category, product and day rows have in common, so one column builder can serve
 * tables with different row types.
 */
type Figures = Pick<MarginReport['totals'], 'revenue' | 'margin' | 'marginPercent'>;
type Props = { report: MarginReport; period: Period };

export function MarginsTab({ period }: { period: Period }) {
  // The two dates are listed rather than the period object, so a new object with the same days
  // does not count as another request.
  const loaded = useApiData(() => marginReportsApi.margin(period), [period.from, period.to]);
  return (
    <ReportResult of={loaded}>
      {(report) => (
        <>
          <Totals totals={report.totals} />
          <SideBySide>
            <ByCategory report={report} period={period} />
            <LowestMargins products={report.byProduct} />
          </SideBySide>
          <ByProduct report={report} period={period} />
          <SideBySide>
            <ByDay report={report} period={period} />
            <Unsold report={report} period={period} />
          </SideBySide>
        </>
      )}
    </ReportResult>
  );
}

/**
 * The sign of the margin is read from its text, so a loss turns the tile red without converting
 * the amount. The sentence on sales without a known cost is added to the note when that amount is
 * not zero, because those sales are left out of the margin shown above it.
 */
function Totals({ totals }: { totals: MarginReport['totals'] }) {
  return (
    <>
      <FigureTiles>
        <FigureTile
          label={translate("Chiffre d'affaires HT")}
          sub={translate('{n} vente(s), net des retours', { n: totals.saleCount })}
        >
          <Money value={totals.revenue} />
        </FigureTile>
        <FigureTile label={translate('Coût des ventes')}>
          <Money value={totals.cost} />
        </FigureTile>
        <FigureTile
          label={translate('Marge brute')}
          className={totals.margin.startsWith('-') ? 'text-bad' : ''}
        >
          <Money value={totals.margin} />
        </FigureTile>
        <FigureTile label={translate('Taux de marge')}>
          <LeftToRight>{formatPercent(totals.marginPercent)}</LeftToRight>
        </FigureTile>
      </FigureTiles>
      <InfoNote>
        {translate(
          'Calculé au coût actuel de chaque produit (coût moyen des réceptions, sinon recette, sinon coût déclaré dans le catalogue).',
        )}{' '}
        {!isZeroDecimal(totals.revenueWithoutCost) &&
          translate(
            '{amount} {currency} de ventes portent sur des produits sans coût : ils ne comptent pas dans la marge. Renseignez leur coût dans le catalogue ou à la réception.',
            { amount: amountInText(totals.revenueWithoutCost), currency: currencyUnit() },
          )}
      </InfoNote>
    </>
  );
}

/**
 * The column builders are functions so that their titles are translated when a table is drawn, not
 * once when the module loads.
 */
const revenueColumn = (secondary = false) =>
  moneyColumn<Figures>(translate('CA HT'), (row) => row.revenue, { secondary });
const marginColumn = () => moneyColumn<Figures>(translate('Marge'), (row) => row.margin, { strong: true });

function rateColumn(): Column<Figures> {
  return {
    title: translate('Taux'),
    right: true,
    cell: ({ marginPercent }) => (
      <LeftToRight className={`whitespace-nowrap font-semibold ${rateColour(marginPercent)}`}>
        {formatPercent(marginPercent)}
      </LeftToRight>
    ),
  };
}

/**
 * Null has to be tested first: Number(null) is 0, which would colour an unknown rate as a thin
 * one. After that -0.5 is bad, 0 and 9.9 are a warning, and 10 is fine.
 */
function rateColour(percent: string | null): string {
  if (percent === null) return 'text-ink-soft';
  if (Number(percent) < 0) return 'text-bad';
  return Number(percent) < THIN_MARGIN_PERCENT ? 'text-warn' : 'text-ok';
}

/**
 * Puts a bar under each category name: its width follows the revenue, its opacity the margin rate.
 * A rate of 0 gives 0.45, a rate of 30 gives 0.75, and from 55 upwards the bar is fully opaque. An
 * unknown rate gets a fixed 0.35, paler than a rate of 0.
 */
function ByCategory({ report: { byCategory }, period }: Props) {
  const shares = barHeights(byCategory.map((row) => row.revenue));
  // The minimum width applies once some category reaches the full 100. Without such a bar, as when
  // there is nothing to compare with, a share of 0 keeps a width of 0.
  const shortest = shares.includes(100) ? SHORTEST_BAR_PERCENT : 0;
  // The longer the bar the more was sold, and the darker it is the more of that stays.
  const category = ({ categoryName, marginPercent }: Item<typeof byCategory>, place: number) => (
    <>
      <Named name={categoryName ?? translate('Sans catégorie')} />
      <div
        className="mt-1 h-1.5 rounded-full bg-brand"
        style={{
          width: `${Math.max(shortest, Math.round(shares[place]!))}%`,
          opacity: marginPercent === null ? 0.35 : Math.min(1, 0.45 + Number(marginPercent) / 100),
        }}
      />
    </>
  );
  return (
    <ReportCard
      title={translate('Par catégorie')}
      action={<ReportFileLinks file="margin-categories" {...period} />}
      empty={translate('Aucune vente sur la période')}
      rows={byCategory}
      columns={() => [
        { title: translate('Catégorie'), cell: category },
        revenueColumn(),
        marginColumn(),
        rateColumn(),
      ]}
    />
  );
}

/**
 * Ranks by percentage and not by amount, so a product with a large margin in money can still
 * appear here.
 */
function LowestMargins({ products }: { products: MarginReport['byProduct'] }) {
  // The filter comes first for two reasons. It drops unknown rates, which Number would turn into 0
  // and rank among the worst, and it makes a new array, so the sort does not reorder the report's
  // own list that the product table shows. Products with equal rates keep the order of the report.
  const lowest = products
    .filter((row) => row.marginPercent !== null)
    .sort((one, other) => Number(one.marginPercent) - Number(other.marginPercent))
    .slice(0, LOWEST_SHOWN);
  return (
    <ReportCard
      headless
      title={translate('Marges les plus faibles')}
      sub={translate('Les produits vendus qui vous rapportent le moins, en pourcentage.')}
      empty={translate('Aucun produit vendu avec un coût connu')}
      rows={lowest}
      columns={(column) => [column.text(translate('Produit'), productName), marginColumn(), rateColumn()]}
    />
  );
}

/**
 * The row type leaves out the date of the last sale, which is what lets sold and unsold products
 * share this column.
 */
function productColumn(): Column<Omit<Item<MarginReport['unsold']>, 'lastSaleDate'>> {
  return {
    title: translate('Produit'),
    cell: (row) => <Named name={productName(row)} details={[row.sku, row.categoryName]} />,
  };
}

/**
 * Builds its own margin column instead of using the shared one: for a product without a unit cost
 * it passes null, and not the margin that the row carries. Rows keep the order in which the report
 * lists them.
 */
function ByProduct({ report: { byProduct }, period }: Props) {
  return (
    <ProductsCard
      sub={translate("Du plus vendu au moins vendu (chiffre d'affaires HT).")}
      action={<ReportFileLinks file="margin-products" {...period} />}
      rows={byProduct}
      columns={(column) => [
        productColumn(),
        {
          title: translate('Quantité'),
          right: true,
          secondary: true,
          cell: (row) => <QuantityWithUnit quantity={row.quantity} of={row} />,
        },
        {
          title: translate('Coût unitaire'),
          right: true,
          secondary: true,
          // The origin of the cost shows as a tooltip; a product without a source gets no title
          // attribute.
          cell: ({ unitCost, costSource }) => (
            <span title={costSource ? translate(COST_SOURCE_LABELS[costSource]) : undefined}>
              <Cost value={unitCost} />
            </span>
          ),
        },
        revenueColumn(true),
        column.money(translate('Marge'), (row) => (row.unitCost === null ? null : row.margin), {
          strong: true,
        }),
        rateColumn(),
      ]}
    />
  );
}

function ByDay({ report: { byDay }, period }: Props) {
  return (
    <ReportCard
      title={translate('Par jour')}
      action={<ReportFileLinks file="margin-days" {...period} />}
      empty={translate('Aucune vente sur la période')}
      rows={byDay}
      columns={(column) => [
        column.figure(translate('Date'), (row) => formatReceiptDate(row.businessDate), { right: false }),
        revenueColumn(),
        marginColumn(),
        rateColumn(),
      ]}
    />
  );
}

/**
 * The count in the subtitle is taken before the list is cut: with 45 unsold products it says 45
 * above 30 rows. The download links are given the period, not the shortened rows.
 */
function Unsold({ report: { unsold }, period }: Props) {
  return (
    <ReportCard
      title={translate('Produits sans vente')}
      sub={translate('Produits actifs qui ne se sont pas vendus sur la période ({n}).', { n: unsold.length })}
      action={<ReportFileLinks file="unsold-products" {...period} />}
      empty={translate('Tous vos produits se sont vendus')}
      rows={unsold.slice(0, UNSOLD_SHOWN)}
      columns={() => [productColumn(), lastSaleColumn()]}
    />
  );
}
