/*
 * Lays out the café sales report as a column of cards, from key figures down to the heat map. The
 * whole report object comes in once and goes to most cards as it is; each table card picks its own
 * list from it and treats a missing list as empty. The three money columns for sales, refunds and
 * net come from one shared builder, so the product, formule, station and mode tables word and
 * style them alike. Nothing is added up here: amounts, quantities and averages are shown as the
 * report gives them.
 */
import type { CafeReport } from '../../api/records/reports.ts';
import { formatQuantity, formatSignedMoney, isZeroDecimal } from '../../format/money.ts';
import { ORDER_MODE_LABELS } from '../../kitchen-ticket/kitchen-labels.ts';
import { leftToRight, localizedName, markTranslatable, translate } from '../../language/translate.ts';
import { type Column, moneyColumn } from '../../ui/lists/column-table.tsx';
import { Badge } from '../../ui/notices.tsx';
import { Money } from '../../ui/values/money.tsx';
import { CardFootnote, Named, SideBySide } from '../report-parts.tsx';
import { amountInText, productName } from '../report-texts.ts';
import { reportStationLabel } from './cafe-texts.ts';
import { SalesHeatmap } from './heat-map.tsx';
import { KeyFigures } from './key-figures.tsx';
import { PeakHoursCard } from './peak-hours.tsx';
import { FileCard, ReportDownload } from './report-files.tsx';

/**
 * Limits the rows on screen, not the download. With 250 products the table gets the first 100 in
 * the order received and the footnote reads 100 of 250; with exactly 100 there is no footnote.
 */
const PRODUCTS_SHOWN = 100;

/**
 * Adds the label for sales without a café order to the kitchen's own modes. These stay
 * untranslated here because the object is built once at load; Modes translates the label it picks
 * while rendering.
 */
const MODE_LABELS = { ...ORDER_MODE_LABELS, sans_commande: markTranslatable('Sans commande') };

type Props = { report: CafeReport };

/**
 * The summary is a separate, non-null prop, so the caller has to check for it before showing this
 * tab. The heat map is left out when the report has none, while the peak hours card is still shown
 * with an empty list.
 */
export function CafeSalesTab({ report, summary }: Props & { summary: NonNullable<CafeReport['summary']> }) {
  return (
    <>
      <KeyFigures summary={summary} previous={report.previous} />
      <Products report={report} />
      <SideBySide>
        <Options report={report} />
        <Formules report={report} />
      </SideBySide>
      <Stations report={report} />
      <Modes report={report} />
      <PeakHoursCard hours={report.hours ?? []} />
      {report.heatmap && <SalesHeatmap heatmap={report.heatmap} />}
    </>
  );
}

type Takings = Record<'salesTotal' | 'refundTotal' | 'net', string>;

/**
 * Returns a tuple rather than a plain array so that Products can take the three columns apart by
 * position. The order sales, refunds, net is therefore part of the contract: swapping two entries
 * would put them under the wrong neighbours there. Being a function, it translates the titles at
 * render time.
 */
function takingsColumns(): [Column<Takings>, Column<Takings>, Column<Takings>] {
  return [
    moneyColumn(translate('Ventes TTC'), (row) => row.salesTotal, { secondary: true }),
    moneyColumn(translate('Retours TTC'), (row) => row.refundTotal, { secondary: true }),
    moneyColumn(translate('Net TTC'), (row) => row.net, { strong: true }),
  ];
}

function Products({ report: { products = [] } }: Props) {
  // Taken apart, not spread as in the other tables, so that the returned quantity can stand
  // between the sales and the refunds it belongs to.
  const [sales, refunds, net] = takingsColumns();
  const whole = translate('Voir tout dans le CSV');
  return (
    <FileCard
      kind="cafe-products"
      title={translate('Ventes par produit')}
      empty={translate('Aucune vente sur la période.')}
      rows={products.slice(0, PRODUCTS_SHOWN)}
      columns={(column) => [
        {
          title: translate('Produit'),
          // The badge marks a product sold at least partly inside a formule. The test goes through
          // isZeroDecimal because a decimal held as text, such as "0.00", is truthy and would show
          // the badge by mistake.
          cell: (row) => (
            <Named
              name={productName(row)}
              badge={
                !isZeroDecimal(row.inFormuleQuantity) && <Badge tone="brand">{translate('formule')}</Badge>
              }
            />
          ),
        },
        column.quantity(translate('Quantité'), (row) => row.quantity),
        column.quantity(translate('Dont en formule'), (row) => row.inFormuleQuantity, { secondary: true }),
        sales,
        column.quantity(translate('Quantité retournée'), (row) => row.returnedQuantity, { secondary: true }),
        refunds,
        net,
      ]}
    >
      {products.length > PRODUCTS_SHOWN && (
        <CardFootnote>
          <p className="flex flex-wrap items-center justify-between gap-2">
            {translate('Les {shown} premiers produits sur {total}.', {
              shown: PRODUCTS_SHOWN,
              total: products.length,
            })}
            <ReportDownload kind="cafe-products" label={whole}>
              {whole}
            </ReportDownload>
          </p>
        </CardFootnote>
      )}
    </FileCard>
  );
}

