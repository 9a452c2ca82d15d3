/*
 * Fetches a valuation of the stock for a chosen dormancy threshold and shows its totals, its age
 * and its products. The threshold is held by the tab and is part of the request, so changing it
 * brings a new report with its own totals and dormant flags. The dormant-only filter belongs to
 * the product list and works on rows already loaded, without another request. The threshold choice
 * and the download links are handed to that list as children, to sit beside the filter.
 */
import { type ReactNode, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { marginReportsApi } from '../../api/calls/margins-api.ts';
import type { StockValuation } from '../../api/records/reports.ts';
import { formatReceiptDate } from '../../format/dates.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { CheckField } from '../../ui/forms/fields.tsx';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { barHeights } from '../../ui/values/bars.tsx';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { Money } from '../../ui/values/money.tsx';
import { Named, ReportCard, ReportResult } from '../report-parts.tsx';
import { productName } from '../report-texts.ts';
import {
  Cost,
  lastSaleColumn,
  QuantityWithUnit,
  ReportFileLinks,
  ThresholdSelect,
  USUAL_THRESHOLD_DAYS,
} from './margin-parts.tsx';

/**
 * Limits what is drawn, not what is downloaded: the links are given the day and the threshold, not
 * the rows.
 */
const PRODUCTS_SHOWN = 200;

/**
 * The keys are the age bands as the report names them. They are fixed, and do not move with the
 * dormancy threshold.
 */
const BUCKET_LABELS = markTranslatable({
  '0-30': 'Moins de 30 jours',
  '31-60': '31 à 60 jours',
  '61-90': '61 à 90 jours',
  '90+': 'Plus de 90 jours',
});
/**
 * The first two bands share the ordinary colour; the warning starts at 61 days and the strongest
 * colour is kept for stock older than 90.
 */
const BUCKET_COLOURS = { '0-30': 'bg-brand', '31-60': 'bg-brand', '61-90': 'bg-warn', '90+': 'bg-bad' };

/** What the stock is worth today, how old it is, and what no longer sells. */
export function StockValueTab({ today }: { today: string }) {
  const [deadDays, setDeadDays] = useState(USUAL_THRESHOLD_DAYS);
  // The threshold is both the argument and the dependency, so the dormant figures are worked out
  // anew for it and not guessed from the old rows.
  const loaded = useApiData(() => marginReportsApi.inventory(deadDays), [deadDays]);
  return (
    <ReportResult of={loaded}>
      {(report) => (
        <>
          <Totals report={report} />
          <StockAge aging={report.aging} />
          <Products rows={report.rows} today={today}>
            <ThresholdSelect
              label={translate('Dormant après')}
              days={deadDays}
              onChange={setDeadDays}
              choiceText={(d) => translate('Dormant après {d} j', { d })}
            />
            <ReportFileLinks file="inventory" from={today} to={today} deadDays={deadDays} />
          </Products>
        </>
      )}
    </ReportResult>
  );
}

/**
 * The number of days in the dormant tile is read from the report and not from the selector, so the
 * text and the count beside it come from the same answer. One dormant product is enough to turn
 * the tile red. The alert appears when products lack a cost, because the cost value and the
 * potential margin then leave them out.
 */
function Totals({ report: { totals, deadDays } }: { report: StockValuation }) {
  return (
    <>
      <FigureTiles>
        <FigureTile
          label={translate('Valeur au coût')}
          sub={translate('{n} produit(s) en stock', { n: totals.productsInStock })}
        >
          <Money value={totals.costValue} />
        </FigureTile>
        <FigureTile label={translate('Valeur à la vente')} sub={translate('Aux prix de cette caisse, TTC')}>
          <Money value={totals.retailValue} />
        </FigureTile>
        <FigureTile label={translate('Marge potentielle')} sub={translate('HT')}>
          <Money value={totals.potentialMargin} />
        </FigureTile>
        <FigureTile
          label={translate('Stock dormant')}
          sub={translate('{n} produit(s) sans vente depuis {d} jours', { n: totals.deadCount, d: deadDays })}
          className={totals.deadCount > 0 ? 'text-bad' : ''}
        >
          <Money value={totals.deadCostValue} />
        </FigureTile>
      </FigureTiles>
      {totals.productsWithoutCost > 0 && (
        <Alert tone="warn">
          {translate(
            "{n} produit(s) en stock n'ont pas de coût : ils ne sont pas comptés dans la valeur au coût ni dans la marge potentielle.",
            { n: totals.productsWithoutCost },
          )}
        </Alert>
      )}
    </>
  );
}

/**
 * Compares the age bands by their value at cost; the number beside the label counts products, so a
 * band with many cheap products can still have a short bar.
 */
function StockAge({ aging }: { aging: StockValuation['aging'] }) {
  // One share for each band, matched by position below. Widths are rounded without a minimum: a
  // share of 33.4 fills 33% of its track, and a share of 0.4 leaves it empty.
  const shares = barHeights(aging.map((row) => row.costValue));
  return (
    <Card>
      <SectionHeader
        title={translate('Âge du stock')}
        sub={translate("Depuis la dernière entrée (réception, stock d'ouverture, transfert reçu).")}
      />
      <ul className="space-y-3 text-sm">
        {aging.map(({ bucket, products, costValue }, place) => (
          <li key={bucket}>
            <div className="mb-1 flex justify-between gap-4">
              {translate(BUCKET_LABELS[bucket])} · {products}
              <Money value={costValue} className="font-semibold" />
            </div>
            <div className="h-2 rounded-full bg-counter">
              <div
                className={`h-full rounded-full ${BUCKET_COLOURS[bucket]}`}
                style={{ width: `${Math.round(shares[place]!)}%` }}
              />
            </div>
          </li>
        ))}
      </ul>
    </Card>
  );
}

/**
 * Filters first and cuts to 200 rows afterwards, so a dormant product in place 250 of the full
 * list still shows once the filter is on. The order is the report's own; nothing is sorted here,
 * and the subtitle's promise of costliest first rests on it. When no row is left, the text depends
 * on the filter, since no dormant stock is not the same as no stock.
 */
function Products({
  rows,
  today,
  children,
}: {
  rows: StockValuation['rows'];
  today: string;
  children: ReactNode;
}) {
  const [deadOnly, setDeadOnly] = useState(false);
  return (
    <ReportCard
      title={translate('Produits en stock')}
      sub={translate('Au {date}, du plus coûteux au moins coûteux.', { date: formatReceiptDate(today) })}
      action={
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <CheckField checked={deadOnly} onChange={(event) => setDeadOnly(event.target.checked)}>
            {translate('Dormants seulement')}
          </CheckField>
          {children}
        </div>
      }
      empty={deadOnly ? translate('Aucun stock dormant') : translate('Aucun produit en stock')}
      rows={rows.filter((row) => row.dead || !deadOnly).slice(0, PRODUCTS_SHOWN)}
      columns={(column) => [
        {
          title: translate('Produit'),
          // The age is tested against null and not for truth, so stock that came in today still
          // reads as 0 days, while an unknown age leaves the detail out.
          cell: (row) => (
            <Named
              name={productName(row)}
              badge={row.dead && <Badge tone="bad">{translate('Dormant')}</Badge>}
              details={[
                row.sku,
                row.categoryName,
                row.ageDays !== null && translate('{d} j en stock', { d: row.ageDays }),
              ]}
            />
          ),
        },
        {
          title: translate('Stock'),
          right: true,
          cell: (row) => <QuantityWithUnit quantity={row.onHand} of={row} />,
        },
        {
          title: translate('Valeur au coût'),
          right: true,
          strong: true,
          cell: (row) => <Cost value={row.costValue} />,
        },
        column.money(translate('Valeur à la vente'), (row) => row.retailValue, { secondary: true }),
        lastSaleColumn(true),
      ]}
    />
  );
}
