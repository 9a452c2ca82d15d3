/*
 * Draws the till's summary of the current business day, with shortcuts to selling, to the sales
 * and to the stock. The business date comes from the session and is handed down to the figures and
 * the latest sales, so both speak of the same day; the stock alerts depend on no date. These three
 * blocks each make their own request, and a slow one does not hold up the others. The card for
 * online access appears only for a session with the matching permission.
 */
import { IconAlertTriangle } from '@tabler/icons-react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { navigate } from '../base/hash-route.ts';
import { FirstDayProgressCard } from '../first-day/first-day-card.tsx';
import { formatLongDate, formatTime } from '../format/dates.ts';
import { formatQuantity } from '../format/money.ts';
import { capitalizeFirst, translate } from '../language/translate.ts';
import { netOf } from '../reports/daily-figures.ts';
import { Button } from '../ui/buttons/button.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState, Loading } from '../ui/notices.tsx';
import { FigureTile, FigureTiles } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { OnlineDashboardCard } from './online-access.tsx';

/**
 * Compared with the hour of the computer's clock: 17:59 still gets the day greeting, 18:00 the
 * evening one, and after midnight the day greeting returns.
 */
const EVENING_HOUR = 18;
/**
 * Sent to the till as the limit of the request. The list is not cut again on this side.
 */
const LATEST_SALES = 8;

/** The day at a glance. It is read once, when the page opens. */
export default function DashboardPage() {
  const { me } = useSession();
  // Worked out at each render from the local clock, whereas the subtitle shows the business date.
  // The two need not fall on the same calendar day.
  const greeting = new Date().getHours() < EVENING_HOUR ? translate('Bonjour') : translate('Bonsoir');
  const drawer = me.shift ? translate('caisse ouverte') : translate('caisse fermée');
  // Only the part of the display name before the first space is greeted; a name without a space
  // appears whole. `bdi` keeps a name in another script from disturbing the punctuation around it.
  return (
    <>
      <PageHeader
        title={
          <>
            {greeting}
            {translate(', ')}
            <bdi>{me.staff.displayName.split(' ')[0]}</bdi>
          </>
        }
        sub={`${capitalizeFirst(formatLongDate(me.businessDate))} · ${drawer}`}
        actions={
          <Button variant="primary" size="touch" onClick={() => navigate('/')}>
            {translate('Aller à la caisse')}
          </Button>
        }
      />
      <div className="grid grid-cols-1 gap-4">
        <FirstDayProgressCard />
        <DayFigures date={me.businessDate} />
        <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-[1fr_22rem]">
          <LatestSales date={me.businessDate} />
          <StockToWatch />
        </div>
        {sessionHas(me, 'owner.link') && <OnlineDashboardCard />}
      </div>
    </>
  );
}

/**
 * Takings, number of sales and credit are shown as the till reports them. The net alone is
 * derived, by `netOf` from the same report: takings of 1000.00 with 20.00 refunded show 980.00.
 */
function DayFigures({ date }: { date: string }) {
  const { data: report, error } = useApiData(() => tillApi.dailyReport(date), [date]);
  // Without a report the load state replaces the whole row of tiles, so no tile can show a zero
  // that merely means "not read yet".
  if (!report) return <LoadState data={report} error={error} />;
  return (
    <FigureTiles>
      <FigureTile label={translate("Encaissé aujourd'hui")}>
        <Money value={report.total} />
      </FigureTile>
      <FigureTile label={translate('Ventes')}>{report.saleCount}</FigureTile>
      <FigureTile label={translate('Net après retours')}>
        <Money value={netOf(report)} />
      </FigureTile>
      <FigureTile label={translate('Vendu à crédit')}>
        <Money value={report.receivable} />
      </FigureTile>
    </FigureTiles>
  );
}