/**
 * An option is shown under its own name, with its group and signed price change as details. The
 * supplement amounts are at menu price before discounts, so they must not be added to the takings
 * of the other cards, which is what the footnote tells the reader.
 */
function Options({ report: { options = [] } }: Props) {
  const below = (text: string) => <div className="text-ink-soft text-xs">{text}</div>;
  return (
    <FileCard
      kind="cafe-options"
      title={translate('Options choisies')}
      empty={translate('Aucune vente sur la période.')}
      rows={options}
      columns={(column) => [
        {
          title: translate('Option'),
          cell: (row) => (
            <Named
              name={localizedName(row)}
              details={[
                localizedName({ nameFr: row.groupNameFr, nameAr: row.groupNameAr }),
                leftToRight(formatSignedMoney(row.priceDelta)),
              ]}
            />
          ),
        },
        {
          title: translate('Fois choisie'),
          right: true,
          // The forced-price count is a part of the total, not an addition to it: 5 choices with 2
          // at a forced price show 5, with a note below for the 2. A zero count leaves the note
          // out.
          cell: ({ timesChosen, timesChosenOverridden: forced }) => (
            <>
              {formatQuantity(timesChosen)}
              {!isZeroDecimal(forced) &&
                below(translate('dont {n} à prix forcé', { n: formatQuantity(forced) }))}
            </>
          ),
        },
        column.quantity(translate('Fois retournée'), (row) => row.timesReturned, { secondary: true }),
        {
          title: translate('Suppléments (prix carte)'),
          right: true,
          // Returned supplements are noted below the gross amount and not subtracted from it. With
          // 12.00 gross and 2.00 returned the cell still shows 12.00, so the column can't be read
          // as a net figure.
          cell: ({ supplementsGross, supplementsReturned: returned }) => (
            <>
              <Money value={supplementsGross} currency={false} />
              {!isZeroDecimal(returned) &&
                below(translate('dont {amount} retournés', { amount: amountInText(returned) }))}
            </>
          ),
        },
      ]}
    >
      <CardFootnote>
        {translate('Suppléments au prix carte, avant remises ; non additionnés au total.')}
      </CardFootnote>
    </FileCard>
  );
}

/**
 * A formule with an empty name falls back to its id, so the row can still be told apart. The
 * articles inside formules also count in the product table, so adding the two cards together would
 * count them twice.
 */
function Formules({ report: { formules = [] } }: Props) {
  return (
    <FileCard
      kind="cafe-formules"
      title={translate('Formules')}
      empty={translate('Aucune vente sur la période.')}
      rows={formules}
      columns={(column) => [
        column.text(translate('Formule'), (row) => localizedName(row) || row.comboId),
        column.quantity(translate('Formules vendues'), (row) => row.units),
        ...takingsColumns(),
      ]}
    >
      <CardFootnote>{translate('Les articles des formules figurent aussi dans les produits.')}</CardFootnote>
    </FileCard>
  );
}

/**
 * The label helper needs the whole report beside the station, which is why this component keeps
 * the report instead of unpacking the list in its parameters.
 */
function Stations({ report }: Props) {
  return (
    <FileCard
      kind="cafe-stations"
      title={translate('Par poste')}
      empty={translate('Aucune vente sur la période.')}
      rows={report.stations ?? []}
      columns={(column) => [
        column.text(translate('Poste de préparation'), (row) => reportStationLabel(row.station, report)),
        column.quantity(translate('Quantité'), (row) => row.quantity),
        ...takingsColumns(),
      ]}
    >
      <CardFootnote>
        {translate(
          'Poste au moment du paiement de la commande. « Sans commande » : ventes sans commande café (épicerie, échanges).',
        )}
      </CardFootnote>
    </FileCard>
  );
}

/**
 * The mode picks its label from MODE_LABELS, so a new mode in the report needs an entry there
 * first. The average ticket comes ready from the report and is not worked out from net and orders.
 */
function Modes({ report: { modes = [] } }: Props) {
  return (
    <FileCard
      kind="cafe-modes"
      title={translate('Par mode')}
      empty={translate('Aucune vente sur la période.')}
      rows={modes}
      columns={(column) => [
        column.text(translate('Mode'), (row) => translate(MODE_LABELS[row.mode])),
        column.figure(translate('Commandes'), (row) => row.orders),
        ...takingsColumns(),
        column.money(translate('Ticket moyen'), (row) => row.averageTicket, { secondary: true }),
      ]}
    >
      <CardFootnote>
        {translate(
          "Commandes : ventes passées par une commande café. Avec le pack café, chaque encaissement de la caisse en est une, paniers d'épicerie compris.",
        )}
      </CardFootnote>
    </FileCard>
  );
}
