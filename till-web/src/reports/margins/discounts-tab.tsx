/*
 * Shows the price reductions of a period as totals, by reason and by cashier. One request keyed on
 * the two dates supplies all three views, which only lay out what it returns. Discounts, changed
 * prices and promotions are kept apart throughout, because an amount doesn't mean the same for
 * each.
 */
import { useApiData } from '../../api/api-data.ts';
import { marginReportsApi } from '../../api/calls/margins-api.ts';
import type { Period } from '../../api/periods.ts';
import type { DiscountSummary } from '../../api/records/reports.ts';
import { currencyUnit } from '../../format/locale.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { Money } from '../../ui/values/money.tsx';
import { Named, ReportCard, ReportResult, SideBySide } from '../report-parts.tsx';
import { amountInText } from '../report-texts.ts';
import { ReportFileLinks } from './margin-parts.tsx';

/**
 * Keys are the kinds a reason row can carry, so a new kind needs a label here. The texts are
 * translated later, in the table by reason, since this object is built once at load.
 */
const DISCOUNT_KIND_LABELS = markTranslatable({
  line_discount: 'Remise sur article',
  basket_discount: 'Remise sur le panier',
  price_override: 'Prix modifié',
  promotion: 'Promotion',
});

/** What was given away, why, and by whom. */
export function DiscountsTab({ period }: { period: Period }) {
  const loaded = useApiData(() => marginReportsApi.discounts(period), [period.from, period.to]);
  // In the table by reason the amount depends on the kind. For discounts and promotions it is the
  // sum taken off; for a changed price it is the sales before tax of the lines concerned. Adding
  // up the column would mix the two, and the subtitle warns the reader of this.
  return (
    <ReportResult of={loaded}>
      {({ totals, byReason, byCashier }) => (
        <>
          <Totals totals={totals} />
          <SideBySide>
            <ReportCard
              title={translate('Par raison')}
              sub={translate(
                'Remises et promotions : montant déduit. Prix modifiés : ventes HT des lignes concernées.',
              )}
              action={<ReportFileLinks file="discounts-reasons" {...period} />}
              empty={translate('Aucune remise sur la période')}
              rows={byReason}
              columns={(column) => [
                {
                  title: translate('Raison'),
                  // The kind under the reason tells the reader which meaning the row's amount has,
                  // and separates rows that share a reason but differ in kind.
                  cell: (row) => (
                    <Named name={row.reason} details={[translate(DISCOUNT_KIND_LABELS[row.kind])]} />
                  ),
                },
                column.figure(translate('Nombre'), (row) => row.count),
                column.money(translate('Montant'), (row) => row.amount, { strong: true }),
              ]}
            />
            <ByCashier rows={byCashier} period={period} />
          </SideBySide>
        </>
      )}
    </ReportResult>
  );
}

/**
 * The discount and promotion tiles lead with money and put the count below. The price tile does
 * the reverse: its amount is what those lines sold for, not what was given away, and as the main
 * figure it would read like a loss. The currency is added by hand there because the amount sits
 * inside a sentence.
 */
function Totals({ totals }: { totals: DiscountSummary['totals'] }) {
  return (
    <FigureTiles>
      <FigureTile
        label={translate('Remises accordées')}
        sub={translate('{n} remise(s) sur articles et paniers', { n: totals.discountCount })}
      >
        <Money value={totals.discountAmount} />
      </FigureTile>
      <FigureTile
        label={translate('Prix modifiés')}
        sub={translate('Lignes vendues à un autre prix que le catalogue : {amount} {currency} HT', {
          amount: amountInText(totals.overrideSales),
          currency: currencyUnit(),
        })}
      >
        {totals.overrideCount}
      </FigureTile>
      <FigureTile
        label={translate('Promotions')}
        sub={translate('{n} application(s) automatique(s)', { n: totals.promotionCount })}
      >
        <Money value={totals.promotionAmount} />
      </FigureTile>
    </FigureTiles>
  );
}

/**
 * Promotions are left out because they apply automatically and are no cashier's decision, so these
 * rows need not add up to the totals above. The amount belongs to the discounts; changed prices
 * are given as a count.
 */
function ByCashier({ rows, period }: { rows: DiscountSummary['byCashier']; period: Period }) {
  return (
    <ReportCard
      title={translate('Par caissier')}
      sub={translate('Remises et prix modifiés sur les ventes de chacun (les promotions sont automatiques).')}
      action={<ReportFileLinks file="discounts-cashiers" {...period} />}
      empty={translate('Aucune remise sur la période')}
      rows={rows}
      columns={(column) => [
        {
          title: translate('Caissier'),
          // A missing staff name shows as unknown instead of dropping the row, which keeps those
          // discounts visible.
          cell: (row) => (
            <Named
              name={row.staffName ?? translate('Inconnu')}
              details={[translate('{n} vente(s)', { n: row.saleCount })]}
            />
          ),
        },
        column.figure(translate('Remises'), (row) => row.discountCount, { secondary: true }),
        column.money(translate('Montant'), (row) => row.discountAmount, { strong: true }),
        column.figure(translate('Prix modifiés'), (row) => row.overrideCount),
      ]}
    />
  );
}
