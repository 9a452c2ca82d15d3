/*
 * Shows the best customers of a period beside those who have stopped coming. One request brings
 * both lists, so a new inactivity threshold reloads the pair. The threshold lives in the tab
 * because the request, the selector and the file links of the inactive list all need the same
 * value.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { marginReportsApi } from '../../api/calls/margins-api.ts';
import type { Period } from '../../api/periods.ts';
import type { CustomerActivity } from '../../api/records/reports.ts';
import { formatReceiptDate } from '../../format/dates.ts';
import { translate } from '../../language/translate.ts';
import { InfoNote, Named, ReportCard, ReportResult, SideBySide } from '../report-parts.tsx';
import { ReportFileLinks, ThresholdSelect, USUAL_THRESHOLD_DAYS } from './margin-parts.tsx';

/** Who bought most, and who no longer comes. */
export function CustomerActivityTab({ period }: { period: Period }) {
  const [days, setDays] = useState(USUAL_THRESHOLD_DAYS);
  // The dependencies name the two dates, not the period object, so an equal period in a new object
  // counts as unchanged. The threshold belongs here too; without it the selector would change
  // while the rows stayed the same.
  const loaded = useApiData(() => marginReportsApi.customers(period, days), [period.from, period.to, days]);
  // The subtitle of the inactive card uses the day count that came back with the rows, so it
  // describes the list on screen. The selector and the download links use the count now chosen.
  return (
    <ReportResult of={loaded}>
      {({ best, inactive, inactiveDays }) => (
        <>
          <InfoNote>
            {translate(
              'Une vente compte pour un client quand elle est mise sur son carnet ou lui rapporte des points de fidélité.',
            )}
          </InfoNote>
          <SideBySide>
            <BestCustomers rows={best} period={period} />
            <ReportCard
              title={translate('Clients inactifs')}
              sub={translate('Clients qui achetaient et ne sont pas revenus depuis {d} jours.', {
                d: inactiveDays,
              })}
              action={
                <div className="flex flex-wrap gap-2">
                  <ThresholdSelect
                    label={translate('Inactif après')}
                    days={days}
                    onChange={setDays}
                    choiceText={(d) => translate('{d} jours', { d })}
                  />
                  <ReportFileLinks file="customers-inactive" {...period} inactiveDays={days} />
                </div>
              }
              empty={translate('Aucun client inactif')}
              rows={inactive}
              columns={(column) => [
                {
                  title: translate('Client'),
                  cell: (row) => (
                    <Named
                      name={row.displayName}
                      details={[translate('{n} passage(s)', { n: row.visits })]}
                    />
                  ),
                },
                {
                  title: translate('Dernier achat'),
                  // The day count comes from the report and is not worked out from the browser's
                  // clock.
                  cell: (row) => (
                    <Named
                      name={formatReceiptDate(row.lastPurchaseDate)}
                      details={[translate('il y a {d} jours', { d: row.daysSince })]}
                    />
                  ),
                },
                column.money(translate('Achats nets (total)'), (row) => row.lifetimeNet),
              ]}
            />
          </SideBySide>
        </>
      )}
    </ReportResult>
  );
}

/**
 * Expects the rows in ranking order, best first, since it neither sorts nor checks them. Its
 * downloads take the period alone, as the inactivity threshold has no bearing on this list.
 */
function BestCustomers({ rows, period }: { rows: CustomerActivity['best']; period: Period }) {
  return (
    <ReportCard
      title={translate('Meilleurs clients')}
      sub={translate('Achats nets de la période (TTC, retours déduits).')}
      action={<ReportFileLinks file="customers-best" {...period} />}
      empty={translate('Aucun achat client sur la période')}
      rows={rows}
      columns={(column) => [
        {
          title: translate('Client'),
          // The place counts from zero, so the first row shows 1. The bdi element isolates the
          // name, so that an Arabic name can't pull the number and its full stop out of order.
          cell: (row, place) => (
            <>
              <span className="numeric text-ink-soft">{place + 1}.</span> <bdi>{row.displayName}</bdi>
            </>
          ),
        },
        column.figure(translate('Passages'), (row) => row.visits),
        column.money(translate('Panier moyen'), (row) => row.averageBasket, { secondary: true }),
        column.money(translate('Achats nets'), (row) => row.net, { strong: true }),
      ]}
    />
  );
}
