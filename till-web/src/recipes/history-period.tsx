import { useState } from 'react';
import { lastDays, type Period } from '../api/periods.ts';
import { useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { PeriodBar } from '../ui/lists/period-bar.tsx';

/** The days that a history shows, at first today, and the bar that changes them. */
export function useHistoryPeriod() {
  const today = useSession().me.businessDate;
  const [period, setPeriod] = useState<Period>({ from: today, to: today });
  const presets = [
    { label: translate("Aujourd'hui"), ...lastDays(today, 1) },
    { label: translate('7 jours'), ...lastDays(today, 7) },
    { label: translate('30 jours'), ...lastDays(today, 30) },
  ];
  return {
    ...period,
    bar: <PeriodBar period={period} onChange={setPeriod} today={today} presets={presets} />,
  };
}
