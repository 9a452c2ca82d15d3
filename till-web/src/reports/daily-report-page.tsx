/*
 * Shows the report of one business day, with a date picker and a print button. The chosen date
 * drives the request and the family sales panel, and the loaded report fills the printable part.
 * That panel sits outside the printed element but still waits for the report to load.
 */
import { useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { useSession } from '../api/session.ts';
import { formatLongDate } from '../format/dates.ts';
import { capitalizeFirst, translate } from '../language/translate.ts';
import { FamilySalesPanel } from '../stock/family-sales-card.tsx';
import { PrintButton } from '../ui/buttons/print-button.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { DailyReportView } from './daily-report.tsx';
import { PrintedReport, ReportResult } from './report-parts.tsx';
import { businessDayText } from './report-texts.ts';

/** What this till sold and took on one business day. */
export default function DailyReportPage() {
  const { me } = useSession();
  // Shared by the print button and the printed report: the button is given the element that the
  // report fills in once it is rendered.
  const printed = useRef<HTMLDivElement>(null);
  // Starts on the session's business day, which need not be the calendar date. As initial state it
  // is read on the first render and does not follow a later change of the session.
  const [date, setDate] = useState(me.businessDate);
  const loaded = useApiData(() => tillApi.dailyReport(date), [date]);
  const title = translate('Rapport du jour');
  const dayText = (day: string) => `${capitalizeFirst(formatLongDate(day))} · ${businessDayText(me.locale)}`;

  return (
    <>
      <PageHeader
        title={title}
        sub={dayText(date)}
        actions={
          <>
            <DateField
              className="w-40 max-sm:grow"
              aria-label={translate('Date')}
              max={me.businessDate}
              value={date}
              onChange={(chosen) => setDate(chosen || me.businessDate)}
            />
            <PrintButton paper={printed} />
          </>
        }
      />
      <ReportResult of={loaded}>
        {(report) => (
          <>
            <PrintedReport ref={printed} title={title} sub={dayText(report.businessDate)}>
              <DailyReportView report={report} />
            </PrintedReport>
            <FamilySalesPanel date={date} />
          </>
        )}
      </ReportResult>
    </>
  );
}
