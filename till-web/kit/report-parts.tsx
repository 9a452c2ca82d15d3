import { IconCalendar, IconChartBar } from '@tabler/icons-react';
import { useState } from 'react';
import { lastDays } from '../src/api/periods.ts';
import {
  formatDateTime,
  formatDayAndMonth,
  formatDayAndTime,
  formatLongDate,
  formatLotDate,
  formatReceiptDate,
  formatShopDateTime,
  formatShortDateTime,
  formatTime,
  timeAgo,
} from '../src/format/dates.ts';
import { translate } from '../src/language/translate.ts';
import { Card, PageHeader, SectionHeader } from '../src/ui/headers.tsx';
import { PeriodBar } from '../src/ui/lists/period-bar.tsx';
import { Tabs } from '../src/ui/tabs.tsx';
import { BarChart, ProgressBar } from '../src/ui/values/bars.tsx';
import { FigureRow, FigureTile, FigureTiles } from '../src/ui/values/figures.tsx';
import { Money } from '../src/ui/values/money.tsx';

const TODAY = '2026-03-30';
const INSTANT = `${TODAY}T13:05:00Z`;
const HOURS = '0 0 0 0 0 0 2 14 38 31 18 22 47 56 29 15 19 33 44 36 21 9 3 0'
  .split(' ')
  .map((value, hour) => ({ label: `${String(hour).padStart(2, '0')}h`, value }));

/** What reports are built of. */
export function ReportParts() {
  const [period, setPeriod] = useState(lastDays(TODAY, 7));
  const [tab, setTab] = useState('sales');
  return (
    <>
      <PageHeader title={translate('Rapports café')} />
      <PeriodBar
        confirm
        className="mb-3"
        period={period}
        onChange={setPeriod}
        today={TODAY}
        presets={[
          { label: translate("Aujourd'hui"), ...lastDays(TODAY, 1) },
          { label: translate('7 derniers jours'), ...lastDays(TODAY, 7) },
        ]}
      />
      <Tabs
        label={translate('Rapports café')}
        tabs={[
          { value: 'sales', label: translate('Ventes'), icon: IconChartBar },
          { value: 'dates', label: translate('Date'), icon: IconCalendar },
        ]}
        value={tab}
        onChange={setTab}
      >
        {tab === 'sales' ? <Sales /> : <Dates />}
      </Tabs>
    </>
  );
}

function Sales() {
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-3">
      <FigureTiles className="col-span-full">
        <FigureTile label={translate('Total TTC')} sub={<Money value="118240.00" />}>
          <Money value="124862.50" />
        </FigureTile>
        <FigureTile label={translate('Ventes')}>437</FigureTile>
        <FigureTile label={translate('Espèces')}>
          <Money value="98410.00" />
        </FigureTile>
        <FigureTile label={translate('Crédit')} className="text-warn">
          <Money value="1248.50" />
        </FigureTile>
      </FigureTiles>
      <Card className="lg:col-span-2">
        <SectionHeader title="BarChart" />
        <BarChart label={translate('Ventes')} bars={HOURS} labelEvery={3} />
      </Card>
      <Card>
        <SectionHeader title="ProgressBar" sub="2/6" />
        <ProgressBar label={translate('Mise en route')} value={2} max={6} />
      </Card>
    </div>
  );
}

/** Every way in which a date is shown. A page makes none of its own. */
function Dates() {
  const ways = {
    formatTime: formatTime(INSTANT),
    formatShortDateTime: formatShortDateTime(INSTANT),
    formatDateTime: formatDateTime(INSTANT),
    formatDayAndTime: formatDayAndTime(INSTANT),
    formatDayAndMonth: formatDayAndMonth(INSTANT),
    formatShopDateTime: formatShopDateTime(INSTANT),
    timeAgo: timeAgo(INSTANT),
    formatReceiptDate: formatReceiptDate(TODAY),
    formatLotDate: formatLotDate(TODAY),
    formatLongDate: formatLongDate(TODAY),
  };
  return (
    <Card className="max-w-xl">
      <dl className="grid gap-2">
        {Object.entries(ways).map(([name, shown]) => (
          <FigureRow key={name} label={name}>
            <bdi>{shown}</bdi>
          </FigureRow>
        ))}
      </dl>
    </Card>
  );
}