function LatestSales({ date }: { date: string }) {
  // The date is a dependency, so a new business date brings a new list.
  const { data: sales, loading } = useApiData(() => tillApi.sales({ date, limit: LATEST_SALES }), [date]);
  // Shared by the button and by every row: a click on a sale opens the list of sales, not that one
  // sale.
  const openSales = () => navigate('/ventes');
  // Until an answer arrives `sales` is undefined, which is neither an empty list nor a filled one.
  // The message for a day without sales therefore appears only once the till has really answered
  // with none. A sale without a staff name shows a dash.
  return (
    <TableCard
      title={translate('Dernières ventes')}
      action={
        <Button variant="ghost" onClick={openSales}>
          {translate('Tout voir')}
        </Button>
      }
    >
      {!sales && loading && <Loading />}
      {sales?.length === 0 && (
        <EmptyState
          title={translate("Pas encore de vente aujourd'hui")}
          sub={translate('Les tickets apparaîtront ici au fil de la journée.')}
        />
      )}
      {sales && sales.length > 0 && (
        <Table>
          <thead>
            <tr>
              <TableHeaderCell>{translate('Heure')}</TableHeaderCell>
              <TableHeaderCell>{translate('Caissier')}</TableHeaderCell>
              <TableHeaderCell right secondary>
                {translate('Articles')}
              </TableHeaderCell>
              <TableHeaderCell right>{translate('Total')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {sales.map((sale) => (
              <TableRow key={sale.saleId} onClick={openSales}>
                <TableCell mono>{formatTime(sale.postedAt)}</TableCell>
                <TableCell>
                  <bdi>{sale.staffName ?? '—'}</bdi>
                </TableCell>
                <TableCell right secondary mono>
                  {sale.lineCount}
                </TableCell>
                <TableCell right className="font-semibold">
                  <Money value={sale.total} currency={false} />
                </TableCell>
              </TableRow>
            ))}
          </tbody>
        </Table>
      )}
    </TableCard>
  );
}

/**
 * Merges two lists of the same answer, with negative stock first as the more urgent. The low stock
 * shows the quantity beside its threshold; the negative shows the quantity alone.
 */
function StockToWatch() {
  const { data: alerts, loading } = useApiData(tillApi.stockAlerts);
  const negative = alerts?.negative ?? [];
  // A product can stand in both lists of the answer. With A negative and both A and B below their
  // thresholds, the set holds A and `low` keeps only B, so A gets one row, the red one. This also
  // keeps the row keys unique, as both lists are drawn into the same `ul`.
  const listed = new Set(negative.map(({ productId }) => productId));
  const low = alerts?.belowThreshold.filter(({ productId }) => !listed.has(productId)) ?? [];
  // Both lists are also empty before the answer is there, so the all-clear message checks `alerts`
  // as well. Without that check it would show during loading.
  return (
    <TableCard
      title={translate('Stock à surveiller')}
      action={
        <Button variant="ghost" onClick={() => navigate('/stock')}>
          {translate('Stock')}
        </Button>
      }
    >
      {!alerts && loading && <Loading />}
      {alerts && negative.length + low.length === 0 && (
        <EmptyState
          title={translate('Rien à signaler')}
          sub={translate('Aucun produit sous son seuil de réapprovisionnement.')}
        />
      )}
      <ul className="max-h-96 overflow-y-auto text-sm *:flex *:items-center *:gap-2 *:border-line *:border-t *:px-4 *:py-2.5">
        {negative.map(({ productId, sku, onHand }) => (
          <li key={productId}>
            <IconAlertTriangle aria-hidden size={18} className="shrink-0 text-bad" />
            <span className="min-w-0 grow break-words">
              <bdi>{sku}</bdi>
            </span>
            <Badge tone="bad">
              {translate('Stock négatif')} · <LeftToRight>{formatQuantity(onHand)}</LeftToRight>
            </Badge>
          </li>
        ))}
        {low.map(({ productId, sku, onHand, reorderThreshold }) => (
          <li key={productId}>
            <span className="min-w-0 grow break-words">
              <bdi>{sku}</bdi>
            </span>
            <Badge tone="warn">
              {formatQuantity(onHand)} / {translate('seuil')} {formatQuantity(reorderThreshold)}
            </Badge>
          </li>
        ))}
      </ul>
    </TableCard>
  );
}
