/*
 * Draws the sales of each hour as bars and names the busiest hour in the card's subtitle.
 * PeakHoursCard takes its peak from busiestOf, and the absence of one decides between the chart
 * and the empty state. SpokenHours repeats the same hours as a table for screen readers.
 */
import type { CafeReport } from '../../api/records/reports.ts';
import { formatDecimal } from '../../format/money.ts';
import { leftToRight, translate } from '../../language/translate.ts';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { BarChart } from '../../ui/values/bars.tsx';
import { busiestOf } from './busy-hours.ts';
import { hourLabel } from './cafe-texts.ts';
import { ReportDownload } from './report-files.tsx';

type Hours = NonNullable<CafeReport['hours']>;

export function PeakHoursCard({ hours }: { hours: Hours }) {
  const title = translate('Heures de pointe');
  // Asked for by amount, so the count in the subtitle is the number of sales in that hour and need
  // not be the highest of the day.
  const peak = busiestOf(hours, 'amount');
  const sub =
    peak &&
    translate('Pic : {hour} ({count} ventes)', {
      hour: leftToRight(hourLabel(peak.hour)),
      count: peak.saleCount,
    });
  // The chart's label reuses sub, which is a sentence whenever there is a peak. Only each third
  // bar is labelled, while the hidden table names all the hours.
  return (
    <Card className="break-inside-avoid!">
      <SectionHeader title={title} sub={sub} action={<ReportDownload kind="cafe-hours" label={title} />} />
      {peak ? (
        <>
          <BarChart
            label={`${translate('Ventes par heure')} — ${sub}`}
            bars={hours.map(({ hour, salesTotal }) => ({ label: hourLabel(hour), value: salesTotal }))}
            labelEvery={3}
          />
          <SpokenHours hours={hours} />
        </>
      ) : (
        <EmptyState title={translate('Aucune vente sur la période.')} />
      )}
    </Card>
  );
}

/**
 * Hidden when printing as well, where the chart alone is enough.
 */
function SpokenHours({ hours }: { hours: Hours }) {
  return (
    // A table would keep its own height, out of sight.
    <div className="sr-only print:hidden">
      <table>
        <caption>{translate('Ventes par heure')}</caption>
        <thead>
          <tr>
            <th scope="col">{translate('Heure')}</th>
            <th scope="col">{translate('Ventes')}</th>
            <th scope="col">{translate('Ventes TTC')}</th>
          </tr>
        </thead>
        <tbody>
          {hours.map(({ hour, saleCount, salesTotal }) => (
            <tr key={hour}>
              <th scope="row">{hourLabel(hour)}</th>
              <td>{saleCount}</td>
              <td>{formatDecimal(salesTotal)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
