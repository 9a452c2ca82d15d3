/*
 * Shows the café reports for a chosen period, one tab at a time, and keeps the choice of tab in
 * local storage. The page owns period, file format and tab; period and format also go down through
 * ReportFiles to the download controls. A single loader lives as long as the page and is handed to
 * the panels, which ask it for a kept report first and load through it. Changing the period or tab
 * changes the panel's key, so React drops the old panel and mounts a new one with its own request.
 */
import { useRef, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import type { FileFormat } from '../../api/calls/cafe-reports-api.ts';
import { lastDays, lastMonths, type Period } from '../../api/periods.ts';
import { useSession } from '../../api/session.ts';
import { localStore } from '../../base/storage.ts';
import { leftToRight, markTranslatable, translate } from '../../language/translate.ts';
import { PrintButton } from '../../ui/buttons/print-button.tsx';
import { PageHeader } from '../../ui/headers.tsx';
import { PeriodBar } from '../../ui/lists/period-bar.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import { Tabs } from '../../ui/tabs.tsx';
import { PrintedReport } from '../report-parts.tsx';
import { businessDayText } from '../report-texts.ts';
import { RestaurantReportView } from '../restaurant/restaurant-tab.tsx';
import { CafeKitchenTab } from './kitchen-tab.tsx';
import { CafeLossesTab } from './losses-tab.tsx';
import { CafeMarginsTab } from './margins-tab.tsx';
import { FileFormatSelect, ReportFiles } from './report-files.tsx';
import { type CafeSection, createReportLoader, type ReportLoader, reportKey } from './report-loader.ts';
import { CafeSalesTab } from './sales-tab.tsx';

type Tab = CafeSection | 'restaurant';

const CAFE_REPORT_TABS: readonly Tab[] = ['sales', 'kitchen', 'losses', 'margins'];
const TAB_LABELS = markTranslatable({
  sales: 'Ventes',
  kitchen: 'Cuisine',
  losses: 'Pertes',
  margins: 'Marges',
  restaurant: 'Restaurant',
});

/** The café's figures over some days: sales, the kitchen's times, losses, margins and table service. */
export default function CafeReportsPage() {
  const { me } = useSession();
  const printed = useRef<HTMLDivElement>(null);
  const today = me.businessDate;
  // The function itself is passed, not its result, so React calls it on the first render and keeps
  // that loader. A loader made anew on each render would lose what cached() and keptRestaurant()
  // can give back.
  const [loader] = useState(createReportLoader);
  const [period, setPeriod] = useState(() => lastDays(today, 1));
  const [format, setFormat] = useState<FileFormat>('semicolon');
  const [chosen, setChosen] = useState(() => localStore.read('kavru.cafeReports.tab'));
  const tabs: readonly Tab[] = me.restaurant?.enabled
    ? [...CAFE_REPORT_TABS, 'restaurant']
    : CAFE_REPORT_TABS;
  // The stored text is accepted only if it is one of the tabs on offer now. A stored 'restaurant'
  // shows sales while table service is off, and since nothing is written back here, it counts
  // again once that is on.
  const tab = tabs.find((one) => one === chosen) ?? 'sales';
  const title = translate('Rapports café');
  const periodText = translate('Période affichée : du {from} au {to}.', {
    from: leftToRight(period.from),
    to: leftToRight(period.to),
  });
  // Each period and tab has a panel of its own: what arrives for an earlier one finds nobody to show it.
  const key = reportKey(period, tab);

  return (
    <ReportFiles value={{ period, format }}>
      <PageHeader title={title} sub={businessDayText(me.locale)} actions={<PrintButton paper={printed} />} />
      <PeriodBar confirm period={period} onChange={setPeriod} today={today} presets={presetsOf(today)} />
      <p className="mt-1.5 mb-2 text-ink-soft text-sm">{periodText}</p>
      <Tabs
        label={title}
        tabs={tabs.map((value) => ({ value, label: translate(TAB_LABELS[value]) }))}
        value={tab}
        onChange={(value) => {
          setChosen(value);
          localStore.write('kavru.cafeReports.tab', value);
        }}
        aside={<FileFormatSelect value={format} onChange={setFormat} />}
      >
        <PrintedReport ref={printed} title={`${title} — ${translate(TAB_LABELS[tab])}`} sub={periodText}>
          {tab === 'restaurant' ? (
            <RestaurantPanel key={key} loader={loader} period={period} />
          ) : (
            <CafeReportPanel key={key} loader={loader} period={period} section={tab} />
          )}
        </PrintedReport>
      </Tabs>
    </ReportFiles>
  );
}

function presetsOf(today: string) {
  // Two days ending today begin yesterday: with today at 2025-03-30 this is 2025-03-29, and one
  // day ending there is yesterday alone.
  const yesterday = lastDays(today, 2).from;
  return [
    { label: translate("Aujourd'hui"), ...lastDays(today, 1) },
    { label: translate('Hier'), ...lastDays(yesterday, 1) },
    { label: translate('7 derniers jours'), ...lastDays(today, 7) },
    { label: translate('Ce mois-ci'), ...lastMonths(today) },
  ];
}

interface PanelProps {
  loader: ReportLoader;
  period: Period;
}

function CafeReportPanel({ loader, period, section }: PanelProps & { section: CafeSection }) {
  // Until data arrives, a report the loader already holds for this period and section stands in,
  // so going back to a tab need not show the loading state. With such a report at hand, a failed
  // request leaves it on screen, because the check below looks at the report alone.
  const { data: report = loader.cached(period, section), error } = useApiData(() =>
    loader.load(period, section),
  );
  if (!report) return <LoadState data={report} error={error} />;
  // Adds up the counts of all kinds of skipped lines: 2 of one and 1 of another give 3. The
  // starting 0 covers a report that has no kinds at all, where reduce would otherwise throw.
  const skipped = Object.values(report.skipped).reduce((sum, count) => sum + count, 0);
  return (
    <>
      {skipped > 0 && (
        <Alert tone="warn">
          {translate("{n} lignes n'ont pas pu être détaillées ; elles restent comptées dans les totaux.", {
            n: skipped,
          })}
        </Alert>
      )}
      {report.summary && <CafeSalesTab report={report} summary={report.summary} />}
      {report.kitchen && <CafeKitchenTab report={report} stations={report.kitchen} />}
      {report.losses && <CafeLossesTab report={report} losses={report.losses} />}
      {report.margins && <CafeMarginsTab margins={report.margins} />}
    </>
  );
}

function RestaurantPanel({ loader, period }: PanelProps) {
  // The kept report is read once, when the panel mounts, and stands in until the request answers.
  // Unlike in the café panel, an error takes the place of the report even when a kept one is
  // there.
  const [kept] = useState(() => loader.keptRestaurant(period));
  const { data: report = kept, error } = useApiData(() => loader.loadRestaurant(period));
  if (!report || error !== undefined) return <LoadState data={report} error={error} />;
  return <RestaurantReportView report={report} />;
}
